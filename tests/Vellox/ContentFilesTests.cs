using Kestry.Configurations;

namespace Kestry.Vellox.Tests;

public sealed class ContentFilesTests
{
    /// <summary>Several rooms add to them under one path.</summary>
    private static readonly HashSet<string> tables = ["Catalogue", "Layers", "XML/Flow"];

    [Fact]
    public void Every_file_of_the_content_can_be_loaded()
    {
        using var play = new Play().ExpectErrors();
        foreach (var file in Files.All)
            if (file.Kind == ".scene.json") Blueprint.Read(file).MakeRoots();
            else Resources.Load(file);
        Layers.Find("Default");
        Content.Locations("");
        Assert.True(play.LogErrors.Count == 0, string.Join("\n", play.LogErrors));
    }

    [Fact]
    public void Whatever_a_document_says_is_read()
    {
        using var play = new Play();
        DataServerClient.IsOffline = true;
        var served = Directory.GetFiles(Path.Combine(Files.Root, "../tests/Servers/Documents"));
        foreach (var type in KnownTypes.FindAll(typeof(DynamicConfiguration)))
        {
            var configuration = (DynamicConfiguration)KnownTypes.Create(type.FullName!, type);
            foreach (var document in Files.At("Configs/" + configuration.Key).Select(static file => file.FullName).Concat(served).Where(file => Path.GetFileNameWithoutExtension(file) == configuration.Key))
                configuration.LoadFromJsonString(File.ReadAllText(document));
        }
        Assert.DoesNotContain(play.LogLines, static line => line.StartsWith("document", StringComparison.Ordinal));
    }

    [Fact]
    public void No_two_rooms_have_a_file_of_the_same_path()
    {
        var twice = Files.All.Where(file => !tables.Contains(file.Path) && !file.Path.EndsWith("/strings")).GroupBy(file => file.Path + file.Kind).Where(group => group.Count() > 1);
        Assert.Empty(twice.Select(group => string.Join(" and ", group)));
    }
}
