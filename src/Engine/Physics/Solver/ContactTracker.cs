namespace Engine;

/// <summary>
/// Tracks which colliders touch or overlap, and notifies their components when a contact begins, continues and ends.
/// </summary>
/// <remarks>
/// The solver only reports contacts in which an object is pushed. This class also finds all others, for example between
/// a walking character and an item that doesn't move.
/// </remarks>
internal abstract class ContactTracker<T> where T : Component
{
    protected enum ContactChange { Began, Stayed, Ended }

    private sealed class Contact
    {
        public T A = null!, B = null!;
        public bool IsTrigger;
        public int FirstStep, LastStep;
    }

    private readonly Dictionary<(T, T), Contact> contactsByPair = [];
    private readonly List<Contact> contacts = [];           // in the order in which they began
    private readonly Stack<Contact> pool = [];
    private readonly HashSet<T> dirty = [], interrupted = [];
    private readonly List<T> candidates = [];
    private readonly List<(ContactChange Change, T A, T B, bool IsTrigger)> changes = [];
    private int step;

    protected abstract bool HasShape(T collider);
    protected abstract bool HandlesContacts(T collider);
    protected abstract bool IsTrigger(T collider);
    protected abstract void FindNear(T collider, List<T> into);
    protected abstract bool AreTouching(T a, T b, bool isTrigger, bool wereBefore);
    protected abstract void Notify(ContactChange change, T to, T other, bool isTrigger);

    /// <summary>Marks a collider that has moved or changed.</summary>
    /// <remarks>Only contacts of such colliders can begin or end in the next step.</remarks>
    public void MarkDirty(T collider) => dirty.Add(collider);

    /// <summary>
    /// Ends the contacts of a collider that was disabled. If it is enabled again before the next step, its contacts
    /// begin again in that step.
    /// </summary>
    public void Interrupt(T collider)
    {
        if (contacts.Count > 0) interrupted.Add(collider);
        dirty.Add(collider);
    }

    public void Find()
    {
        step++;
        foreach (var collider in dirty)
            if (HasShape(collider)) FindPartners(collider);

        int kept = 0;
        for (int i = 0; i < contacts.Count; i++)
        {
            var contact = contacts[i];
            if (contact.LastStep != step && (dirty.Contains(contact.A) || dirty.Contains(contact.B)))
            {
                changes.Add((ContactChange.Ended, contact.A, contact.B, contact.IsTrigger));
                Release(contact);
                continue;
            }
            if (contact.IsTrigger && contact.FirstStep != step)
                changes.Add((ContactChange.Stayed, contact.A, contact.B, true));
            contacts[kept++] = contact;
        }
        contacts.RemoveRange(kept, contacts.Count - kept);
        dirty.Clear();
        interrupted.Clear();

        // Event handlers may disable, move and destroy anything, so they are called when everything else is done.
        for (int i = 0; i < changes.Count; i++)
        {
            var (change, a, b, isTrigger) = changes[i];
            if (!a.IsGone && !b.IsGone) Notify(change, a, b, isTrigger);
            if (!a.IsGone && !b.IsGone) Notify(change, b, a, isTrigger);
        }
        changes.Clear();
    }

    private void FindPartners(T collider)
    {
        bool handlesContacts = HandlesContacts(collider);
        FindNear(collider, candidates);
        foreach (var other in candidates)
        {
            if (ReferenceEquals(other, collider) || !handlesContacts && !HandlesContacts(other)) continue;
            var pair = collider.Id < other.Id ? (collider, other) : (other, collider);
            contactsByPair.TryGetValue(pair, out var contact);
            if (contact?.LastStep == step) continue;
            bool isTrigger = IsTrigger(collider) || IsTrigger(other);
            if (!AreTouching(collider, other, isTrigger, contact is not null)) continue;

            if (contact is not null && contact.IsTrigger == isTrigger && !interrupted.Contains(collider) && !interrupted.Contains(other))
            {
                contact.LastStep = step;
                continue;
            }
            if (contact is not null)
            {
                changes.Add((ContactChange.Ended, contact.A, contact.B, contact.IsTrigger));
                contacts.Remove(contact);
                Release(contact);
            }
            if (!pool.TryPop(out contact)) contact = new Contact();
            (contact.A, contact.B, contact.IsTrigger, contact.FirstStep, contact.LastStep) = (pair.Item1, pair.Item2, isTrigger, step, step);
            contactsByPair.Add(pair, contact);
            contacts.Add(contact);
            changes.Add((ContactChange.Began, collider, other, isTrigger));
        }
    }

    /// <summary>Called while a collider is being destroyed.</summary>
    /// <remarks>The colliders that touched it are notified now, while it can still be accessed.</remarks>
    public void EndAllOf(T collider)
    {
        for (int i = contacts.Count - 1; i >= 0; i--)
        {
            // The list has become shorter, because an event handler has ended other contacts.
            if (i >= contacts.Count) continue;
            var contact = contacts[i];
            if (!ReferenceEquals(contact.A, collider) && !ReferenceEquals(contact.B, collider)) continue;
            var other = ReferenceEquals(contact.A, collider) ? contact.B : contact.A;
            bool isTrigger = contact.IsTrigger;
            contacts.RemoveAt(i);
            Release(contact);
            if (other.Object.Scene is { IsLoaded: true }) Notify(ContactChange.Ended, other, collider, isTrigger);
        }
        dirty.Remove(collider);
        interrupted.Remove(collider);
    }

    public void Reset()
    {
        contactsByPair.Clear();
        contacts.Clear();
        dirty.Clear();
        interrupted.Clear();
        changes.Clear();
    }

    private void Release(Contact contact)
    {
        contactsByPair.Remove((contact.A, contact.B));
        (contact.A, contact.B) = (null!, null!);
        pool.Push(contact);
    }

    /// <summary>Calls all components of an object that handle contacts.</summary>
    /// <remarks>An exception in one of them does not affect the others.</remarks>
    protected static void Call<TData>(SceneObject o, TData data, Action<Component, TData> callback)
    {
        if (!o.HandlesContacts) return;
        for (int i = 0; i < o.Components.Count; i++)
        {
            var component = o.Components[i];
            if (!component.Kind.HandlesContacts || component.IsGone) continue;
            try
            {
                callback(component, data);
            }
            catch (Exception e)
            {
                Log.Exception(e, component);
            }
        }
    }
}
