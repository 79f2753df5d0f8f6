using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Tests;

public sealed class ContentFilesTests
{
    /// <summary>Files that can exist in several content folders, because the game merges them.</summary>
    /// <remarks>Configurations are merged, too.</remarks>
    private static readonly HashSet<string> s_mergedFiles = ["Catalogue.json", "Layers.json", "Tags.json", "XML/Flow.xml"];

    [Fact]
    public void All_content_files_can_be_loaded()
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
    public void All_properties_of_the_configuration_files_are_known()
    {
        using var play = new Play();
        DataServerClient.IsOffline = true;
        var serverFiles = Directory.GetFiles(Path.Combine(Files.Root, "../tests/Servers/Documents"));
        foreach (var type in KnownTypes.FindAll(typeof(DynamicConfiguration)))
        {
            var configuration = (DynamicConfiguration)KnownTypes.Create(type.FullName!, type);
            var contentFiles = Files.At("Configs/" + configuration.Key).Select(static file => file.FullName);
            var documents = contentFiles.Concat(serverFiles)
                .Where(file => Path.GetFileNameWithoutExtension(file) == configuration.Key);
            foreach (var document in documents)
                configuration.LoadFromJsonString(File.ReadAllText(document));
        }
        Assert.DoesNotContain(play.LogLines, static line => line.StartsWith("document", StringComparison.Ordinal));
    }

    [Fact]
    public void Content_folders_have_no_files_with_the_same_path()
    {
        var duplicates = Files.All.GroupBy(static file => file.Path + file.Kind)
            .Where(static group => group.Count() > 1)
            .Where(static group => !s_mergedFiles.Contains(group.Key) && !IsConfiguration(group.First()))
            .ToArray();
        Assert.True(duplicates.Length == 0, string.Join("\n", duplicates.Select(static group => string.Join(" and ", group))));
    }

    [Fact]
    public void Content_folders_do_not_set_the_same_configuration_value()
    {
        using var play = new Play();
        var paths = Files.All.Where(IsConfiguration).Select(static file => file.Path).Distinct();
        foreach (var path in paths.Where(static path => !path.EndsWith("/strings", StringComparison.Ordinal)))
            Resources.Create<JsonFile>().Initialize(path);
        Assert.True(play.LogLines.Count == 0, string.Join("\n", play.LogLines));
    }

    private static bool IsConfiguration(ContentFile file) =>
        file.Kind == ".json" && file.Path.StartsWith("Configs/", StringComparison.Ordinal);
}
