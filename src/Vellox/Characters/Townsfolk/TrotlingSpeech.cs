using Kestry.Vellox.Audio;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Trotlings;

/// <summary>The voiceovers of an NPC, spoken by a male or female voice.</summary>
public sealed class TrotlingVoice
{
    private readonly bool _isMale;
    private readonly RandomVoiceoverVariants _voiceovers;

    public TrotlingVoice(RandomVoiceoverVariants voiceovers, bool isMale)
    {
        ArgumentNullException.ThrowIfNull(voiceovers);
        (_voiceovers, _isMale) = (voiceovers, isMale);
    }

    public VoiceoverResource? GetVoiceover() => _voiceovers.GetNext(_isMale ? "STAL" : "MARE");
    /// <summary>An image of what the last voiceover is about. Null if it has none.</summary>
    public Texture? TopicImage => _voiceovers.TopicImage;
}

/// <summary>Plays one voiceover at a time.</summary>
/// <remarks>Raises <see cref="Started"/> only when a voiceover is audible, not when it is requested.</remarks>
public sealed class TrotlingSpeech
{
    private readonly VoiceoverManager _manager;
    private readonly TrotlingVoice _voice;
    private readonly Action<VoiceoverResource?> _onVoiceoverStarted, _onVoiceoverStopped, _onVoiceoverIgnored;
    private VoiceoverResource? _voiceover;
    private bool _isSpeaking;

    public TrotlingSpeech(TrotlingVoice voice) : this(VoiceoverManager.Instance, voice) { }

    public TrotlingSpeech(VoiceoverManager manager, TrotlingVoice voice)
    {
        ArgumentNullException.ThrowIfNull(manager);
        ArgumentNullException.ThrowIfNull(voice);
        (_manager, _voice) = (manager, voice);
        _onVoiceoverStarted = OnVoiceoverStarted;
        _onVoiceoverStopped = _ => End();
        _onVoiceoverIgnored = _ => _isSpeaking = false;
    }

    /// <summary>True while a voiceover is audible.</summary>
    /// <remarks>False while a requested voiceover is still waiting to start.</remarks>
    public bool IsAudible { get; private set; }
    /// <summary>An image of what the current or last voiceover is about.</summary>
    public Texture? TopicImage { get; private set; }

    public event Action<TrotlingSpeech>? Started;
    public event Action<TrotlingSpeech>? Stopped;

    public void StartSpeaking()
    {
        if (_isSpeaking || _voice.GetVoiceover() is not { } voiceover) return;
        (_isSpeaking, _voiceover, TopicImage) = (true, voiceover, _voice.TopicImage);
        _manager.Play(
            voiceover,
            onStart: _onVoiceoverStarted,
            onEnd: _onVoiceoverStopped,
            onInterrupt: _onVoiceoverStopped,
            onIgnore: _onVoiceoverIgnored);
    }

    /// <summary>
    /// Detects that the voiceover was cancelled. Has to be called in each frame, because the voiceover manager does not
    /// report cancellations.
    /// </summary>
    public void DetectCancellation()
    {
        if (_isSpeaking && (_manager == null || !_manager.IsPlayingOrQueued(_voiceover!))) End();
    }

    private void OnVoiceoverStarted(VoiceoverResource? voiceover)
    {
        if (!_isSpeaking) return;
        IsAudible = true;
        Guard.Raise(Started, this);
    }

    private void End()
    {
        bool wasHeard = IsAudible;
        _isSpeaking = IsAudible = false;
        if (wasHeard) Guard.Raise(Stopped, this);
    }
}
