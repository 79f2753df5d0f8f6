using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>The chest that returns props to their trays.</summary>
/// <remarks>
/// A prop that is held over the chest shrinks into it, with everything that stands or sits on the prop. The prop grows
/// back if the finger moves on.
/// </remarks>
public sealed class DollhouseKUIDropZone : KUIDropZone
{
    /// <summary>
    /// The particles keep this distance from the edges of the drop zone, as a fraction of its size. Otherwise, they
    /// would appear beside the chest.
    /// </summary>
    private const float ParticleMargin = 0.3f;

    [Authored] private Image? _image = null;
    [Authored] private Sprite? _openedSprite = null, _closedSprite = null;
    [Authored] private ParticleSystem? _deleteParticleSystem = null;
    [Authored] private AudioClip? _sfxDropped = null;
    /// <summary>
    /// Seconds between dropping a prop into the chest and <see cref="IDollhouseService.PropReleased"/>.
    /// </summary>
    [Authored] private float _deleteDelay = 1;
    /// <summary>
    /// The open chest pulses: maximum scale, duration of one pulse in seconds, and pause before the next pulse in
    /// seconds.
    /// </summary>
    [Authored] private float _scale = 1.1f, _duration = 0.7f, _delay = 0.5f;
    /// <summary>Seconds in which a prop shrinks into the chest, or grows back.</summary>
    [Authored] private float _shrinkDuration = 0.25f, _growDuration = 0.25f;

    private readonly List<(IDraggable Carrier, Transform Model, Vector3 Scale)> _shrunkModels = [];
    private readonly HashSet<object> _itemsAbove = [];
    private Sequence? _pulse;

    /// <summary>
    /// Raised for each prop that is dropped into the chest. If other props stand or sit on the dropped prop, the event
    /// is also raised for each of them.
    /// </summary>
    public event Action<EditModeProp>? PropDropped;

    // ---- Appearance ----

    /// <summary>Call when a prop or a brush is moved over the chest or away from it.</summary>
    /// <remarks>The chest is open while anything is held over it.</remarks>
    public void SetAbove(object item, bool isAbove)
    {
        if (isAbove) _itemsAbove.Add(item);
        else _itemsAbove.Remove(item);
        bool isOpen = _itemsAbove.Count > 0;
        if (_image == null || _image.Sprite == (isOpen ? _openedSprite : _closedSprite)) return;
        CloseImage(!isOpen);
        SetPulseEnabled(isOpen);
    }

    public void CloseImage(bool isClosed) => _image!.Sprite = isClosed ? _closedSprite : _openedSprite;

    public void SetPulseEnabled(bool isEnabled)
    {
        _pulse?.Kill();
        _image!.Transform.LocalScale = Vector3.One;
        if (isEnabled) _pulse = CreatePulseScaleSequence(_image.Transform, _scale, _duration, _delay);
    }

    /// <summary>Starts an endless animation: grow, shrink, pause.</summary>
    public static Sequence CreatePulseScaleSequence(Transform transform, float scale, float duration, float delay)
    {
        var pulse = new Sequence();
        pulse
            .Append(transform.ScaleTo(new Vector3(scale), duration / 2))
            .Append(transform.ScaleTo(Vector3.One, duration / 2))
            .AppendInterval(delay)
            .Loops(-1);
        return pulse;
    }

    // ---- Dragged props ----

    /// <summary>
    /// Returns the prop that this touch drags. Searches by touch ID: the prop may lag behind the finger, and would then
    /// be missed by a search under the finger.
    /// </summary>
    public override IDraggable? GetFirstDraggableItem(TouchEvent touch) =>
        Array.Find(Objects.FindActive<EditModeProp>(), prop => prop.TouchId == touch.FingerId);

    protected override void OnEntered(IDraggable item)
    {
        SetAbove(item, true);
        PausePropPlacement((EditModeProp)item);
    }

    protected override void OnItemExited(IDraggable item)
    {
        SetAbove(item, false);
        ResumePropPlacement((EditModeProp)item);
    }

    /// <summary>
    /// Shrinks the prop into the chest. The chest is near the edge of the screen, where a dragged prop scrolls the
    /// view. To prevent this, the camera stops following the prop.
    /// </summary>
    private void PausePropPlacement(EditModeProp prop)
    {
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(prop.Transform, useItemTransform: false);
        prop.IsPreventRedTint = true;
        foreach (var part in prop.GetStack())
            if (part.Model is { } model)
            {
                // If the model is still growing back, complete that first: the next line stores its full size.
                Tweens.Kill(model, complete: true);
                _shrunkModels.Add((prop, model, model.LocalScale));
                model.ScaleTo(Vector3.Zero, _shrinkDuration);
            }
    }

    private void ResumePropPlacement(EditModeProp prop)
    {
        if (prop.IsHeld) CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(prop.Transform);
        prop.IsPreventRedTint = false;
        foreach (var (carrier, model, scale) in _shrunkModels)
        {
            if (!ReferenceEquals(carrier, prop) || model == null) continue;
            Tweens.Kill(model);
            model.ScaleTo(scale, _growDuration);
        }
        _shrunkModels.RemoveAll(shrunk => ReferenceEquals(shrunk.Carrier, prop));
    }

    protected override void OnDropping(IDraggable item, TouchEvent touch)
    {
        if (_deleteParticleSystem != null) PlayParticlesAt(touch.Position);
        CoreServices.Get<IAudioService>()?.PlaySFX(_sfxDropped, isStageSFX: false);
        foreach (var part in ((EditModeProp)item).GetStack()) Guard.Raise(PropDropped, part);
        StartTask(RaiseReleasedAfterDelay());
    }

    /// <param name="finger">
    /// The position on the screen. The prop itself may be elsewhere, because it lags behind a fast finger.
    /// </param>
    private void PlayParticlesAt(Vector2 finger)
    {
        var (zone, camera) = ((LayoutRect)Transform, Object.InParents<Canvas>()?.Root.Camera);
        if (LayoutRect.ScreenToLocal(zone, finger, camera, out var position))
        {
            var margin = zone.Rect.Size * ParticleMargin;
            position = Vector2.Clamp(position, zone.Rect.Min + margin, zone.Rect.Max - margin);
            _deleteParticleSystem!.Transform.Position = zone.ToWorld(new(position, 0));
        }
        _deleteParticleSystem!.Play();
    }

    private IEnumerator RaiseReleasedAfterDelay()
    {
        yield return Wait.Seconds(_deleteDelay);
        CoreServices.Get<IDollhouseService>()?.OnDragEnded(true);
    }
}
