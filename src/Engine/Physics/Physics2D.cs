namespace Engine;

/// <summary>Finds flat colliders under a point, and tells triggers what is in them.</summary>
public static class Physics2D
{
    private static readonly List<Collider2D> all = [];

    static Physics2D() => Statics.Resetting += Reset;

    internal static Meetings2D Meetings { get; } = new(all);

    public static Collider2D[] OverlapPoint(Vector2 worldPoint, int mask = Physics.DefaultMask)
    {
        var found = new List<Collider2D>();
        OverlapPoint(worldPoint, found, mask);
        return [.. found];
    }

    /// <summary>Clears and fills a list that the caller keeps.</summary>
    public static void OverlapPoint(Vector2 worldPoint, List<Collider2D> into, int mask = Physics.DefaultMask)
    {
        into.Clear();
        foreach (var collider in all)
            if ((mask >> collider.Object.Layer & 1) != 0 && (Physics.HitTriggers || !collider.IsTrigger) && collider.Contains(worldPoint)) into.Add(collider);
    }

    internal static void Add(Collider2D collider)
    {
        all.Add(collider);
        Meetings.Stir(collider);
    }

    internal static void Remove(Collider2D collider)
    {
        all.Remove(collider);
        Meetings.Interrupt(collider);
    }

    internal static void RunStep()
    {
        foreach (var collider in all)
        {
            if (!collider.Object.HearsMeetings) continue;
            Meetings.Find();
            return;
        }
    }

    private static void Reset()
    {
        all.Clear();
        Meetings.Reset();
    }
}

/// <summary>What is in flat triggers. Flat colliders never push each other, so there are no contacts.</summary>
internal sealed class Meetings2D(List<Collider2D> all) : Meetings<Collider2D>
{
    protected override bool IsThere(Collider2D collider) => collider.IsOn;
    protected override bool Hears(Collider2D collider) => collider.Object.HearsMeetings;
    protected override bool IsTrigger(Collider2D collider) => collider.IsTrigger;

    protected override void FindNear(Collider2D collider, List<Collider2D> into)
    {
        into.Clear();
        foreach (var other in all)
            if (collider.IsNear(other)) into.Add(other);
    }

    protected override bool AreTogether(Collider2D a, Collider2D b, bool isTrigger, bool wereBefore) => isTrigger && a.Overlaps(b);

    protected override void Tell(News news, Collider2D to, Collider2D other, bool isTrigger)
    {
        if (news == News.Begun) Call(to.Object, other, static (c, other) => c.OnTriggerEntered(other));
        else if (news == News.Lasts) Call(to.Object, other, static (c, other) => c.OnTriggerStayed(other));
        else Call(to.Object, other, static (c, other) => c.OnTriggerExited(other));
    }
}
