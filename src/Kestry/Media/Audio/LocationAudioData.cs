namespace Kestry.Audio;

/// <summary>Music and ambience of a location.</summary>
/// <remarks>The ambience is only played if its intro, loop and end are all set.</remarks>
public sealed class LocationAudioData : SettingsAsset
{
    [Authored] private AudioClip? _gameMusicIntro = null, _gameMusicLoop = null;
    [Authored] private float _gameMusicVolume = 1;
    [Authored] private AudioClip? _ambienceIntro = null, _ambienceLoop = null, _ambienceEnd = null;

    /// <summary>Played once, before the loop.</summary>
    public AudioClip? GameMusicIntro => _gameMusicIntro;
    public AudioClip? GameMusicLoop => _gameMusicLoop;
    public float GameMusicVolume => _gameMusicVolume;
    public AudioClip? AmbienceIntro => _ambienceIntro;
    public AudioClip? AmbienceLoop => _ambienceLoop;
    public AudioClip? AmbienceEnd => _ambienceEnd;
}
