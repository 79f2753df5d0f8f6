using Desktop;
using Kestry.Localization;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Tests;

public sealed class LanguageTests
{
    /// <summary>
    /// Lists everything that a new language lacks, except for its voiceovers, which <see cref="VoiceoverTextTests"/>
    /// checks.
    /// </summary>
    [Fact]
    public void Every_language_is_complete()
    {
        using var play = new Play();
        var service = new LocalizationService([]);
        string[] languages = [.. service.SupportedLocales!.Select(static locale => locale!.ID)];
        var mistakes = new List<string>();

        var paths = Files.Below("Configs/Localization").Select(static file => file.Path.Split('/'));
        var folders = paths.Where(static path => path is [_, _, _, "strings"]).Select(static path => path[2]);
        Require(folders, languages, "Configs/Localization, SupportedLocales");
        // Without this fallback, the narrator is silent until all voiceovers exist.
        Require(languages, languages.Where(HasFallback), "Configs/Localization, CustomFallbacks");

        var texts = languages.ToDictionary(
            static id => id,
            static id => new JsonContentProvider().GetStrings(Locale.Parse(id)!).Keys);
        Assert.NotEmpty(texts["en"]);
        foreach (var (language, keys) in texts)
        {
            Require(texts["en"], keys, $"Configs/Localization/{language}/strings");
            Require(keys, texts["en"], $"Configs/Localization/{language}/strings", "doesn't exist in English");
        }

        foreach (var document in (string[])["HelpAndFaq", "PrivacyPolicy", "UserAgreement"])
        {
            var file = Resources.Create<JsonFile>();
            var path = JsonFile.DefaultPathWithKey(document, appendPlatform: true)!;
            file.Initialize(path);
            Require(languages, file.GetAllKeys(), path);
        }
        foreach (var field in typeof(StartupError).GetFields())
        {
            if (field.GetValue(null) is not Dictionary<string, string> message) continue;
            var mainLanguages = languages.Select(static id => id.Split('-')[0]);
            Require(mainLanguages, message.Keys, $"src/Desktop/Systems/StartupError.cs, {field.Name}");
        }
        Assert.True(mistakes.Count == 0, string.Join('\n', mistakes));

        bool HasFallback(string id) =>
            service.GetFallbacks(Locale.Parse(id)!).Any(static fallback => fallback.ID == "en");

        void Require(IEnumerable<string> names, IEnumerable<string> existing, string place, string mistake = "is missing") =>
            mistakes.AddRange(names.Except(existing).Select(name => $"{place}: \"{name}\" {mistake}"));
    }
}
