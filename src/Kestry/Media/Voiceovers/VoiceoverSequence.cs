namespace Kestry.Voiceovers;

/// <summary>Plays its voiceovers one after the other.</summary>
public class VoiceoverSequence : VoiceoverResourceCollection
{
    [Authored] private bool _isLooping;
    private int _currentIndex;

    /// <summary>
    /// Only affects the properties Next and Previous: <see cref="VoiceoverManager"/> never repeats the sequence.
    /// </summary>
    public bool IsLooping { get => _isLooping; set => _isLooping = value; }

    public VoiceoverResource? First => Voiceovers.FirstOrDefault();
    public VoiceoverResource? Last => Voiceovers.LastOrDefault();
    public bool IsCurrentFirst => AreEqual(Current, First);
    public bool IsCurrentLast => AreEqual(Current, Last);

    /// <summary>Can only be set to a voiceover of this sequence; others are ignored.</summary>
    public override VoiceoverResource? Current
    {
        get => Voiceovers.ElementAtOrDefault(_currentIndex);
        set
        {
            int index = Voiceovers.FindIndex(voiceover => AreEqual(voiceover, value));
            if (index >= 0) (_currentIndex, CurrentVoiceover) = (index, Voiceovers[index]);
        }
    }

    public override float PlaybackDuration => Current?.PlaybackDuration ?? 0;

    public override bool Equals(VoiceoverResource? other) =>
        other is VoiceoverSequence sequence && base.Equals(other) && IsLooping == sequence.IsLooping;

    public override void OnStarted() { }
    public override void OnEnded() => Current?.OnEnded();

    public override void Reset()
    {
        base.Reset();
        _currentIndex = 0;
    }

    /// <summary>Moves on to the next voiceover.</summary>
    /// <remarks>Returns false at the end of the sequence, even if <see cref="IsLooping"/> is set.</remarks>
    internal bool Advance()
    {
        if (_currentIndex + 1 >= Voiceovers.Count) return false;
        Current?.OnEnded();
        CurrentVoiceover = Voiceovers[++_currentIndex];
        return true;
    }

    protected override AudioClip? GetAudioClip() => Current?.AudioClip;

    protected override VoiceoverResource? GetNextVoiceover() => GetNeighbour(1);
    protected override VoiceoverResource? GetPreviousVoiceover() => GetNeighbour(-1);

    private VoiceoverResource? GetNeighbour(int step)
    {
        int count = Voiceovers.Count, index = _currentIndex + step;
        if (IsLooping && count > 0) index = (index + count) % count;
        return Voiceovers.ElementAtOrDefault(index);
    }

    private static bool AreEqual(VoiceoverResource? a, VoiceoverResource? b) => a is null ? b is null : a.Equals(b);
}
