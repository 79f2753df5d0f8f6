namespace Engine;

/// <summary>
/// How far a thing is away from where it rests, as long as it swings. Whoever moves it lifts that off before, and puts it on again afterwards: who is
/// pushed on her way still arrives, and who is pushed again comes back to where she was. Of several pushes the latest is seen.
/// </summary>
internal sealed class Sway
{
    private static readonly List<Sway> all = [];

    private readonly Transform moved;
    private readonly Swung swung;
    private Vector4 rest, seen;
    private bool isOn;
    private Tween? swinger;                                 // the latest

    static Sway() => Statics.Resetting += all.Clear;

    private Sway(Transform moved, Swung swung) => (this.moved, this.swung) = (moved, swung);

    public Vector4 Away { get; private set; }

    public static Sway Of(Transform moved, Swung swung)
    {
        foreach (var sway in all)
            if (ReferenceEquals(sway.moved, moved) && sway.swung == swung) return sway;
        all.Add(new(moved, swung));
        return all[^1];
    }

    public void Show(Vector4 away, Tween by)
    {
        TakeOff();
        (Away, swinger) = (away, by);
    }

    /// <summary>What was killed half-way stays as it is, until it is pushed again.</summary>
    public static void Lift(Transform? moved)
    {
        for (int i = 0; i < all.Count; i++)
            if (ReferenceEquals(all[i].moved, moved) && all[i].swinger is { IsOver: false }) all[i].TakeOff();
    }

    public static void PutOn(Transform? moved)
    {
        for (int i = all.Count - 1; i >= 0; i--)
            if (all[i].moved.IsGone || ReferenceEquals(all[i].moved, moved) && !all[i].Swing()) all.RemoveAt(i);
    }

    /// <summary>What else has moved it meanwhile waits, if that was a step while it swung; otherwise it rests where it was put.</summary>
    public void TakeOff()
    {
        if (!isOn) return;
        isOn = false;
        var now = swung.Read(moved);
        if (now == seen || swinger is { IsOver: false } && Vector4.Distance(now, seen) < Vector4.Distance(rest, seen) / 2) swung.Write(moved, rest, default);
        else Away = default;
    }

    /// <returns>False when it rests.</returns>
    private bool Swing()
    {
        if (Away == default) return false;
        if (isOn) return true;
        rest = swung.Read(moved);
        swung.Write(moved, rest, Away);
        seen = swung.Read(moved);
        return isOn = true;
    }
}

/// <summary>What of a thing swings.</summary>
/// <param name="Write">How it rests, and how far it is away from that.</param>
internal sealed record Swung(Func<Transform, Vector4> Read, Action<Transform, Vector4, Vector4> Write)
{
    public static readonly Swung Position = new(static moved => moved.LocalPosition.AsVector4(), static (moved, rest, away) => moved.LocalPosition = (rest + away).AsVector3());
    public static readonly Swung Scale = new(static moved => moved.LocalScale.AsVector4(), static (moved, rest, away) => moved.LocalScale = (rest + away).AsVector3());
    public static readonly Swung Rotation = new(static moved => moved.LocalRotation.AsVector4(),
        static (moved, rest, away) => moved.LocalRotation = away == default ? rest.AsQuaternion() : rest.AsQuaternion() * Maths.FromEuler(away.AsVector3()));
}
