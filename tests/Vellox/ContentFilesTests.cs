using Kestry.Configurations;

namespace Kestry.Vellox.Tests;

public sealed class ContentFilesTests
{
    /// <summary>Several content folders can have a file with one of these paths. The game merges these files.</summary>
    private static readonly HashSet<string> mergedFiles = ["Catalogue", "Layers", "XML/Flow"];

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
            foreach (var document in Files.At("Configs/" + configuration.Key).Select(static file => file.FullName).Concat(serverFiles).Where(file => Path.GetFileNameWithoutExtension(file) == configuration.Key))
                configuration.LoadFromJsonString(File.ReadAllText(document));
        }
        Assert.DoesNotContain(play.LogLines, static line => line.StartsWith("document", StringComparison.Ordinal));
    }

    [Fact]
    public void Content_folders_have_no_files_with_the_same_path()
    {
        var duplicates = Files.All.Where(file => !mergedFiles.Contains(file.Path) && !file.Path.EndsWith("/strings")).GroupBy(file => file.Path + file.Kind).Where(group => group.Count() > 1);
        Assert.Empty(duplicates.Select(group => string.Join(" and ", group)));
    }
}
