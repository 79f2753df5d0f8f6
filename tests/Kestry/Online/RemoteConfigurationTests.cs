using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Downloads;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

public sealed class RemoteConfigurationTests
{
    [Theory]
    [InlineData("""{"GOOGLEPLAY": "play", "DEFAULT": "any"}""", "play"), InlineData("""{"GOOGLEPLAY": "", "DEFAULT": "any"}""", "any"), InlineData("""{"IOS": "apple"}""", ""), InlineData("""{"Default": "any"}""", "any")]
    public void Platform_specific_URL_falls_back_to_the_default(string table, string url) =>
        Assert.Equal(url, new PlatformSpecificUrl(table.HashtableFromJson()).Url);

    [Fact]
    public void FileManager_finds_the_paths_of_downloadable_files_by_name()
    {
        using var content = new TestContent();
        using var play = new Play();
        DataServerClient.IsOffline = true;
        content.Write("a/Configs/DLCStructure.json", """{"Hats": {"Summer": {"Straw": "h1", "Lost": "h2", "Count": 3}, "Warm": "h3"}, "Loose": "h1"}""");
        content.Write("a/Configs/DLCPaths.json", """{"h1": "hats/straw.bin", "h3": "", "h4": 4}""");
        FileManager.Load();
        Assert.Equal(["hats/straw.bin", "", "", "", ""], ((string[])["Hats.Summer.Straw", "Hats.Summer.Lost", "Hats.Warm", "Loose", "Hats.Summer.Count"]).Select(FileManager.GetPath));
    }

    [Fact]
    public void Remote_configuration_can_override_saved_values()
    {
        using var content = new TestContent();
        using var play = new Play();
        DataServerClient.IsOffline = true;
        content.Write("a/Configs/SaveManager.json", """{"SaveManagerOverrides": {"LaunchCount": 5}}""");
        SaveManager.Instance.Save("LaunchCount", 1);
        _ = new SaveDataOverrides(SaveManager.Instance);
        Assert.Equal(5, SaveManager.Instance.Load("LaunchCount", 0));
    }

    [Fact]
    public void Values_that_a_document_omits_return_to_their_defaults()
    {
        using var play = new Play();
        DataServerClient.IsOffline = true;
        var time = DynamicConfiguration.Create<ValidatedTimeConfiguration>();
        time.LoadFromJsonString("""{"ErrorMargin": {"Days": 2}, "RefreshInterval": 5}""");
        Assert.Equal((TimeSpan.FromDays(2), 5), (time.ErrorMargin, time.RefreshInterval));
        time.LoadFromJsonString("""{"Other": 1}""");
        Assert.Equal((TimeSpan.FromHours(6), 300), (time.ErrorMargin, time.RefreshInterval));

        var telemetry = DynamicConfiguration.Create<KestryTelemetryWrapperConfiguration>();
        int defaultCount = telemetry.PackagesUserProperties.Count;
        telemetry.LoadFromJsonString("""{"ModulesUserProperties": ["com.kestry.games"], "TimerCutoff": 5}""");
        Assert.Equal((defaultCount + 1, 5), (telemetry.PackagesUserProperties.Count, telemetry.TimerCutoff));
        telemetry.LoadFromJsonString("""{"Other": 1}""");
        Assert.Equal((defaultCount, 5184000), (telemetry.PackagesUserProperties.Count, telemetry.TimerCutoff));
    }

    [Fact]
    public void ConfigurationManager_returns_the_default_for_missing_and_invalid_values()
    {
        using var content = new TestContent();
        using var play = new Play();
        DataServerClient.IsOffline = true;
        content.Write("a/Configs/Configurations.json", """{"UseMessageBox": "true", "Speed": "fast"}""");
        int updates = 0;
        ConfigurationManager.OnConfigManagerInitialized += () => updates++;
        var manager = ConfigurationManager.Instance;
        Assert.Equal(
            (true, 7, false, 1),
            (manager.GetBoolValue("UseMessageBox", false), manager.GetIntValue("Speed", 7), manager.GetBoolValue("Absent", false), updates));
        manager.UseCustomConfigFile(true);
        Assert.False(manager.GetBoolValue("UseMessageBox", false));
        manager.Initialize();
        Assert.True(manager.GetBoolValue("UseMessageBox", false));
    }
}
