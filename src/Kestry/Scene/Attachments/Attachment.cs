namespace Kestry.Attachments;

/// <summary>An object that moves together with an <see cref="IAnchor"/> after it has been attached to it.</summary>
public interface IAttachment
{
    string ID { get; }
    /// <summary>The transform that becomes a child of the anchor when the object is attached.</summary>
    Transform? Pivot { get; }
    void OnAttached();
    void OnDetached();
}

public class Attachment : Component, IAttachment
{
    [Authored] private string? _id = null;
    [Authored] private Transform? _pivot = null;

    public event Action<IAttachment>? Attached;
    public event Action<IAttachment>? Detached;

    public string ID => _id ?? Name;
    public Transform? Pivot => IsMissing(this) ? null : _pivot ?? Transform;

    public virtual void OnAttached() => Guard.Raise(Attached, this);
    public virtual void OnDetached() => Guard.Raise(Detached, this);
}

/// <summary>Base class for effects that start when an attachment is added to an anchor.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class AttachmentAttachEffect : Component
{
    [Authored] private Attachment? _attachment = null;

    protected override void OnEnabled()
    {
        if (_attachment != null) _attachment.Attached += OnAttached;
    }

    protected override void OnDisabled()
    {
        if (_attachment != null) _attachment.Attached -= OnAttached;
    }

    protected abstract void OnAttached(IAttachment attachment);
}

/// <summary>Base class for effects that start when an attachment is removed from an anchor.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class AttachmentDetachEffect : Component
{
    [Authored] private Attachment? _attachment = null;

    protected override void OnEnabled()
    {
        if (_attachment != null) _attachment.Detached += OnDetached;
    }

    protected override void OnDisabled()
    {
        if (_attachment != null) _attachment.Detached -= OnDetached;
    }

    protected abstract void OnDetached(IAttachment attachment);
}
