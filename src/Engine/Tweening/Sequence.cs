namespace Engine;

/// <summary>Plays tweens and callbacks one after another, or at the same time.</summary>
/// <remarks>Sequences can be nested, and each has its own loops.</remarks>
/// <example>
/// <code>
/// new Sequence()
///     .Append(lid.TurnTo(open, 0.4f))
///     .Join(glow.FadeTo(1, 0.4f))
///     .AppendInterval(1)
///     .AppendCallback(ShowPrize);
/// </code>
/// </example>
public sealed class Sequence : Tween
{
    private readonly record struct Part(double Start, double End, Tween? Tween, Action? Callback);

    // Sorted by start time, then in the order in which they were added.
    private readonly List<Part> _parts = [];
    // Start time of the tween, callback or interval that was appended last.
    private double _lastStart;
    private double _position;                               // seconds into the current loop
    private int _loop;
    // Number of rewinds; an update stops if one of its callbacks has rewound the sequence.
    private int _resets;
    // True if the tweens and callbacks at the very start of the loop have not been played yet.
    private bool _isLoopStartDue = true;

    public Sequence() : base(null, 0) => Ease(Engine.Ease.Linear);

    // ---- Build ----

    public Sequence Append(Tween tween) => Insert(_lastStart = LoopDuration, tween);
    /// <summary>
    /// Adds a tween that starts at the same time as the tween, callback or interval that was appended last.
    /// </summary>
    public Sequence Join(Tween tween) => Insert(_lastStart, tween);
    public Sequence Insert(float at, Tween tween) => Insert((double)at, tween);
    public Sequence AppendCallback(Action callback) => Insert(_lastStart = LoopDuration, callback);
    public Sequence InsertCallback(float at, Action callback) => Insert(at, callback);

    public Sequence AppendInterval(float seconds)
    {
        _lastStart = LoopDuration;
        LoopDuration += Math.Max(0, seconds);
        return this;
    }

    public Sequence PrependInterval(float seconds)
    {
        for (int i = 0; i < _parts.Count; i++)
            _parts[i] = _parts[i] with { Start = _parts[i].Start + seconds, End = _parts[i].End + seconds };
        _lastStart += seconds;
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
        int index = _parts.Count;
        while (index > 0 && _parts[index - 1].Start > part.Start) index--;
        _parts.Insert(index, part);
        LoopDuration = Math.Max(LoopDuration, part.End);
        return this;
    }

    // ---- Play ----

    private protected override void Apply(float progress) { }

    private protected override void SeekInLoop(int targetLoop, double seconds)
    {
        int resetsBefore = _resets;
        while (_loop < targetLoop && resetsBefore == _resets && IsAlive)
        {
            RunTo(IsBackward(_loop) ? 0 : LoopDuration);
            if (resetsBefore != _resets || !IsAlive) return;
            _loop++;
            if (!IsYoyo) ResetParts(_parts);
            _position = IsBackward(_loop) ? LoopDuration : 0;
            _isLoopStartDue = true;
        }
        // Plays backwards through the earlier repetitions of this sequence. This is only necessary if it is part of
        // another sequence that plays backwards.
        while (_loop > targetLoop && resetsBefore == _resets && IsAlive)
        {
            RunTo(IsBackward(_loop) ? LoopDuration : 0);
            _loop--;
            _position = IsBackward(_loop) ? 0 : LoopDuration;
            _isLoopStartDue = true;
        }
        if (resetsBefore != _resets || !IsAlive) return;
        if (double.IsInfinity(LoopDuration)) RunTo(seconds);
        else
        {
            float progress = LoopDuration == 0 ? 1 : (float)(seconds / LoopDuration);
            RunTo(LoopDuration * Math.Clamp(ApplyEase(IsBackward(_loop) ? 1 - progress : progress), 0, 1));
        }
    }

    private void RunTo(double to)
    {
        int resetsBefore = _resets;
        double from = _position;
        bool includesStart = _isLoopStartDue;
        _position = to;
        _isLoopStartDue = false;
        if (to >= from)
            for (int i = 0; i < _parts.Count && IsAlive && resetsBefore == _resets; i++)
            {
                var part = _parts[i];
                if (part.Start > to) break;
                if (part.End < from || part.End == from && !includesStart) continue;
                Guard.Raise(part.Callback);
                part.Tween?.Seek(Math.Min(to, part.End) - part.Start);
            }
        else
            for (int i = _parts.Count - 1; i >= 0 && IsAlive && resetsBefore == _resets; i--)
            {
                var part = _parts[i];
                if (part.End < to || part.Start > from || part.Start == from && !includesStart) continue;
                Guard.Raise(part.Callback);
                part.Tween?.Seek(Math.Max(to, part.Start) - part.Start, isBackward: true);
            }
    }

    private protected override void ApplyStart()
    {
        _resets++;
        ResetParts(_parts);
        _position = _loop = 0;
        _isLoopStartDue = true;
    }

    private protected override void OnKilled()
    {
        foreach (var part in _parts) part.Tween?.Kill();
    }

    private static void ResetParts(List<Part> parts)
    {
        for (int i = parts.Count - 1; i >= 0; i--) parts[i].Tween?.ResetToStart();
    }

    internal override object? ClockOwner =>
        TargetObject ?? _parts.Find(static part => part.Tween is not null).Tween?.ClockOwner;

    /// <summary>
    /// When the targets of all tweens are destroyed, a paused sequence ends. A playing one continues, because it still
    /// has to call its callbacks.
    /// </summary>
    internal override bool HasLostTarget =>
        base.HasLostTarget || !IsPlaying && !IsInSequence && AreAllTargetsDestroyed();

    private bool AreAllTargetsDestroyed()
    {
        bool hasTweens = false;
        foreach (var part in _parts)
        {
            if (part.Tween is not { } tween) continue;
            if (!tween.HasLostTarget) return false;
            hasTweens = true;
        }
        return hasTweens;
    }
}
