namespace Engine;

/// <summary>Plays tweens and callbacks one after another, or at the same time.</summary>
/// <remarks>Sequences can be nested, and each has its own loops.</remarks>
/// <example><code>new Sequence().Append(lid.TurnTo(open, 0.4f)).Join(glow.FadeTo(1, 0.4f)).AppendInterval(1).AppendCallback(ShowPrize);</code></example>
public sealed class Sequence : Tween
{
    private readonly record struct Part(double Start, double End, Tween? Tween, Action? Callback);

    // Sorted by start time, then in the order in which they were added.
    private readonly List<Part> parts = [];
    // Start time of the tween, callback or interval that was appended last.
    private double lastStart;
    private double position;                                // seconds into the current loop
    private int loop;
    // Number of rewinds; an update stops if one of its callbacks has rewound the sequence.
    private int resets;
    // True if the tweens and callbacks at the very start of the loop have not been played yet.
    private bool isLoopStartDue = true;

    public Sequence() : base(null, 0) => Ease(Engine.Ease.Linear);

    // ---- Build ----

    public Sequence Append(Tween tween) => Insert(lastStart = LoopDuration, tween);
    /// <summary>
    /// Adds a tween that starts at the same time as the tween, callback or interval that was appended last.
    /// </summary>
    public Sequence Join(Tween tween) => Insert(lastStart, tween);
    public Sequence Insert(float at, Tween tween) => Insert((double)at, tween);
    public Sequence AppendCallback(Action callback) => Insert(lastStart = LoopDuration, callback);
    public Sequence InsertCallback(float at, Action callback) => Insert(at, callback);

    public Sequence AppendInterval(float seconds)
    {
        lastStart = LoopDuration;
        LoopDuration += Math.Max(0, seconds);
        return this;
    }

    public Sequence PrependInterval(float seconds)
    {
        for (int i = 0; i < parts.Count; i++)
            parts[i] = parts[i] with { Start = parts[i].Start + seconds, End = parts[i].End + seconds };
        lastStart += seconds;
        LoopDuration += seconds;
        return this;
    }

    private Sequence Insert(double start, Tween tween)
    {
        tween.AttachToSequence();
        return Add(new(start, start + tween.TotalDuration, tween, null));
    }

    private Sequence Insert(double start, Action callback) => Add(new(start, start, null, callback));

    private Sequence Add(Part part)
    {
        if (!IsAlive)
            throw new InvalidOperationException("This sequence has already ended. An empty one ends in its first update: add its parts before.");
        int index = parts.Count;
        while (index > 0 && parts[index - 1].Start > part.Start) index--;
        parts.Insert(index, part);
        LoopDuration = Math.Max(LoopDuration, part.End);
        return this;
    }

    // ---- Play ----

    private protected override void Apply(float progress) { }

    private protected override void SeekInLoop(int targetLoop, double seconds)
    {
        int resetsBefore = resets;
        while (loop < targetLoop && resetsBefore == resets && IsAlive)
        {
            RunTo(IsBackward(loop) ? 0 : LoopDuration);
            if (resetsBefore != resets || !IsAlive) return;
            loop++;
            if (!IsYoyo) ResetParts(parts);
            position = IsBackward(loop) ? LoopDuration : 0;
            isLoopStartDue = true;
        }
        // Plays backwards through the earlier repetitions of this sequence. This is only necessary if it is part of
        // another sequence that plays backwards.
        while (loop > targetLoop && resetsBefore == resets && IsAlive)
        {
            RunTo(IsBackward(loop) ? LoopDuration : 0);
            loop--;
            position = IsBackward(loop) ? 0 : LoopDuration;
            isLoopStartDue = true;
        }
        if (resetsBefore != resets || !IsAlive) return;
        if (double.IsInfinity(LoopDuration)) RunTo(seconds);
        else
        {
            float progress = LoopDuration == 0 ? 1 : (float)(seconds / LoopDuration);
            RunTo(LoopDuration * Math.Clamp(ApplyEase(IsBackward(loop) ? 1 - progress : progress), 0, 1));
        }
    }

    private void RunTo(double to)
    {
        int resetsBefore = resets;
        double from = position;
        bool includesStart = isLoopStartDue;
        position = to;
        isLoopStartDue = false;
        if (to >= from)
            for (int i = 0; i < parts.Count && IsAlive && resetsBefore == resets; i++)
            {
                var part = parts[i];
                if (part.Start > to) break;
                if (part.End < from || part.End == from && !includesStart) continue;
                Guard.Raise(part.Callback);
                part.Tween?.Seek(Math.Min(to, part.End) - part.Start);
            }
        else
            for (int i = parts.Count - 1; i >= 0 && IsAlive && resetsBefore == resets; i--)
            {
                var part = parts[i];
                if (part.End < to || part.Start > from || part.Start == from && !includesStart) continue;
                Guard.Raise(part.Callback);
                part.Tween?.Seek(Math.Max(to, part.Start) - part.Start, isBackward: true);
            }
    }

    private protected override void ApplyStart()
    {
        resets++;
        ResetParts(parts);
        position = loop = 0;
        isLoopStartDue = true;
    }

    private protected override void OnKilled()
    {
        foreach (var part in parts) part.Tween?.Kill();
    }

    private static void ResetParts(List<Part> parts)
    {
        for (int i = parts.Count - 1; i >= 0; i--) parts[i].Tween?.ResetToStart();
    }

    internal override object? ClockOwner =>
        TargetObject ?? parts.Find(static part => part.Tween is not null).Tween?.ClockOwner;

    /// <summary>
    /// When the targets of all tweens are destroyed, a paused sequence ends. A playing one continues, because it still
    /// has to call its callbacks.
    /// </summary>
    internal override bool HasLostTarget => base.HasLostTarget || !IsPlaying && !IsInSequence && AreAllTargetsDestroyed();

    private bool AreAllTargetsDestroyed()
    {
        bool hasTweens = false;
        foreach (var part in parts)
        {
            if (part.Tween is not { } tween) continue;
            if (!tween.HasLostTarget) return false;
            hasTweens = true;
        }
        return hasTweens;
    }
}
