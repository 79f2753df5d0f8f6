using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// The chest that takes things back. One that is held over it slips in, with all that stands and sits on it, and comes out again when the finger goes on.
/// </summary>
public sealed class DollhouseKUIDropZone : KUIDropZone
{
    [Authored] private Image? _image = null;
    [Authored] private Sprite? _openedSprite = null, _closedSprite = null;
    [Authored] private ParticleSystem? _deleteParticleSystem = null;
    [Authored] private AudioClip? _sfxDropped = null;
    /// <summary>Seconds until the room hears that something went in.</summary>
    [Authored] private float _deleteDelay = 1;
    /// <summary>How it swells while it is open: to which size, for how long, and how long it rests.</summary>
    [Authored] private float _scale = 1.1f, _duration = 0.7f, _delay = 0.5f;
    /// <summary>Seconds in which a thing slips in, or comes out again.</summary>
    [Authored] private float _shrinkDuration = 0.25f, _growDuration = 0.25f;

    private readonly List<(Transform Model, Vector3 Scale)> _slipped = [];
    private Sequence? _pulse;

    /// <summary>Each thing that went in, with those that came along.</summary>
    public event Action<EditModeProp>? PropDropped;

    private static DollhouseVirtualCameraManager? VirtualCameraManager => (CoreServices.Get<IDollhouseCameraService>() as DollhouseCameraService)?.VirtualCameraManager;

    // ---- How it looks ----

    /// <summary>It opens for what is held over it.</summary>
    public void SetOpen(bool isOpen)
    {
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

    /// <summary>It swells, shrinks and rests, for ever.</summary>
    public static Sequence CreatePulseScaleSequence(Transform transform, float scale, float duration, float delay)
    {
        var pulse = new Sequence();
        pulse.Append(transform.ScaleTo(new Vector3(scale), duration / 2)).Append(transform.ScaleTo(Vector3.One, duration / 2)).AppendInterval(delay).Loops(-1);
        return pulse;
    }

    // ---- Something is held over it ----

    /// <summary>The room is asked, not what lies under the finger: a thing may have followed it only afterwards.</summary>
    public override IDraggable? GetFirstDraggableItem(TouchEvent touch) => Array.Find(Objects.FindActive<EditModeProp>(), thing => thing.TouchId == touch.FingerId);

    protected override void OnEntered(IDraggable item)
    {
        SetOpen(true);
        PausePropPlacement((EditModeProp)item);
    }

    protected override void OnItemExited(IDraggable item)
    {
        SetOpen(false);
        ResumePropPlacement((EditModeProp)item);
    }

    /// <summary>It slips in, and the view stays: it does not want to see more of the room.</summary>
    private void PausePropPlacement(EditModeProp prop)
    {
        VirtualCameraManager?.SetObjectCameraFollowTarget(null);
        prop.IsPreventRedTint = true;
        foreach (var part in prop.WithAllOnIt())
            if (part.Model is { } model)
            {
                Tweens.Kill(model, complete: true);          // it may still come out
                _slipped.Add((model, model.LocalScale));
                model.ScaleTo(Vector3.Zero, _shrinkDuration);
            }
    }

    private void ResumePropPlacement(EditModeProp prop)
    {
        if (prop.IsHeld) VirtualCameraManager?.SetObjectCameraFollowTarget(prop.Transform);
        prop.IsPreventRedTint = false;
        foreach (var (model, scale) in _slipped)
        {
            if (model == null) continue;
            Tweens.Kill(model);
            model.ScaleTo(scale, _growDuration);
        }
        _slipped.Clear();
    }

    protected override void OnDropping(IDraggable item)
    {
        if (_deleteParticleSystem != null) _deleteParticleSystem.Play();
        CoreServices.Get<IAudioService>()?.PlaySFX(_sfxDropped, isStageSFX: false);
        foreach (var part in ((EditModeProp)item).WithAllOnIt()) Guard.Raise(PropDropped, part);
        StartTask(TellRoom());
    }

    private IEnumerator TellRoom()
    {
        yield return Wait.Seconds(_deleteDelay);
        CoreServices.Get<IDollhouseService>()?.OnDragEnded(true);
    }
}
