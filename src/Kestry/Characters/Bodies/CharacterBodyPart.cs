using Kestry.Attachments;

namespace Kestry.Characters;

/// <summary>What hangs on a body at one place, such as a mane, and its colours.</summary>
[Known]
public class CharacterBodyPartSettings
{
    [Authored] private CharacterAttachment? _attachment = null;
    [Authored] private Texture? _colorRamp = null;

    public CharacterAttachment? Attachment { get => _attachment; set => _attachment = value; }
    public Texture? ColorRamp { get => _colorRamp; set => _colorRamp = value; }
}

/// <summary>A part of a body that can be exchanged.</summary>
public abstract class CharacterBodyPart : Component
{
    /// <summary>The part is there, and can be moved together with the body.</summary>
    public event Action<CharacterBodyPart>? AnimatorAdded;

    public Animator? Animator { get; protected set; }

    public abstract void AddPart();
    public abstract void RemovePart();

    protected void OnAnimatorAdded() => Guard.Raise(AnimatorAdded, this);
}

/// <typeparam name="T">What the part's own template carries.</typeparam>
/// <typeparam name="TSettings">What says which part it is.</typeparam>
public abstract class CharacterBodyPart<T, TSettings> : CharacterBodyPart where T : class where TSettings : CharacterBodyPartSettings
{
    [Authored] private AnchorCollection? _anchors = null;
    [Authored] private string _anchorID = "";
    [Authored] private CharacterAttachment? _attachment = null;

    /// <summary>The template that is copied.</summary>
    protected CharacterAttachment? Attachment { get => _attachment; set => _attachment = value; }

    /// <summary>Known once the part's content is shown; it stays when the part is taken off.</summary>
    public T? Part { get; private set; }

    public override void AddPart()
    {
        if (_attachment == null || FindAnchor() is not { } anchor) return;
        var hung = Objects.Copy(_attachment);
        hung.Activated += OnPartActivated;
        anchor.AddAttachment(hung);
    }

    public override void RemovePart()
    {
        if (FindAnchor() is not { } anchor) return;
        foreach (var hung in anchor.Attachments.ToArray())
        {
            anchor.RemoveAttachment(hung);
            if (hung.Pivot is { } pivot && pivot != null) Objects.Destroy(pivot.Object);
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

    private IAnchor? FindAnchor() => _anchors == null ? throw new ArgumentNullException("anchors") : _anchors.GetAnchor(_anchorID);
}
