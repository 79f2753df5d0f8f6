namespace Kestry.Audio.Interop;

public delegate void OnAudioRouteChangedDelegate(string audioRoute);

/// <summary>
/// Tracks the current audio output, such as speaker or headphones. Mobile devices report changes to this object;
/// desktop computers don't.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AudioRouteListener : Component
{
    public const string SpeakerRoute = "Speaker", HeadphonesRoute = "Headphones", AirplayRoute = "Airplay";

    private static AudioRouteListener? s_instance;

    public OnAudioRouteChangedDelegate? OnAudioRouteChanged;

    static AudioRouteListener() => Statics.Resetting += static () => s_instance = null;

    public static bool IsInstanceNull => s_instance == null;
    public static AudioRouteListener Instance =>
        IsInstanceNull ? s_instance = Objects.New(nameof(AudioRouteListener)).Add<AudioRouteListener>() : s_instance!;

    public string CurrentAudioRoute { get; private set; } = "Unknown";

    public void AudioRouteChangedCallback(string newAudioRoute)
    {
        if (newAudioRoute == CurrentAudioRoute) return;
        CurrentAudioRoute = newAudioRoute;
        Guard.CallEach(OnAudioRouteChanged, handler => handler(newAudioRoute));
    }

    protected override void OnWake()
    {
        if (IsInstanceNull) s_instance = this;
        s_instance!.Object.KeepAcrossScenes();
    }

    protected override void OnDestroyed()
    {
        if (s_instance == this) s_instance = null;
    }
}

/// <summary>Controls the speaker of a phone. Does nothing on desktop computers.</summary>
public static class NativeAudio
{
    public static void Init() { }
    public static void Close() { }
    public static void ForceSpeaker() { }
    public static bool AreHeadphonesPluggedIn() => false;
    public static void SetRingSilentSwitch(bool enable) { }
}
