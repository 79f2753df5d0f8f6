namespace Kestry.Attachments;

/// <summary>A point on an object to which attachments can be added.</summary>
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

    /// <summary>The authored ID. If there is none, the name of the object.</summary>
    public string ID => _id ?? Name;
    // Copied with the object, so that a copied anchor has its own attachments.
    [Authored] public List<IAttachment> Attachments { get; private set; } = [];

    /// <summary>Makes the attachment's pivot a child of this anchor.</summary>
    /// <remarks>The local position and rotation of the pivot stay the same.</remarks>
    public void AddAttachment(IAttachment attachment)
    {
        ArgumentNullException.ThrowIfNull(attachment);
        if (Attachments.Contains(attachment)) return;
        // An attachment can only have one anchor, so remove it from the previous one first. Don't call OnDetached: it
        // would unload the attachment's asset.
        if (attachment.Pivot?.Parent?.Get<Anchor>() is { } previous && previous.Attachments.Remove(attachment))
            Guard.Raise(previous.AttachmentRemoved, previous, attachment);
        Attachments.Add(attachment);
        if (attachment.Pivot.OrNull() is { } pivot) pivot.SetParent(Transform, keepWorld: false);
        attachment.OnAttached();
        Guard.Raise(AttachmentAdded, this, attachment);
    }

    /// <summary>
    /// The attachment stays in the hierarchy below this anchor until other code moves or destroys it.
    /// </summary>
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
        return Attachments.Find(attachment =>
            !IsMissing(attachment) && string.Equals(attachment.ID, id, StringComparison.OrdinalIgnoreCase));
    }
}

/// <summary>All anchors of an object, for example those on a character's body.</summary>
/// <remarks>Forwards the events of the anchors.</remarks>
public sealed class AnchorCollection : Component
{
    [Authored] private List<Anchor> _anchors = [];

    public event Action<IAnchor, IAttachment>? AttachmentAdded;
    public event Action<IAnchor, IAttachment>? AttachmentRemoved;

    public IReadOnlyList<Anchor> Anchors => _anchors;

    /// <summary>This component starts to forward the events of the new anchor when it is next enabled.</summary>
    public void AddAnchor(Anchor anchor)
    {
        ArgumentNullException.ThrowIfNull(anchor);
        _anchors.Add(anchor);
    }

    public IAnchor? GetAnchor(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _anchors.Find(anchor =>
            anchor != null && string.Equals(anchor.ID, id, StringComparison.OrdinalIgnoreCase));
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

    private void OnAttachmentAdded(IAnchor anchor, IAttachment attachment) =>
        Guard.Raise(AttachmentAdded, anchor, attachment);
    private void OnAttachmentRemoved(IAnchor anchor, IAttachment attachment) =>
        Guard.Raise(AttachmentRemoved, anchor, attachment);
}
