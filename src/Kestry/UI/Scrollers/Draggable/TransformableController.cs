using Kestry.Audio;
using Kestry.Extensions;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>How touches can change an object.</summary>
/// <remarks>One touch is enough to drag it. Rotating and scaling it takes two touches.</remarks>
public enum TransformType { Draggable, Rotatable, Scalable, All, None }

/// <summary>Events that a <see cref="TransformableController"/> sends to its observers.</summary>
public enum TransformableTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

/// <summary>
/// Moves an object with one touch, and rotates and scales it with a second touch, which can be anywhere on the screen.
/// Only one object can be held at a time.
/// </summary>
public class TransformableController : Subject, ITouchable
{
    // Below this distance, two touches define neither an angle nor a scale.
    private const float MinTouchDistance = 1e-5f;

    private static readonly object s_start = TransformableTouchStates.TouchStart;
    private static readonly object s_move = TransformableTouchStates.TouchMove;
    private static readonly object s_end = TransformableTouchStates.TouchEnd;
    private static FingerController? s_fingerController;
    private static TransformableController? s_held;

    private float _initialDistance, _initialScaleRatio = 1, _initialAngle, _initialRotation;

    static TransformableController() => Statics.Resetting += static () => (s_fingerController, s_held) = (null, null);

    [Authored] public float MinScaleRatio { get; set; } = 0.5f;
    [Authored] public float MaxScaleRatio { get; set; } = 2;
    [Authored] public TouchPriority TouchPriority { get; set; } = TouchPriority.Medium;
    [Authored] public bool SwallowsTouches { get; set; } = true;
    [Authored] public bool HandleMultipleTouch { get; set; } = true;
    [Authored] public TransformType Type { get; set; } = TransformType.All;
    [Authored] public bool IsEnabled { get; set; } = true;
    /// <summary>Another object that also receives the touch events, and can refuse a touch.</summary>
    [Authored] public ITouchable? DraggableObject { get; set; }
    [Authored] public AudioClip? SfxTouchBegin { get; set; }
    [Authored] public AudioClip? SfxTouchEnd { get; set; }
    [Authored] public bool UseLocalScaleAtStart { get; set; } = true;
    /// <summary>Whether scales are in world space, instead of relative to the parent.</summary>
    [Authored] public bool UseLossyScale { get; set; }
    public Vector3 Offset { get; private set; }
    public Vector3 CurrentTouchedPosition { get; private set; }
    /// <summary>
    /// The camera that converts touches to positions in the scene. If this is not set, the camera through which the
    /// object was touched is used.
    /// </summary>
    [Authored]
    public Camera? Camera
    {
        get;
        set
        {
            field = value;
            TouchComponent?.TouchHandler.AssignedCamera = value;
        }
    }
    public float UnclampedScaleRatio { get; private set; } = 1;
    public float CurrentScaleRatio { get; private set; } = 1;
    public TouchableComponent? TouchComponent { get; private set; }
    public FingerComponent? FirstFinger { get; private set; }
    public FingerComponent? SecondFinger { get; private set; }
    /// <summary>The scale at which <see cref="CurrentScaleRatio"/> is 1.</summary>
    [Authored] public Vector3 StartingLocalScale { get; set; } = Vector3.One;

