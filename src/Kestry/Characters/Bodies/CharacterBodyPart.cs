using Kestry.Attachments;

namespace Kestry.Characters;

/// <summary>The attachment for one part of a body, such as a mane, and its colours.</summary>
[Known]
public class CharacterBodyPartSettings
{
    [Authored] private CharacterAttachment? _attachment = null;
    [Authored] private Texture? _colorRamp = null;

    public CharacterAttachment? Attachment { get => _attachment; set => _attachment = value; }
    public Texture? ColorRamp { get => _colorRamp; set => _colorRamp = value; }
}

/// <summary>Adds a part to the body of a character, such as its mane.</summary>
/// <remarks>The part can be removed, or replaced by another one.</remarks>
public abstract class CharacterBodyPart : Component
{
    /// <summary>
    /// Raised when the part has been loaded and has an animator, so that it can be animated together with the body.
    /// </summary>
    public event Action<CharacterBodyPart>? AnimatorAdded;

    public Animator? Animator { get; protected set; }

    public abstract void AddPart();
    public abstract void RemovePart();

    protected void OnAnimatorAdded() => Guard.Raise(AnimatorAdded, this);
}

/// <typeparam name="T">The component that the template of the part contains.</typeparam>
/// <typeparam name="TSettings">Type of the settings for this part: its attachment and its colours.</typeparam>
public abstract class CharacterBodyPart<T, TSettings> : CharacterBodyPart
    where T : class
    where TSettings : CharacterBodyPartSettings
{
    [Authored] private AnchorCollection? _anchors = null;
    [Authored] private string _anchorID = "";
    [Authored] private CharacterAttachment? _attachment = null;

    /// <summary>The template for the attachment that belongs to this body part.</summary>
    /// <remarks>Each call of <see cref="AddPart"/> attaches a new copy of it.</remarks>
    protected CharacterAttachment? Attachment { get => _attachment; set => _attachment = value; }

    /// <summary>The asset of this body part.</summary>
    /// <remarks>Null until it is shown. Does not change when the body part is removed.</remarks>
    public T? Part { get; private set; }

    public override void AddPart()
    {
        if (_attachment == null || FindAnchor() is not { } anchor) return;
        var attachment = Objects.Copy(_attachment);
        attachment.Activated += OnPartActivated;
        anchor.AddAttachment(attachment);
    }

    public override void RemovePart()
    {
        if (FindAnchor() is not { } anchor) return;
        foreach (var attachment in anchor.Attachments.ToArray())
        {
            anchor.RemoveAttachment(attachment);
            if (attachment.Pivot.OrNull() is { } pivot) Objects.Destroy(pivot.Object);
        }
    }

    protected virtual void OnPartActivated(CharacterAttachment attachment)
    {
        ArgumentNullException.ThrowIfNull(attachment);
        attachment.Activated -= OnPartActivated;
        Part = attachment.GetProxyComponent<T>();
        Animator = attachment.GetProxyComponent<Animator>();
        if (Animator != null) OnAnimatorAdded();
    }

    private IAnchor? FindAnchor() =>
        _anchors == null ? throw new ArgumentNullException("anchors") : _anchors.GetAnchor(_anchorID);
}
