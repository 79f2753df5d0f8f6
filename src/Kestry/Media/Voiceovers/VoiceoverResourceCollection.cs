namespace Kestry.Voiceovers;

/// <summary>Several voiceovers that are requested together.</summary>
/// <remarks>A derived class decides whether all of them are played, or only one.</remarks>
public abstract class VoiceoverResourceCollection : VoiceoverResource
{
    [Authored] private List<VoiceoverResource?> _voiceovers = [];

    protected VoiceoverResource? CurrentVoiceover;

    public virtual List<VoiceoverResource?> Voiceovers { get => _voiceovers; set => _voiceovers = value; }
    /// <summary>The selected voiceover, even while it is not being played. Null if none is selected.</summary>
    public virtual VoiceoverResource? Current { get => CurrentVoiceover; set => CurrentVoiceover = value; }
    /// <summary>
    /// Reading this property of a <see cref="RandomVoiceover"/> chooses a voiceover at random and makes it the current
    /// one.
    /// </summary>
    public virtual VoiceoverResource? Next => GetNextVoiceover();
    public virtual VoiceoverResource? Previous => GetPreviousVoiceover();

    public override bool Equals(VoiceoverResource? other)
    {
        if (other is not VoiceoverResourceCollection collection || !base.Equals(other)) return false;
        if (Voiceovers.Count != collection.Voiceovers.Count) return false;
        var pairs = Voiceovers.Zip(collection.Voiceovers);
        return pairs.All(static pair => pair.First is null ? pair.Second is null : pair.First.Equals(pair.Second));
    }

    public override void Reset()
    {
        base.Reset();
        CurrentVoiceover = null;
        foreach (var voiceover in Voiceovers) voiceover?.Reset();
    }

    protected abstract VoiceoverResource? GetNextVoiceover();
    protected abstract VoiceoverResource? GetPreviousVoiceover();
}
