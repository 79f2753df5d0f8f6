namespace Kestry.Voiceovers;

/// <summary>
/// Decides whether a cooldown applies to the whole collection, or only to the voiceover that was played.
/// </summary>
public enum DisableDurationMode { Default = 0, All = 0, Individual = 1 }

/// <summary>
/// Exhaustive plays each voiceover once, and then none at all. PreviousIncluded plays any voiceover at any time.
/// </summary>
/// <remarks>
/// PreviousExcluded plays each voiceover once, and then starts again, but never plays the same one twice in a row. If
/// there is only one voiceover, it is played each time in all modes.
/// </remarks>
public enum RandomVoiceoverMode { Default = 0, Exhaustive = 0, PreviousExcluded = 1, PreviousIncluded = 2 }

/// <summary>Plays one of its voiceovers at random.</summary>
public class RandomVoiceover : VoiceoverResourceCollection
{
    [Authored] private DisableDurationMode _disableMode;
    [Authored] private RandomVoiceoverMode _randomMode;
    private readonly List<VoiceoverResource?> _randomPool = [];
    private VoiceoverResource? _previousVoiceover;

    public DisableDurationMode DisableMode => _disableMode;
    public RandomVoiceoverMode RandomMode => _randomMode;

    public override float PlaybackDuration => Current?.PlaybackDuration ?? 0;

    public override bool Equals(VoiceoverResource? other)
    {
        if (other is not RandomVoiceover random || !base.Equals(other)) return false;
        return DisableMode == random.DisableMode && RandomMode == random.RandomMode;
    }

    public override void OnStarted() => Current?.OnStarted();
    public override void OnEnded() => Current?.OnEnded();

    public override void Reset()
    {
        base.Reset();
        _previousVoiceover = null;
        Refill();
    }

    protected override void OnWake() => Refill();

    protected override AudioClip? GetAudioClip() => (Current ?? GetNextVoiceover())?.AudioClip;

    /// <summary>Chooses a voiceover at random. Null if none is left.</summary>
    protected override VoiceoverResource? GetNextVoiceover()
    {
        _previousVoiceover = Current;
        if (Voiceovers.Count == 1) return Current = Voiceovers[0];
        if (RandomMode != RandomVoiceoverMode.PreviousIncluded) _randomPool.Remove(_previousVoiceover);
        if (RandomMode == RandomVoiceoverMode.PreviousExcluded && _randomPool.Count == 0)
        {
            Refill();
            _randomPool.Remove(_previousVoiceover);
        }
        return Current = _randomPool.Count > 0 ? Dice.Pick(_randomPool) : null;
    }

    protected override VoiceoverResource? GetPreviousVoiceover() => _previousVoiceover;

    private void Refill()
    {
        _randomPool.Clear();
        _randomPool.AddRange(Voiceovers);
    }
}
