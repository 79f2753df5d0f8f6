using Kestry.Vellox.Audio;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Trotlings;

/// <summary>What somebody has to say, in a voice of their own.</summary>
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
    /// <summary>What that line is about.</summary>
    public Texture? TopicImage => _voiceovers.TopicImage;
}

/// <summary>Says one line at a time, and tells when that is really heard.</summary>
public sealed class TrotlingSpeech
{
    private readonly VoiceoverManager _manager;
    private readonly TrotlingVoice _voice;
    private readonly Action<VoiceoverResource?> _onVoiceoverStarted, _onVoiceoverStopped, _onVoiceoverIgnored;
    private VoiceoverResource? _line;
    private bool _isSpeaking;

    /// <summary>Its line has begun, and not ended yet.</summary>
    public bool IsHeard { get; private set; }
    /// <summary>What is being said, or was said last.</summary>
    public Texture? TopicImage { get; private set; }

    public event Action<TrotlingSpeech>? Started;
    public event Action<TrotlingSpeech>? Stopped;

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

    public void StartSpeaking()
    {
        if (_isSpeaking || _voice.GetVoiceover() is not { } line) return;
        (_isSpeaking, _line, TopicImage) = (true, line, _voice.TopicImage);
        _manager.Play(line, onStart: _onVoiceoverStarted, onEnd: _onVoiceoverStopped, onInterrupt: _onVoiceoverStopped, onIgnore: _onVoiceoverIgnored);
    }

    /// <summary>Lines that somebody takes away end without a word.</summary>
    public void EndCancelledLine()
    {
        if (_isSpeaking && (_manager == null || !_manager.IsPlayingOrQueued(_line!))) End();
    }

    private void OnVoiceoverStarted(VoiceoverResource? line)
    {
        if (!_isSpeaking) return;
        IsHeard = true;
        Guard.Raise(Started, this);
    }

    private void End()
    {
        bool wasHeard = IsHeard;
        _isSpeaking = IsHeard = false;
        if (wasHeard) Guard.Raise(Stopped, this);
    }
}
