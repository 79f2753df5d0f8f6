namespace Engine;

/// <summary>
/// Remembers which colliders touch or overlap and tells their components when that begins, lasts and ends. Solvers only know of pairs in which
/// something is pushed; here a walking character meets a resting shimmer, too.
/// </summary>
internal abstract class ContactTracker<T> where T : Component
{
    protected enum ContactChange { Began, Stayed, Ended }

    private sealed class Meeting
    {
        public T A = null!, B = null!;
        public bool IsTrigger;
        public int FirstStep, LastStep;
    }

    private readonly Dictionary<(T, T), Meeting> known = [];
    private readonly List<Meeting> meetings = [];           // in the order in which they began
    private readonly Stack<Meeting> spare = [];
    private readonly HashSet<T> stirred = [], interrupted = [];
    private readonly List<T> near = [];
    private readonly List<(ContactChange News, T A, T B, bool IsTrigger)> news = [];
    private int step;

    protected abstract bool HasShape(T collider);
    protected abstract bool HandlesContacts(T collider);
    protected abstract bool IsTrigger(T collider);
    protected abstract void FindNear(T collider, List<T> into);
    protected abstract bool AreTouching(T a, T b, bool isTrigger, bool wereBefore);
    protected abstract void Notify(ContactChange news, T to, T other, bool isTrigger);

    /// <summary>It has moved or changed: only such ones can meet or part in the next step.</summary>
    public void MarkDirty(T collider) => stirred.Add(collider);

    /// <summary>It was away, perhaps only for a moment: its meetings end, and begin anew if it is back.</summary>
    public void Interrupt(T collider)
    {
        if (meetings.Count > 0) interrupted.Add(collider);
        stirred.Add(collider);
    }

    public void Find()
    {
        step++;
        foreach (var collider in stirred)
            if (HasShape(collider)) FindPartners(collider);

        int kept = 0;
        for (int i = 0; i < meetings.Count; i++)
        {
            var meeting = meetings[i];
            if (meeting.LastStep != step && (stirred.Contains(meeting.A) || stirred.Contains(meeting.B)))
            {
                news.Add((ContactChange.Ended, meeting.A, meeting.B, meeting.IsTrigger));
                Forget(meeting);
                continue;
            }
            if (meeting.IsTrigger && meeting.FirstStep != step) news.Add((ContactChange.Stayed, meeting.A, meeting.B, true));
            meetings[kept++] = meeting;
        }
        meetings.RemoveRange(kept, meetings.Count - kept);
        stirred.Clear();
        interrupted.Clear();

        // Those who hear of it may disable, move and destroy whatever they like: all that is left to do is to tell.
        for (int i = 0; i < news.Count; i++)
        {
            var (what, a, b, isTrigger) = news[i];
            if (!a.IsGone && !b.IsGone) Notify(what, a, b, isTrigger);
            if (!a.IsGone && !b.IsGone) Notify(what, b, a, isTrigger);
        }
        news.Clear();
    }

    private void FindPartners(T collider)
    {
        bool hears = HandlesContacts(collider);
        FindNear(collider, near);
        foreach (var other in near)
        {
            if (ReferenceEquals(other, collider) || !hears && !HandlesContacts(other)) continue;
            var pair = collider.Id < other.Id ? (collider, other) : (other, collider);
            known.TryGetValue(pair, out var meeting);
            if (meeting?.LastStep == step) continue;
            bool isTrigger = IsTrigger(collider) || IsTrigger(other);
            if (!AreTouching(collider, other, isTrigger, meeting is not null)) continue;

            if (meeting is not null && meeting.IsTrigger == isTrigger && !interrupted.Contains(collider) && !interrupted.Contains(other))
            {
                meeting.LastStep = step;
                continue;
            }
            if (meeting is not null)
            {
                news.Add((ContactChange.Ended, meeting.A, meeting.B, meeting.IsTrigger));
                meetings.Remove(meeting);
                Forget(meeting);
            }
            if (!spare.TryPop(out meeting)) meeting = new Meeting();
            (meeting.A, meeting.B, meeting.IsTrigger, meeting.FirstStep, meeting.LastStep) = (pair.Item1, pair.Item2, isTrigger, step, step);
            known.Add(pair, meeting);
            meetings.Add(meeting);
            news.Add((ContactChange.Began, collider, other, isTrigger));
        }
    }

    /// <summary>It is being destroyed: whoever met it is told while it can still be asked who it was.</summary>
    public void EndAllOf(T collider)
    {
        for (int i = meetings.Count - 1; i >= 0; i--)
        {
            if (i >= meetings.Count) continue;              // those who were told have ended others
            var meeting = meetings[i];
            if (!ReferenceEquals(meeting.A, collider) && !ReferenceEquals(meeting.B, collider)) continue;
            var other = ReferenceEquals(meeting.A, collider) ? meeting.B : meeting.A;
            bool isTrigger = meeting.IsTrigger;
            meetings.RemoveAt(i);
            Forget(meeting);
            if (other.Object.Scene is { IsLoaded: true }) Notify(ContactChange.Ended, other, collider, isTrigger);
        }
        stirred.Remove(collider);
        interrupted.Remove(collider);
    }

    public void Reset()
    {
        known.Clear();
        meetings.Clear();
        stirred.Clear();
        interrupted.Clear();
        news.Clear();
    }

    private void Forget(Meeting meeting)
    {
        known.Remove((meeting.A, meeting.B));
        (meeting.A, meeting.B) = (null!, null!);
        spare.Push(meeting);
    }

    /// <summary>Calls each component of an object; an error in one keeps no other from hearing.</summary>
    protected static void Call<TNews>(SceneObject o, TNews news, Action<Component, TNews> tell)
    {
        if (!o.HandlesContacts) return;
        for (int i = 0; i < o.Components.Count; i++)
        {
            var component = o.Components[i];
            if (!component.Kind.HandlesContacts || component.IsGone) continue;
            try
            {
                tell(component, news);
            }
            catch (Exception e)
            {
                Log.Exception(e, component);
            }
        }
    }
}
