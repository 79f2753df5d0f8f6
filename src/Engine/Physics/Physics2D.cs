namespace Engine;

/// <summary>
/// Finds flat colliders under a point, and notifies triggers when other flat colliders enter or leave them.
/// </summary>
public static class Physics2D
{
    private static readonly List<Collider2D> s_all = [];

    static Physics2D() => Statics.Resetting += Reset;

    internal static ContactTracker2D Contacts { get; } = new(s_all);

    public static Collider2D[] OverlapPoint(Vector2 worldPoint, int mask = Physics.DefaultMask)
    {
        var found = new List<Collider2D>();
        OverlapPoint(worldPoint, found, mask);
        return [.. found];
    }

    /// <summary>Clears the list, and fills it with the colliders under the point.</summary>
    public static void OverlapPoint(Vector2 worldPoint, List<Collider2D> into, int mask = Physics.DefaultMask)
    {
        into.Clear();
        foreach (var collider in s_all)
        {
            if ((mask >> collider.Object.Layer & 1) == 0) continue;
            if (collider.IsTrigger && !Physics.HitTriggers) continue;
            if (collider.Contains(worldPoint)) into.Add(collider);
        }
    }

    internal static void Add(Collider2D collider)
    {
        s_all.Add(collider);
        Contacts.MarkDirty(collider);
    }

    internal static void Remove(Collider2D collider)
    {
        s_all.Remove(collider);
        Contacts.Interrupt(collider);
    }

    internal static void RunStep()
    {
        foreach (var collider in s_all)
        {
            if (!collider.Object.HandlesContacts) continue;
            Contacts.Find();
            return;
        }
    }

    private static void Reset()
    {
        s_all.Clear();
        Contacts.Reset();
    }
}

/// <summary>Tracks which 2D colliders overlap a trigger.</summary>
/// <remarks>Pairs without a trigger are ignored, because 2D colliders never push each other.</remarks>
internal sealed class ContactTracker2D(List<Collider2D> all) : ContactTracker<Collider2D>
{
    protected override bool HasShape(Collider2D collider) => collider.IsOn;
    protected override bool HandlesContacts(Collider2D collider) => collider.Object.HandlesContacts;
    protected override bool IsTrigger(Collider2D collider) => collider.IsTrigger;

    protected override void FindNear(Collider2D collider, List<Collider2D> into)
    {
        into.Clear();
        foreach (var other in all)
            if (collider.IsNear(other)) into.Add(other);
    }

    protected override bool AreTouching(Collider2D a, Collider2D b, bool isTrigger, bool wereBefore) =>
        isTrigger && a.Overlaps(b);

    protected override void Notify(ContactChange change, Collider2D to, Collider2D other, bool isTrigger)
    {
        if (change == ContactChange.Began) Call(to.Object, other, static (c, other) => c.OnTriggerEntered(other));
        else if (change == ContactChange.Stayed) Call(to.Object, other, static (c, other) => c.OnTriggerStayed(other));
        else Call(to.Object, other, static (c, other) => c.OnTriggerExited(other));
    }
}
