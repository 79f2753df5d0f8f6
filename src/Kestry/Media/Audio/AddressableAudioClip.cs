using Kestry.Debugging;

namespace Kestry.Audio;

/// <summary>A clip from the content system that is held only while it is needed.</summary>
public sealed class AddressableAudioClip
{
    private bool _isLoaded;

    public AudioClip? Audio { get; private set; }
    public string Path { get; private set; } = "";
    /// <summary>In seconds, as is the time that it has been heard.</summary>
    public float Duration { get; private set; }
    public float CurrentTime { get; set; }

    public bool Load(string path)
    {
        try
        {
            Audio = SharedClips.Acquire(path);
        }
        catch (InvalidOperationException)
        {
            Tracewell.LogFormat("AddressableVoiceover", "Voiceover {0} not found", path);
            return false;
        }
        (Path, Duration, _isLoaded) = (path, Audio.Length, true);
        return true;
    }

    public void Unload()
    {
        if (!_isLoaded || Audio is null) return;
        SharedClips.Release(Path);
        (Audio, _isLoaded, CurrentTime, Duration) = (null, false, 0, 0);
    }
}
