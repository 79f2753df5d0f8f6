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

    private readonly Dictionary<(T, T), Contact> _contactsByPair = [];
    private readonly List<Contact> _contacts = [];          // in the order in which they began
    private readonly Stack<Contact> _pool = [];
    private readonly HashSet<T> _dirty = [], _interrupted = [];
    private readonly List<T> _candidates = [];
    private readonly List<(ContactChange Change, T A, T B, bool IsTrigger)> _changes = [];
    private int _step;

    protected abstract bool HasShape(T collider);
    protected abstract bool HandlesContacts(T collider);
    protected abstract bool IsTrigger(T collider);
    protected abstract void FindNear(T collider, List<T> into);
    protected abstract bool AreTouching(T a, T b, bool isTrigger, bool wereBefore);
    protected abstract void Notify(ContactChange change, T to, T other, bool isTrigger);

    /// <summary>Marks a collider that has moved or changed.</summary>
    /// <remarks>Only contacts of such colliders can begin or end in the next step.</remarks>
    public void MarkDirty(T collider) => _dirty.Add(collider);

    /// <summary>
    /// Ends the contacts of a collider that was disabled. If it is enabled again before the next step, its contacts
    /// begin again in that step.
    /// </summary>
    public void Interrupt(T collider)
    {
        if (_contacts.Count > 0) _interrupted.Add(collider);
        _dirty.Add(collider);
    }

    public void Find()
    {
        _step++;
        foreach (var collider in _dirty)
            if (HasShape(collider)) FindPartners(collider);

        int kept = 0;
        for (int i = 0; i < _contacts.Count; i++)
        {
            var contact = _contacts[i];
            if (contact.LastStep != _step && (_dirty.Contains(contact.A) || _dirty.Contains(contact.B)))
            {
                _changes.Add((ContactChange.Ended, contact.A, contact.B, contact.IsTrigger));
                Release(contact);
                continue;
            }
            if (contact.IsTrigger && contact.FirstStep != _step)
                _changes.Add((ContactChange.Stayed, contact.A, contact.B, true));
            _contacts[kept++] = contact;
        }
        _contacts.RemoveRange(kept, _contacts.Count - kept);
        _dirty.Clear();
        _interrupted.Clear();

        // Event handlers may disable, move and destroy anything, so they are called when everything else is done.
        for (int i = 0; i < _changes.Count; i++)
        {
            var (change, a, b, isTrigger) = _changes[i];
            if (!a.IsGone && !b.IsGone) Notify(change, a, b, isTrigger);
            if (!a.IsGone && !b.IsGone) Notify(change, b, a, isTrigger);
        }
        _changes.Clear();
    }

    private void FindPartners(T collider)
    {
        bool handlesContacts = HandlesContacts(collider);
        FindNear(collider, _candidates);
        foreach (var other in _candidates)
        {
            if (ReferenceEquals(other, collider) || !handlesContacts && !HandlesContacts(other)) continue;
            var pair = collider.Id < other.Id ? (collider, other) : (other, collider);
            _contactsByPair.TryGetValue(pair, out var contact);
            if (contact?.LastStep == _step) continue;
            bool isTrigger = IsTrigger(collider) || IsTrigger(other);
            if (!AreTouching(collider, other, isTrigger, contact is not null)) continue;

            if (contact is not null)
            {
                bool isInterrupted = _interrupted.Contains(collider) || _interrupted.Contains(other);
                if (contact.IsTrigger == isTrigger && !isInterrupted)
                {
                    contact.LastStep = _step;
                    continue;
                }
                _changes.Add((ContactChange.Ended, contact.A, contact.B, contact.IsTrigger));
                _contacts.Remove(contact);
                Release(contact);
            }
            if (!_pool.TryPop(out contact)) contact = new Contact();
            contact.A = pair.Item1;
            contact.B = pair.Item2;
            contact.IsTrigger = isTrigger;
            contact.FirstStep = _step;
            contact.LastStep = _step;
            _contactsByPair.Add(pair, contact);
            _contacts.Add(contact);
            _changes.Add((ContactChange.Began, collider, other, isTrigger));
        }
    }

    /// <summary>Called while a collider is being destroyed.</summary>
    /// <remarks>The colliders that touched it are notified now, while it can still be accessed.</remarks>
    public void EndAllOf(T collider)
    {
        for (int i = _contacts.Count - 1; i >= 0; i--)
        {
            // The list has become shorter, because an event handler has ended other contacts.
            if (i >= _contacts.Count) continue;
            var contact = _contacts[i];
            if (!ReferenceEquals(contact.A, collider) && !ReferenceEquals(contact.B, collider)) continue;
            var other = ReferenceEquals(contact.A, collider) ? contact.B : contact.A;
            bool isTrigger = contact.IsTrigger;
            _contacts.RemoveAt(i);
            Release(contact);
            if (other.Object.Scene is { IsLoaded: true }) Notify(ContactChange.Ended, other, collider, isTrigger);
        }
        _dirty.Remove(collider);
        _interrupted.Remove(collider);
    }

    public void Reset()
    {
        _contactsByPair.Clear();
        _contacts.Clear();
        _dirty.Clear();
        _interrupted.Clear();
        _changes.Clear();
    }

    private void Release(Contact contact)
    {
        _contactsByPair.Remove((contact.A, contact.B));
        (contact.A, contact.B) = (null!, null!);
        _pool.Push(contact);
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
