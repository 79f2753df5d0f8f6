using Kestry.Tagging;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Skills;

/// <summary>
/// A checkpoint of a trail, such as a hoofprint. Detects the character that touches it, until it is complete.
/// Activating the object resets it.
/// </summary>
/// <remarks>
/// Only objects with a solid collider, such as characters, activate the checkpoint.
/// The checkpoint's own collider can be a trigger, so that a ball rolls over the checkpoint instead of bouncing off.
/// </remarks>
public class PathCheckpoint : Component, IPathCheckpoint, IApproachTarget
{
    [Authored] private Renderer? _renderer = null;
    [Authored] private Collider? _collider = null;

    public event Action<PathCheckpoint>? Collided;
    /// <summary>Raised when the checkpoint should be highlighted. Passes the duration in seconds.</summary>
    public event Action<PathCheckpoint, float>? Highlighted;
    public event Action<PathCheckpoint>? SetComplete;
    public event Action<PathCheckpoint>? Reset;

    public virtual SceneObject CheckpointObject => Object;
    public virtual Transform Goal => Transform;
    public virtual Renderer? Body => null;
    /// <summary>The tag of the objects that can activate this checkpoint.</summary>
    public virtual Tag CollisionTag => PathTags.FollowPathActivator;
    public Renderer? Renderer => _renderer.OrNull();
    protected Collider? Collider => _collider.OrNull();

    protected override void OnEnabled() => ResetCheckpoint();

    protected override void OnContactBegan(SceneObject other, Vector3 velocity) => OnTouched(other);

    protected override void OnTriggerEntered(Collider other)
    {
        if (!other.IsTrigger) OnTouched(other.Object);
    }

    /// <summary>
    /// Activates the checkpoint if the object, or a parent of it, has the <see cref="CollisionTag"/>.
    /// </summary>
    private void OnTouched(SceneObject other)
    {
        // Another part of the same character has already activated the checkpoint.
        if (_collider is { Enabled: false }) return;
        for (var part = other.Transform; part is not null; part = part.Parent)
        {
            if (!CollisionTag.Contains(part.Object)) continue;
            OnCollided();
            return;
        }
    }

    public virtual void HighlightCheckpoint(float duration) => Guard.Raise(Highlighted, this, duration);

    public virtual void ResetCheckpoint()
    {
        if (_collider != null) _collider.Enabled = true;
        Guard.Raise(Reset, this);
    }

    public virtual void SetCheckpointComplete()
    {
        if (_collider != null) _collider.Enabled = false;
        Guard.Raise(SetComplete, this);
    }

    public virtual void OnCollided() => Guard.Raise(Collided, this);
}

/// <summary>Base class for effects that show whether a checkpoint is highlighted or complete.</summary>
public abstract class PathCheckpointEffect : Component
{
    [Authored] private PathCheckpoint _checkpoint = null!;

    protected override void OnWake()
    {
        _checkpoint.Highlighted += OnHighlighted;
        _checkpoint.Reset += OnReset;
        _checkpoint.SetComplete += OnSetComplete;
    }

    protected override void OnDestroyed()
    {
        _checkpoint.Highlighted -= OnHighlighted;
        _checkpoint.Reset -= OnReset;
        _checkpoint.SetComplete -= OnSetComplete;
    }

    public abstract void OnHighlighted(PathCheckpoint checkpoint, float duration);
    public abstract void OnSetComplete(PathCheckpoint checkpoint);
    public abstract void OnReset(PathCheckpoint checkpoint);
}

/// <summary>Makes a checkpoint pulse when it is highlighted, and more transparent when it is complete.</summary>
public sealed class FadePathCheckpointEffect : PathCheckpointEffect
{
    [Authored] private float _inactiveAlpha = 0.75f, _activatedAlpha = 0.33f, _highlightAlpha = 1;

    private Sequence? _highlightSequence;

    public override void OnHighlighted(PathCheckpoint checkpoint, float duration)
    {
        SetRendererAlpha(checkpoint.Renderer, _inactiveAlpha);
        if (_highlightSequence is not null) _highlightSequence.Restart();
        else if (checkpoint.Renderer!.Material is { } material)
        {
            _highlightSequence = new Sequence()
                .Append(material.FadeTo(_highlightAlpha, duration / 2))
                .Append(material.FadeTo(_inactiveAlpha, duration / 2));
            _highlightSequence.KeepWhenDone();
        }
    }

    public override void OnReset(PathCheckpoint checkpoint) => SetRendererAlpha(checkpoint.Renderer, _inactiveAlpha);

    public override void OnSetComplete(PathCheckpoint checkpoint)
    {
        _highlightSequence?.Pause();
        SetRendererAlpha(checkpoint.Renderer, _activatedAlpha);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _highlightSequence?.Kill();
        _highlightSequence = null;
    }

    public static void SetRendererAlpha(Renderer? renderer, float alpha)
    {
        ArgumentNullException.ThrowIfNull(renderer);
        foreach (var material in renderer.Materials) material.Color = material.Color.WithAlpha(alpha);
    }
}
