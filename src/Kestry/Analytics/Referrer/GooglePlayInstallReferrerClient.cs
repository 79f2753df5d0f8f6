using System.Globalization;
using Kestry.Platforms;
using Newtonsoft.Json;

namespace Kestry.Analytics;

/// <summary>How the app was installed. Times are in seconds since 1970.</summary>
/// <param name="GooglePlayInstant">
/// True if the app was installed from its instant version, which runs without installation.
/// </param>
/// <param name="InstallReferrer">The referrer text of the link that led the player to the app store.</param>
public sealed record GooglePlayInstallReferrerDetails(
    bool GooglePlayInstant,
    long InstallBeginTimestampSeconds,
    string? InstallReferrer,
    long ReferrerClickTimestampSeconds)
{
    public override string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"\"{nameof(GooglePlayInstallReferrerDetails)}\" (GooglePlayInstant=\"{GooglePlayInstant}\" "
        + $"InstallBeginTimestampSeconds=\"{InstallBeginTimestampSeconds}\" "
        + $"InstallReferrer=\"{InstallReferrer}\" "
        + $"ReferrerClickTimestampSeconds=\"{ReferrerClickTimestampSeconds}\")");
}

/// <summary>Asks the app store once per installation how the app was installed, and saves the response.</summary>
public sealed class GooglePlayInstallReferrerClient
{
    private const string DetailsKey = nameof(GooglePlayInstallReferrerClient) + "ReferrerDetailsJson", LogPrefix = "InstallReferrerClient.InstallReferrerResponse.";

    private bool _isConnecting;

    public event Action<GooglePlayInstallReferrerDetails>? DetailsReceived;

    /// <summary>Null until the app store has responded.</summary>
    public GooglePlayInstallReferrerDetails? Details { get; private set; } = Parse(Preferences.GetText(DetailsKey));

    public void RequestDetails()
    {
        if (Details is not null) Guard.Raise(DetailsReceived, Details);
        else if (!_isConnecting)
        {
            _isConnecting = true;
            FrameLoop.Post(OnResponse);
        }
    }

    private void OnResponse()
    {
        _isConnecting = false;
        if (Phone.Current.InstallReferrer is not { } response)
        {
            Log.Debug(LogPrefix + "FEATURE_NOT_SUPPORTED");
            return;
        }
        Log.Debug(LogPrefix + "OK");
        if ((Details = Parse(response)) is null) return;
        Preferences.Set(DetailsKey, response);
        Guard.Raise(DetailsReceived, Details);
    }

    private static GooglePlayInstallReferrerDetails? Parse(string text)
    {
        try
        {
            return JsonConvert.DeserializeObject<GooglePlayInstallReferrerDetails>(text);
        }
        catch (JsonException e)
        {
            Log.Warning($"The install referrer is not valid JSON and will be requested again: {e.Message}");
            return null;
        }
    }
}

/// <summary>At each launch, logs an event that describes how the app was installed, if that is known.</summary>
public sealed class GooglePlayTelemetry
{
    private readonly GooglePlayInstallReferrerClient _client = new();

    public GooglePlayTelemetry() => _client.DetailsReceived += OnInstallReferrerDetailsReceived;

    public void LogInstallReferrerDetails() => _client.RequestDetails();

    private static void OnInstallReferrerDetailsReceived(GooglePlayInstallReferrerDetails details) =>
        KestryTelemetry.LogEvent("InstallReferral", new()
    {
        ["InstallBeginTimestampSeconds"] = details.InstallBeginTimestampSeconds.ToString(CultureInfo.InvariantCulture),
        ["InstallReferrer"] = details.InstallReferrer ?? "",
        ["ReferrerClickTimestampSeconds"] = details.ReferrerClickTimestampSeconds.ToString(CultureInfo.InvariantCulture)
    });
}
