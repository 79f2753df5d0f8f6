namespace Kestry.Attachments;

/// <summary>A place on an object where others can hang.</summary>
public interface IAnchor
{
    event Action<IAnchor, IAttachment>? AttachmentAdded;
    event Action<IAnchor, IAttachment>? AttachmentRemoved;
    List<IAttachment> Attachments { get; }
    string ID { get; }
    void AddAttachment(IAttachment attachment);
    void RemoveAttachment(IAttachment attachment);
}

public sealed class Anchor : Component, IAnchor
{
    [Authored] private string? _id = null;

    public event Action<IAnchor, IAttachment>? AttachmentAdded;
    public event Action<IAnchor, IAttachment>? AttachmentRemoved;

    /// <summary>The object's name, unless content gives another one.</summary>
    public string ID => _id ?? Name;
    [Authored] public List<IAttachment> Attachments { get; private set; } = [];       // a copy has its own of them

    /// <summary>Hangs its pivot here, which keeps the place that it had in its parent.</summary>
    public void AddAttachment(IAttachment attachment)
    {
        ArgumentNullException.ThrowIfNull(attachment);
        if (Attachments.Contains(attachment)) return;
        // It hangs in one place only. Who only moves on to another one is not detached: that would unload it.
        if (attachment.Pivot?.Parent?.Get<Anchor>() is { } before && before.Attachments.Remove(attachment)) Guard.Raise(before.AttachmentRemoved, before, attachment);
        Attachments.Add(attachment);
        if (attachment.Pivot is { } pivot && pivot != null) pivot.SetParent(Transform, keepWorld: false);
        attachment.OnAttached();
        Guard.Raise(AttachmentAdded, this, attachment);
    }

    /// <summary>It stays where it hangs until somebody takes it away.</summary>
    public void RemoveAttachment(IAttachment attachment)
    {
        ArgumentNullException.ThrowIfNull(attachment);
        if (!Attachments.Remove(attachment)) return;
        attachment.OnDetached();
        Guard.Raise(AttachmentRemoved, this, attachment);
    }

    public IAttachment? GetAttachment(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return Attachments.Find(attachment => !IsMissing(attachment) && string.Equals(attachment.ID, id, StringComparison.OrdinalIgnoreCase));
    }
}

/// <summary>All anchors of one object, such as those of a body.</summary>
public sealed class AnchorCollection : Component
{
    [Authored] private List<Anchor> _anchors = [];

    public event Action<IAnchor, IAttachment>? AttachmentAdded;
    public event Action<IAnchor, IAttachment>? AttachmentRemoved;

    public IReadOnlyList<Anchor> Anchors => _anchors;

    /// <summary>What hangs on one that comes later is told from the next time on that this is enabled.</summary>
    public void AddAnchor(Anchor anchor)
    {
        ArgumentNullException.ThrowIfNull(anchor);
        _anchors.Add(anchor);
    }

    public IAnchor? GetAnchor(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _anchors.Find(anchor => anchor != null && string.Equals(anchor.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    protected override void OnEnabled()
    {
        foreach (var anchor in _anchors)
        {
            if (anchor == null) continue;
            anchor.AttachmentAdded += OnAttachmentAdded;
            anchor.AttachmentRemoved += OnAttachmentRemoved;
        }
    }

    protected override void OnDisabled()
    {
        foreach (var anchor in _anchors)
        {
            if (anchor == null) continue;
            anchor.AttachmentAdded -= OnAttachmentAdded;
            anchor.AttachmentRemoved -= OnAttachmentRemoved;
        }
    }

    private void OnAttachmentAdded(IAnchor anchor, IAttachment attachment) => Guard.Raise(AttachmentAdded, anchor, attachment);
    private void OnAttachmentRemoved(IAnchor anchor, IAttachment attachment) => Guard.Raise(AttachmentRemoved, anchor, attachment);
}
