using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Downloads;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

public sealed class SmallDocumentsTests
{
    [Theory]
    [InlineData("""{"GOOGLEPLAY": "play", "DEFAULT": "any"}""", "play"), InlineData("""{"GOOGLEPLAY": "", "DEFAULT": "any"}""", "any"), InlineData("""{"IOS": "apple"}""", ""), InlineData("""{"Default": "any"}""", "any")]
    public void A_link_for_this_shop_or_the_usual_one(string table, string url) => Assert.Equal(url, new PlatformSpecificUrl(table.HashtableFromJson()).Url);

    [Fact]
    public void What_can_be_downloaded_is_found_by_its_name_in_two_steps()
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
    public void A_value_from_afar_comes_before_the_saved_one()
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
    public void What_a_document_leaves_out_has_its_usual_value()
    {
        using var play = new Play();
        DataServerClient.IsOffline = true;
        var time = DynamicConfiguration.Create<ValidatedTimeConfiguration>();
        time.LoadFromJsonString("""{"ErrorMargin": {"Days": 2}, "RefreshInterval": 5}""");
        Assert.Equal((TimeSpan.FromDays(2), 5), (time.ErrorMargin, time.RefreshInterval));
        time.LoadFromJsonString("""{"Other": 1}""");
        Assert.Equal((TimeSpan.FromHours(6), 300), (time.ErrorMargin, time.RefreshInterval));

        var telemetry = DynamicConfiguration.Create<KestryTelemetryWrapperConfiguration>();
        int usual = telemetry.PackagesUserProperties.Count;
        telemetry.LoadFromJsonString("""{"ModulesUserProperties": ["com.kestry.games"], "TimerCutoff": 5}""");
        Assert.Equal((usual + 1, 5), (telemetry.PackagesUserProperties.Count, telemetry.TimerCutoff));
        telemetry.LoadFromJsonString("""{"Other": 1}""");
        Assert.Equal((usual, 5184000), (telemetry.PackagesUserProperties.Count, telemetry.TimerCutoff));
    }

    [Fact]
    public void Switches_have_their_defaults_until_a_document_sets_them()
    {
        using var content = new TestContent();
        using var play = new Play();
        DataServerClient.IsOffline = true;
        content.Write("a/Configs/Configurations.json", """{"UseMessageBox": "true", "Speed": "fast"}""");
        int told = 0;
        ConfigurationManager.OnConfigManagerInitialized += () => told++;
        var switches = ConfigurationManager.Instance;
        Assert.Equal((true, 7, false, 1), (switches.GetBoolValue("UseMessageBox", false), switches.GetIntValue("Speed", 7), switches.GetBoolValue("Absent", false), told));
        switches.UseCustomConfigFile(true);
        Assert.False(switches.GetBoolValue("UseMessageBox", false));
        switches.Initialize();
        Assert.True(switches.GetBoolValue("UseMessageBox", false));
    }
}
