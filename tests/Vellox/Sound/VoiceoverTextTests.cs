using System.Text;
using System.Text.RegularExpressions;
using Kestry.Vellox.Skills;
using Path = System.IO.Path;

namespace Kestry.Vellox.Tests;

/// <summary>Compares the voiceovers in content with their texts in art/sound, in every language that has any.</summary>
/// <remarks>Players with another language hear English.</remarks>
public sealed class VoiceoverTextTests
{
    private static IEnumerable<ContentFile> Sounds =>
        Files.All.Where(static file => file.Path.StartsWith("Audio/VO/", StringComparison.Ordinal));

    [Fact]
    public void Every_voiceover_matches_its_text_in_all_languages()
    {
        var texts = ReadTexts().ToDictionary(static text => text.Path, static text => text.Text);
        var sounds = Sounds.ToDictionary(static file => file.Path, ReadTitle);
        var voiceovers = Files.All.Where(static file => file.Kind == ".asset.json")
            .Where(static file => file.ReadText().Contains("\"AddressableVoiceover\""));
        var paths = voiceovers.Select(static file => file.Path).Concat(texts.Keys);
        var names = paths.Select(static path => Path.GetFileName(path)).Distinct();
        var languages = texts.Keys.Select(static path => path.Split('/')[2]).Distinct().ToArray();
        var expected = names.SelectMany(name => languages.Select(language => $"Audio/VO/{language}/{name}")).ToArray();

        string[] mistakes =
        [
            .. expected.Except(texts.Keys).Select(static path => path + " has no text"),
            .. expected.Except(sounds.Keys).Select(static path => path + " has no sound"),
            .. sounds.Keys.Except(expected).Select(static path => path + " is a sound without a text"),
            .. texts.Where(text => sounds.GetValueOrDefault(text.Key, text.Value) != text.Value).Select(text => $"{text.Key} says \"{sounds[text.Key]}\", not \"{text.Value}\": run art/sound/voices.py")
        ];
        Assert.True(mistakes.Length == 0, string.Join('\n', mistakes));
    }

    /// <summary>
    /// The trail appears after a fixed time. The story has to end half a second earlier, while the camera moves from
    /// the speaker to the trail.
    /// </summary>
    [Fact]
    public void Story_of_the_vase_ends_before_the_trail_appears()
    {
        using var play = new Play();
        foreach (var file in Sounds.Where(static file => file.Path.Contains("_TANSY_INTRO_NPC_")))
        {
            float maxSeconds = TansySkillStartPoint.SkillStartTimeStal - 0.5f;
            bool isInTime = SoundFile.Read(file).Outline is { } clip && clip.Frames < maxSeconds * clip.Frequency;
            Assert.True(isInTime, $"{file} is too long");
        }
    }

    /// <summary>
    /// Reads all texts. A voiceover begins with a row for its name and speaker. One indented row for each language
    /// follows, with the text and, if a speech synthesizer would mispronounce it, a second text to be spoken instead.
    /// </summary>
    private static IEnumerable<(string Path, string Text)> ReadTexts()
    {
        string name = "", speaker = "";
        var files = Directory.GetFiles(Path.Combine(Files.Root, "..", "art", "sound"), "*.txt");
        foreach (var row in files.SelectMany(File.ReadLines).Where(static row => row.Length > 0 && row[0] != '#'))
        {
            var fields = row.Split('|', StringSplitOptions.TrimEntries);
            if (row[0] != ' ') (name, speaker) = (fields[0], fields[1]);
            else if (speaker != "both") yield return ($"Audio/VO/{fields[0]}/{name}", fields[^1]);
            else
                foreach (var (voice, choice) in ((string, string)[])[("MARE", "$1"), ("STAL", "$2")])
                    yield return ($"Audio/VO/{fields[0]}/{name.Replace("*", voice)}", Regex.Replace(fields[^1], @"\[(.*?)/(.*?)\]", choice));
        }
    }

    /// <summary>Returns the title in a sound file's metadata, which is the spoken text.</summary>
    private static string ReadTitle(ContentFile file)
    {
        var bytes = file.ReadBytes();
        int title = bytes.AsSpan().IndexOf("title="u8);
        return title < 0 ? "" : Encoding.UTF8.GetString(bytes, title + 6, BitConverter.ToInt32(bytes, title - 4) - 6);
    }
}
