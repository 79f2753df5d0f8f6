using Kestry.Debugging;

namespace Kestry.Audio;

/// <summary>An audio clip from the content system that can be released when it is no longer needed.</summary>
public sealed class AddressableAudioClip
{
    private bool _isLoaded;

    public AudioClip? Audio { get; private set; }
    public string Path { get; private set; } = "";
    /// <summary>The length of the clip in seconds.</summary>
    public float Duration { get; private set; }
    /// <summary>How long the clip has been playing, in seconds.</summary>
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
