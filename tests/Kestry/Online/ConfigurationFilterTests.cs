using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Saving;

namespace Kestry.Tests;

public sealed class ConfigurationFilterTests : IDisposable
{
    private sealed class FakeAuthentication : IAuthenticationService
    {
        public event Action<IAuthenticationService>? Updated;
        public bool IsAuthenticated { get; private set; }

        public void Refresh()
        {
            IsAuthenticated = true;
            Updated?.Invoke(this);
        }
    }

    private readonly Play _play = new();
    private readonly LampConfiguration _lamp = DynamicConfiguration.Create<LampConfiguration>();

    public ConfigurationFilterTests()
    {
        Clock.CalendarSource = static () => new DateTime(2031, 5, 4, 12, 0, 0, DateTimeKind.Utc);
        DataServerClient.Locale.CountryCode = "CA";
        DataServerClient.Locale.RegionCode = "Ontario";
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.Save("Shimmers", 7);
        SaveManager.Instance.Save("Name", "Tansy");
    }

    public void Dispose() => _play.Dispose();

    private int PowerWith(string filters)
    {
        _lamp.LoadFromJsonString($$"""{"Power": 1, "Filters": {{filters}}}""");
        return _lamp.Power;
    }

    // The simulated device has version 13 of its operating system.
    [Theory]
    [InlineData("DateTimeFilter", "", true)]
    [InlineData("DateTimeFilter", "'StartTime': '05/04/2031 12:00:00', 'EndTime': '05/04/2031 12:00:00'", true)]
    [InlineData("DateTimeFilter", "'EndTime': '01/01/2000 00:00:00'", false)]
    [InlineData("DateTimeFilter", "'StartTime': '05/04/2031 12:00:01'", false)]
    [InlineData("DateTimeFilter", "'StartTime': 'tomorrow'", true)]
    [InlineData("OSVersionFilter", "", true)]
    [InlineData("OSVersionFilter", "'GreaterThan': '9'", true)]
    [InlineData("OSVersionFilter", "'GreaterThan': '13'", false)]
    [InlineData("OSVersionFilter", "'GreaterThanOrEqual': '13', 'LessThan': '13.1'", true)]
    [InlineData("OSVersionFilter", "'LessThanOrEqual': ''", false)]
    [InlineData("OSVersionFilter", "'AnyOSVersion': ['12', 13]", true)]
    [InlineData("OSVersionFilter", "'AnyOSVersion': ['13.0']", false)]
    [InlineData("OSVersionFilter", "'AnyOSVersion': ['13'], 'LessThan': '10'", false)]
    [InlineData("RegionFilter", "", false)]
    [InlineData("RegionFilter", "'Countries': ['*'], 'Regions': ['Quebec']", true)]
    [InlineData("RegionFilter", "'Countries': ['US', 'CA']", true)]
    [InlineData("RegionFilter", "'Countries': ['CA'], 'Regions': ['Quebec']", false)]
    [InlineData("RegionFilter", "'Countries': ['ca']", false)]
    [InlineData("SaveManagerFilter", "'AnyKeyValuePairs': [], 'AllKeyValuePairs': []", false)]
    [InlineData("SaveManagerFilter", "'AllKeyValuePairs': [{'Key': 'Shimmers', 'ExpectedValue': 7}, {'Key': 'Name', 'ValueType': 'String', 'ExpectedValue': 'Tansy'}]", true)]
    [InlineData("SaveManagerFilter", "'AllKeyValuePairs': [{'Key': 'Shimmers', 'ExpectedValue': 7}, {'Key': 'Hat', 'ExpectedValue': 0}]", false)]
    [InlineData("SaveManagerFilter", "'AnyKeyValuePairs': [{'Key': 'Hat', 'ExpectedValue': 0}, null, {'Key': 'Shimmers', 'ValueType': 2, 'ExpectedValue': true}]", true)]
    [InlineData("SaveManagerFilter", "'AnyKeyValuePairs': [{'Key': 'Name', 'ValueType': 'String'}]", false)]
    [InlineData("InternalDeviceFilter", "", false)]
    public void Filter_overrides_values_only_if_its_condition_is_met(string kind, string condition, bool isMet)
    {
        var entry = $"{{ {condition}{(condition.Length > 0 ? ", " : "")}'Overrides': {{'Power': 5}} }}";
        DataServerClient.IsOffline = true;
        Assert.Equal(isMet ? 5 : 1, PowerWith($"{{'{kind}': {{'Content': [{entry}]}} }}".Replace('\'', '"')));
        Assert.DoesNotContain(_play.LogLines, static line => line.Contains("has no effect"));
    }

    [Theory]
    [InlineData("""{"RegionFilter": {"Priority": 5, "Content": [{"Countries": ["*"], "Overrides": {"Power": 2}}]}, "DateTimeFilter": {"Priority": 5, "Content": [{"Overrides": {"Power": 3}}]}}""", 2)]
    [InlineData("""{"DateTimeFilter": {"Priority": 5, "Content": [{"Overrides": {"Power": 3}}]}, "RegionFilter": {"Priority": 5, "Content": [{"Countries": ["*"], "Overrides": {"Power": 2}}]}}""", 3)]
    [InlineData("""{"DateTimeFilter": {"Priority": 1, "Content": [{"Overrides": {"Power": 3}}]}, "RegionFilter": {"Priority": 9, "Content": [{"Countries": ["*"], "Overrides": {"Power": 2}}]}}""", 2)]
    [InlineData("""{"DateTimeFilter": {"Content": [{"Overrides": {"Power": 3}}, {"Overrides": {"Power": 4}}]}}""", 4)]
    [InlineData("""{"DateTimeFilter": [{"Overrides": {"Power": 3}}]}""", 3)]
    public void First_filter_with_the_highest_priority_overrides_the_values(string filters, int power) =>
        Assert.Equal(power, PowerWith(filters));

    [Theory, InlineData("Kestry.Saving.SaveManager"), InlineData("AnyAllFilter"), InlineData("DateTimeFiltre")]
    public void Filter_name_in_a_document_can_only_refer_to_a_filter_class(string name)
    {
        _play.ExpectErrors();
        Assert.Equal(3, PowerWith("""{"?": {"Content": [{"Overrides": {"Power": 9}}]}, "DateTimeFilter": {"Content": [{"Overrides": {"Power": 3}}]}}""".Replace("?", name)));
        Assert.Contains(_play.LogLines, line => line.StartsWith($"The Filter Type '{name}' could not be found."));
    }

    [Fact]
    public void Internal_device_filter_applies_when_the_device_is_recognized()
    {
        using var content = new TestContent();
        content.Write("a/Configs/Lamp.json", """{"Power": 1, "Filters": {"InternalDeviceFilter": {"Content": [{"Overrides": {"Power": 8}}]}}}""");
        var authentication = new FakeAuthentication();
        CoreServices.Set<IAuthenticationService>(authentication);
        _lamp.Load();
        Assert.Equal(1, _lamp.Power);
        authentication.Refresh();
        Assert.Equal(8, _lamp.Power);
    }

    [Fact]
    public void VersionChanged_is_raised_once_for_each_new_version_of_a_document()
    {
        var versions = new List<(Version, Version)>();
        var metadata = new Configurations.Metadata();
        metadata.VersionChanged += (from, to) => versions.Add((from, to));
        foreach (var text in (string[])["1.2", "1.3", "1.3", "new"]) metadata.Load(new Hashtable { ["Metadata"] = new Hashtable { ["Version"] = text } });
        Assert.Equal([(new(1, 2), new(1, 3)), (new(1, 3), new(0, 0, 0))], versions);
    }
}
