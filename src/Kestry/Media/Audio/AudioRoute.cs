namespace Kestry.Audio.Interop;

public delegate void OnAudioRouteChangedDelegate(string audioRoute);

/// <summary>Where sound goes to, as the device tells by messages to this object. A desk computer sends none.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AudioRouteListener : Component
{
    public const string SpeakerRoute = "Speaker", HeadphonesRoute = "Headphones", AirplayRoute = "Airplay";

    private static AudioRouteListener? s_instance;

    public OnAudioRouteChangedDelegate? OnAudioRouteChanged;

    static AudioRouteListener() => Statics.Resetting += static () => s_instance = null;

    public static bool IsInstanceNull => s_instance == null;
    public static AudioRouteListener Instance => IsInstanceNull ? s_instance = Objects.New(nameof(AudioRouteListener)).Add<AudioRouteListener>() : s_instance!;

    public string CurrentAudioRoute { get; private set; } = "Unknown";

    public void AudioRouteChangedCallback(string newAudioRoute)
    {
        if (newAudioRoute == CurrentAudioRoute) return;
        CurrentAudioRoute = newAudioRoute;
        Guard.CallEach(OnAudioRouteChanged, listener => listener(newAudioRoute));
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

/// <summary>Switches of a phone's loudspeaker; there are none here.</summary>
public static class NativeAudio
{
    public static void Init() { }
    public static void Close() { }
    public static void ForceSpeaker() { }
    public static bool AreHeadphonesPluggedIn() => false;
    public static void SetRingSilentSwitch(bool enable) { }
}
