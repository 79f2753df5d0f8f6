using Kestry.Configurations;
using Kestry.Localization;
using Kestry.Serialization.Json;

namespace Kestry.Settings;

/// <summary>Questions and answers about how to play, and the address of a web page for further questions.</summary>
public sealed class HelpConfiguration : FilterableConfiguration
{
    private static readonly string[] s_platforms = ["GOOGLEPLAY", "ANDROID"];

    public override string Key => "Help";

    /// <summary>
    /// Maps the localization key of each question to the localization key of its answer, in the order of the
    /// configuration file.
    /// </summary>
    public OrderedDictionary<string, string> HowToPlay { get; private set; } = [];
    public LocalizedUrl HelpAndFaqUrl { get; } = new();

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document.Read<Hashtable>(nameof(HelpAndFaqUrl), null) is { } urls) HelpAndFaqUrl.Load(urls);
        var questions = new OrderedDictionary<string, string>();
        foreach (var entry in document.Read(nameof(HowToPlay), new ArrayList())!.OfType<Hashtable>())
        {
            var pair = new QuestionAnswerPair(entry);
            if (pair.Question.Length == 0 || pair.Answer.Length == 0 || !pair.Platforms.Intersect(s_platforms).Any())
                continue;
            if (!questions.TryAdd(pair.Question, pair.Answer))
                Log.WarnOnce($"Attempted to add the same {pair.Question} twice. Check your Help.json file for conflicts.");
        }
        HowToPlay = questions;
    }
}

/// <summary>The localization keys of a question and its answer, and the platforms for which they are shown.</summary>
public sealed class QuestionAnswerPair(Hashtable table)
{
    public string Question { get; } = table["Question"] as string ?? "";
    public string Answer { get; } = table["Answer"] as string ?? "";
    public IReadOnlyList<string> Platforms { get; } = [.. (table["Platforms"] as ArrayList ?? []).OfType<string>()];
}
