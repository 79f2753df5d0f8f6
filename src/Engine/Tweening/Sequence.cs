namespace Engine;

/// <summary>Tweens and calls in their order, or at the same time. A sequence can be part of another one, with loops of its own.</summary>
/// <example><code>new Sequence().Append(lid.TurnTo(open, 0.4f)).Join(glow.FadeTo(1, 0.4f)).AppendInterval(1).AppendCallback(ShowPrize);</code></example>
public sealed class Sequence : Tween
{
    private readonly record struct Part(double At, double End, Tween? Tween, Action? Call);

    private readonly List<Part> parts = [];                 // by their time, equal ones as they came
    private double lastAt;                                  // where the latest part was appended
    private double at;                                      // how far into the present loop it is
    private int loop, round;
    private bool isFresh = true;                            // what lies exactly where the loop begins is still to come

    public Sequence() : base(null, 0) => Ease(Engine.Ease.Linear);

    // ---- Build ----

    public Sequence Append(Tween tween) => Insert(lastAt = Length, tween);
    /// <summary>Beside what was appended last.</summary>
    public Sequence Join(Tween tween) => Insert(lastAt, tween);
    public Sequence Insert(float at, Tween tween) => Insert((double)at, tween);
    public Sequence AppendCallback(Action call) => Insert(lastAt = Length, call);
    public Sequence InsertCallback(float at, Action call) => Insert(at, call);

    public Sequence AppendInterval(float seconds)
    {
        lastAt = Length;
        Length += Math.Max(0, seconds);
        return this;
    }

    public Sequence PrependInterval(float seconds)
    {
        for (int i = 0; i < parts.Count; i++) parts[i] = parts[i] with { At = parts[i].At + seconds, End = parts[i].End + seconds };
        lastAt += seconds;
        Length += seconds;
        return this;
    }

    private Sequence Insert(double at, Tween tween)
    {
        tween.BecomePart();
        return Add(new(at, at + tween.Whole, tween, null));
    }

    private Sequence Insert(double at, Action call) => Add(new(at, at, null, call));

    private Sequence Add(Part part)
    {
        if (!IsAlive) throw new InvalidOperationException("this sequence is over, and plays nothing more; an empty one is over after a frame");
        int place = parts.Count;
        while (place > 0 && parts[place - 1].At > part.At) place--;
        parts.Insert(place, part);
        Length = Math.Max(Length, part.End);
        return this;
    }

    // ---- Play ----

    private protected override void Show(float part) { }

    private protected override void Move(int wantedLoop, double seconds)
    {
        int mine = round;
        while (loop < wantedLoop && mine == round && IsAlive)
        {
            RunTo(IsBackward(loop) ? 0 : Length);
            if (mine != round || !IsAlive) return;
            loop++;
            if (!IsYoyo) Rewind(parts);
            at = IsBackward(loop) ? Length : 0;
            isFresh = true;
        }
        // Parents that run backwards lead back over whole loops, too.
        while (loop > wantedLoop && mine == round && IsAlive)
        {
            RunTo(IsBackward(loop) ? Length : 0);
            loop--;
            at = IsBackward(loop) ? 0 : Length;
            isFresh = true;
        }
        if (mine != round || !IsAlive) return;
        if (double.IsInfinity(Length)) RunTo(seconds);
        else
        {
            float part = Length == 0 ? 1 : (float)(seconds / Length);
            RunTo(Length * Math.Clamp(Shaped(IsBackward(loop) ? 1 - part : part), 0, 1));
        }
    }

    private void RunTo(double to)
    {
        int mine = round;
        double from = at;
        bool fresh = isFresh;
        at = to;
        isFresh = false;
        if (to >= from)
            for (int i = 0; i < parts.Count && IsAlive && mine == round; i++)
            {
                var part = parts[i];
                if (part.At > to) break;
                if (part.End < from || part.End == from && !fresh) continue;
                Guard.Tell(part.Call);
                part.Tween?.MoveTo(Math.Min(to, part.End) - part.At);
            }
        else
            for (int i = parts.Count - 1; i >= 0 && IsAlive && mine == round; i--)
            {
                var part = parts[i];
                if (part.End < to || part.At > from || part.At == from && !fresh) continue;
                Guard.Tell(part.Call);
                part.Tween?.MoveTo(Math.Max(to, part.At) - part.At, isBackward: true);
            }
    }

    private protected override void ShowStart()
    {
        round++;
        Rewind(parts);
        at = loop = 0;
        isFresh = true;
    }

    private protected override void LetGo()
    {
        foreach (var part in parts) part.Tween?.Kill();
    }

    private static void Rewind(List<Part> parts)
    {
        for (int i = parts.Count - 1; i >= 0; i--) parts[i].Tween?.BeginAgain();
    }

    internal override object? Moved => Aimed ?? parts.Find(static part => part.Tween is not null).Tween?.Moved;

    /// <summary>One that rests goes with the last thing that it could move; a running one still has its calls to make.</summary>
    internal override bool HasLostTarget => base.HasLostTarget || !IsPlaying && !IsPart && HasNobodyLeft();

    private bool HasNobodyLeft()
    {
        bool hadOne = false;
        foreach (var part in parts)
        {
            if (part.Tween is not { } tween) continue;
            if (!tween.HasLostTarget) return false;
            hadOne = true;
        }
        return hadOne;
    }
}
