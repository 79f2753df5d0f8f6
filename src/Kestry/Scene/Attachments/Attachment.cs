namespace Kestry.Attachments;

/// <summary>Something that can hang on an anchor.</summary>
public interface IAttachment
{
    string ID { get; }
    /// <summary>The part that is hung up.</summary>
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

    /// <summary>The object's name, unless content gives another one.</summary>
    public string ID => _id ?? Name;
    public Transform? Pivot => IsMissing(this) ? null : _pivot ?? Transform;

    public virtual void OnAttached() => Guard.Raise(Attached, this);
    public virtual void OnDetached() => Guard.Raise(Detached, this);
}

/// <summary>Does something when one attachment is hung up.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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

/// <summary>Does something when one attachment is taken off.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
