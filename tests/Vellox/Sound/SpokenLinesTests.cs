using System.Text;
using System.Text.RegularExpressions;
using Kestry.Vellox.Skills;
using Path = System.IO.Path;

namespace Kestry.Vellox.Tests;

/// <summary>What is said lies in art/sound as text, and in the rooms as sound, in each language of the game.</summary>
public sealed class SpokenLinesTests
{
    /// <summary>Another one would hear English.</summary>
    private static readonly string[] languages = ["en", "de", "es", "fr", "ja", "pt-BR"];
    private static IEnumerable<ContentFile> Sounds => Files.All.Where(static file => file.Path.StartsWith("Audio/VO/", StringComparison.Ordinal));

    [Fact]
    public void Every_line_is_spoken_as_it_is_written_in_all_languages()
    {
        var texts = ReadTexts().ToDictionary(static line => line.Path, static line => line.Text);
        var sounds = Sounds.ToDictionary(static file => file.Path, SaidIn);
        var lines = Files.All.Where(static file => file.Kind == ".asset.json" && file.ReadText().Contains("\"AddressableVoiceover\"")).Select(static file => Path.GetFileName(file.Path))
            .Concat(texts.Keys.Select(static path => Path.GetFileName(path))).Distinct();
        var wanted = lines.SelectMany(static line => languages.Select(language => $"Audio/VO/{language}/{line}")).ToArray();

        Assert.Empty(wanted.Except(texts.Keys).Select(static path => path + " has no text"));
        Assert.Empty(wanted.Except(sounds.Keys).Select(static path => path + " has no sound"));
        Assert.Empty(sounds.Keys.Except(wanted).Select(static path => path + " is a sound without a text"));
        Assert.Empty(texts.Where(text => sounds[text.Key] != text.Value).Select(text => $"{text.Key} says \"{sounds[text.Key]}\", not \"{text.Value}\": run art/sound/voices.py"));
    }

    /// <summary>The trail shows by the clock, and the camera needs half a second to leave whoever has spoken.</summary>
    [Fact]
    public void The_story_of_the_vase_is_told_before_the_trail_shows()
    {
        using var play = new Play();
        foreach (var file in Sounds.Where(static file => file.Path.Contains("_TANSY_INTRO_NPC_")))
            Assert.True(SoundFile.Read(file).Outline is { } told && told.Frames < (TansySkillStartPoint.SkillStartTimeStal - 0.5f) * told.Frequency, $"{file} is too long");
    }

    /// <summary>A line begins with its name and who says it; below stands what is said in each language, and how it is spoken where the letters mislead.</summary>
    private static IEnumerable<(string Path, string Text)> ReadTexts()
    {
        string name = "", speaker = "";
        foreach (var row in Directory.GetFiles(Path.Combine(Files.Root, "..", "art", "sound"), "*.txt").SelectMany(File.ReadLines).Where(static row => row.Length > 0 && row[0] != '#'))
        {
            var fields = row.Split('|', StringSplitOptions.TrimEntries);
            if (row[0] != ' ') (name, speaker) = (fields[0], fields[1]);
            else if (speaker != "both") yield return ($"Audio/VO/{fields[0]}/{name}", fields[^1]);
            else
                foreach (var (voice, choice) in ((string, string)[])[("MARE", "$1"), ("STAL", "$2")])
                    yield return ($"Audio/VO/{fields[0]}/{name.Replace("*", voice)}", Regex.Replace(fields[^1], @"\[(.*?)/(.*?)\]", choice));
        }
    }

    /// <summary>Each sound has its text as title.</summary>
    private static string SaidIn(ContentFile file)
    {
        var bytes = file.ReadBytes();
        int title = bytes.AsSpan().IndexOf("title="u8);
        return title < 0 ? "" : Encoding.UTF8.GetString(bytes, title + 6, BitConverter.ToInt32(bytes, title - 4) - 6);
    }
}