    public virtual bool IsDraggable() => Type is TransformType.Draggable or TransformType.All;
    public virtual bool IsRotatable() => Type is TransformType.Rotatable or TransformType.All;
    public virtual bool IsScalable() => Type is TransformType.Scalable or TransformType.All;
    public virtual bool IsTransformable() => Type != TransformType.None;
    public bool IsUsingTwoFingers() => SecondFinger != null;
    public bool IsTryingToScale() => FirstFinger != null && SecondFinger != null;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        if (UseLocalScaleAtStart) StartingLocalScale = UseLossyScale ? Transform.WorldScale : Transform.LocalScale;
    }

    protected override void OnStart()
    {
        TouchComponent = new TouchableComponent(this, swallowsTouches: true);
        TouchComponent.TouchHandler.AssignedCamera = Camera;
        UpdateTouchHandlerProperties();
        GetFingerController();
    }

    /// <summary>
    /// Cancels the touches that hold this object. Otherwise no other object could be held any more, and the observers
    /// would not learn that the touches have ended.
    /// </summary>
    protected override void OnDisabled() => TouchComponent?.TouchHandler.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        TouchComponent?.UnregisterTouchComponent();
        TouchComponent = null;
    }

    /// <summary>Call this after changing the priority or the touch settings.</summary>
    public void UpdateTouchHandlerProperties()
    {
        if (TouchComponent is null) return;
        TouchComponent.UnregisterTouchComponent();
        TouchComponent.RegisterTouchComponent(TouchPriority);
        TouchComponent.TouchHandler.SwallowsTouches = SwallowsTouches;
        TouchComponent.TouchHandler.HandleMultipleTouch = HandleMultipleTouch;
    }

    public void ClearTouches()
    {
        TouchComponent?.TouchHandler.ClaimedTouches.Clear();
        Reset();
    }

    public void Reset()
    {
        ReleaseFingers();
        if (s_held == this) s_held = null;
    }

    public void OnFingerEnded() => ReleaseSecondFinger();

    private void ReleaseFingers()
    {
        ReleaseSecondFinger();
        FirstFinger = null;
    }

    private void ReleaseSecondFinger()
    {
        if (SecondFinger != null && s_fingerController != null) s_fingerController.SetFingerAvailable(SecondFinger);
        SecondFinger = null;
    }

    private FingerController GetFingerController()
    {
        if (s_fingerController != null) return s_fingerController;
        s_fingerController = Objects.New("FingerController").Add<FingerController>();
        s_fingerController.Object.KeepAcrossScenes();        // shared by all objects, whatever scene they belong to
        return s_fingerController;
    }

    // ---- One touch ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (FirstFinger != null || !IsEnabled || !IsActiveAndEnabled || s_held != null) return false;
        s_held = this;
        CurrentTouchedPosition = PointUnder(touch);
        Offset = (Transform.Position - CurrentTouchedPosition) with { Z = 0 };
        var fingers = GetFingerController();
        fingers.UpdateFingers();
        FirstFinger = fingers.GetFinger(touch.FingerId);
        if (FirstFinger != null)
        {
            StartTracking(FirstFinger);
            CheckForSecondFinger();
        }
        bool isAccepted = DraggableObject?.OnTouchBegan(touch) ?? true;
        // One finger may hold the object still while the other one turns it.
        if (isAccepted) Input.Hold(touch.FingerId);
        else Reset();
        PlaySound(SfxTouchBegin);
        NotifyObservers(s_start);
        return isAccepted;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        if (!IsEnabled) return;
        if (FirstFinger == null && s_held == this) ReplaceFirstFinger();
        if (IsDraggable())
        {
            CurrentTouchedPosition = PointUnder(touch);
            Transform.Position = (CurrentTouchedPosition + Offset) with { Z = Transform.Position.Z };
        }
        DraggableObject?.OnTouchMoved(touch);
        NotifyObservers(s_move);
    }

    public void OnTouchEnded(TouchEvent touch)
    {
        CurrentTouchedPosition = PointUnder(touch);
        PlaySound(SfxTouchEnd);
        Reset();
        DraggableObject?.OnTouchEnded(touch);
        NotifyObservers(s_end);
    }

    private Vector3 PointUnder(TouchEvent touch) =>
        TouchComponent?.TouchHandler.PointUnder(touch) ?? CurrentTouchedPosition;

    private static void PlaySound(AudioClip? clip)
    {
        if (clip != null) AudioManager.Instance.PlaySFX(clip);
    }

    // ---- Two touches ----

    protected override void Update()
    {
        if (FirstFinger is { IsActive: false }) ReleaseFingers();
        if (FirstFinger == null || !IsEnabled) return;
        CheckForSecondFinger();
        if (!IsTransformable() || SecondFinger == null) return;
        // Both touches were at the same position before, so measure again.
        if (_initialDistance <= MinTouchDistance) Measure();
        if (_initialDistance <= MinTouchDistance) return;
        float distance = Vector3.Distance(FirstFinger.Position, SecondFinger.Position);
        SetClampedScaleRatio(distance / _initialDistance * _initialScaleRatio);
        if (IsScalable()) SetTransformableScale();
        if (!IsRotatable() || !FirstFinger.IsMoving(false) && !SecondFinger.IsMoving(false)) return;
        float rotation = AngleOfFingers() - _initialAngle;
        rotation -= MathF.Floor(rotation / 360) * 360;
        if (rotation > 180) rotation -= 360;
        Transform.LocalEuler = Transform.LocalEuler with { Z = rotation + _initialRotation };
    }

    /// <summary>Uses the newest finger as <see cref="FirstFinger"/>.</summary>
    /// <remarks>
    /// A touch can continue after its first finger was lifted: with another finger of the hand, or with the same one if
    /// it lands again at once.
    /// </remarks>
    private void ReplaceFirstFinger()
    {
        FirstFinger = s_fingerController.OrNull()?.GetAvailableFinger();
        if (FirstFinger != null) StartTracking(FirstFinger);
    }

    /// <summary>Uses the newest touch as <see cref="SecondFinger"/>.</summary>
    /// <remarks>If there already is a second finger, it is replaced.</remarks>
    private void CheckForSecondFinger()
    {
        if (FirstFinger == null || s_fingerController == null) return;
        if (s_fingerController.GetAvailableFinger() is not { } finger) return;
        SecondFinger = finger;
        finger.SetOnFingerEnded(OnFingerEnded);
        StartTracking(finger);
        Measure();
    }

    private void StartTracking(FingerComponent finger)
    {
        finger.SetCamera(TouchComponent?.TouchHandler.EventCamera);
        // A FingerComponent keeps its distance from the camera when it follows a touch, so first move it to the object
        // that the touch holds.
        finger.Transform.Position = Transform.Position;
        finger.InitPosition();
    }

    private void Measure()
    {
        _initialDistance = Vector3.Distance(FirstFinger!.Position, SecondFinger!.Position);
        _initialScaleRatio = CurrentScaleRatio;
        _initialRotation = Transform.LocalEuler.Z;
        _initialAngle = AngleOfFingers();
    }

    private float AngleOfFingers()
    {
        var offset = SecondFinger!.Position - FirstFinger!.Position;
        return offset.Length() <= MinTouchDistance ? 0 : MathF.Atan2(offset.Y, offset.X) * 180 / MathF.PI;
    }

    public void SetClampedScaleRatio(float unclampedRatio)
    {
        UnclampedScaleRatio = unclampedRatio;
        CurrentScaleRatio = unclampedRatio < MinScaleRatio ? MinScaleRatio : Math.Min(unclampedRatio, MaxScaleRatio);
    }

    public void SetTransformableScale(float unclampedRatio)
    {
        SetClampedScaleRatio(unclampedRatio);
        SetTransformableScale();
    }

    public void SetTransformableScale()
    {
        var scale = StartingLocalScale * CurrentScaleRatio;
        if (UseLossyScale) Transform.SetLossyScale(scale);
        else Transform.LocalScale = scale;
    }
}
