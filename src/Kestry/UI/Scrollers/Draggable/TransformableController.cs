using Kestry.Audio;
using Kestry.Extensions;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;

namespace Kestry.UI.Scrollers.Draggable;

/// <summary>What fingers may do with a thing.</summary>
public enum TransformType { Draggable, Rotatable, Scalable, All, None }

/// <summary>What the observers of a transformable thing are told.</summary>
public enum TransformableTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

/// <summary>One finger moves the thing; a second one, wherever it comes down, turns and sizes it. Only one thing is held at a time.</summary>
public class TransformableController : Subject, ITouchable
{
    private const float Apart = 1e-5f;                       // closer fingers have neither a way nor a distance

    private static readonly object s_start = TransformableTouchStates.TouchStart, s_move = TransformableTouchStates.TouchMove, s_end = TransformableTouchStates.TouchEnd;
    private static FingerController? s_fingers;
    private static TransformableController? s_held;

    private float _initialDistance, _initialScaleRatio = 1, _initialAngle, _initialRotation;

    static TransformableController() => Statics.Resetting += static () => (s_fingers, s_held) = (null, null);

    [Authored] public float MinScaleRatio { get; set; } = 0.5f;
    [Authored] public float MaxScaleRatio { get; set; } = 2;
    [Authored] public TouchPriority TouchPriority { get; set; } = TouchPriority.Medium;
    [Authored] public bool SwallowsTouches { get; set; } = true;
    [Authored] public bool HandleMultipleTouch { get; set; } = true;
    [Authored] public TransformType Type { get; set; } = TransformType.All;
    [Authored] public bool IsEnabled { get; set; } = true;
    /// <summary>Hears of the finger, too, and may refuse it.</summary>
    [Authored] public ITouchable? DraggableObject { get; set; }
    [Authored] public AudioClip? SfxTouchBegin { get; set; }
    [Authored] public AudioClip? SfxTouchEnd { get; set; }
    [Authored] public bool UseLocalScaleAtStart { get; set; } = true;
    /// <summary>Sizes are those in the world, not in its parent.</summary>
    [Authored] public bool UseLossyScale { get; set; }
    public Vector3 Offset { get; private set; }
    public Vector3 CurrentTouchedPosition { get; private set; }
    /// <summary>None for the one in whose picture the finger has met it.</summary>
    [Authored] public Camera? Camera { get; set { field = value; TouchComponent?.TouchHandler.AssignedCamera = value; } }
    public float UnclampedScaleRatio { get; private set; } = 1;
    public float CurrentScaleRatio { get; private set; } = 1;
    public TouchableComponent? TouchComponent { get; private set; }
    public FingerComponent? FirstFinger { get; private set; }
    public FingerComponent? SecondFinger { get; private set; }
    /// <summary>The size at ratio 1.</summary>
    [Authored] public Vector3 StartingLocalScale { get; set; } = Vector3.One;

    public virtual bool IsDraggable() => Type is TransformType.Draggable or TransformType.All;
    public virtual bool IsRotatable() => Type is TransformType.Rotatable or TransformType.All;
    public virtual bool IsScalable() => Type is TransformType.Scalable or TransformType.All;
    public virtual bool IsTransformable() => Type != TransformType.None;
    public bool IsUsingTwoFingers() => SecondFinger != null;
    public bool IsTryingToScale() => FirstFinger != null && SecondFinger != null;

    // ---- Life ----

    protected override void OnWake()
    {
        if (UseLocalScaleAtStart) StartingLocalScale = UseLossyScale ? Transform.WorldScale : Transform.LocalScale;
    }

    protected override void OnStart()
    {
        TouchComponent = new TouchableComponent(this, swallowsTouches: true) { TouchHandler = { AssignedCamera = Camera } };
        UpdateTouchHandlerProperties();
        FindFingers();
    }

    /// <summary>Or nothing else could ever be taken, and whoever follows it would wait for the end.</summary>
    protected override void OnDisabled() => TouchComponent?.TouchHandler.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        TouchComponent?.UnregisterTouchComponent();
        TouchComponent = null;
    }

    /// <summary>After its priority or its flags were changed.</summary>
    public void UpdateTouchHandlerProperties()
    {
        if (TouchComponent is null) return;
        TouchComponent.UnregisterTouchComponent();
        TouchComponent.RegisterTouchComponent(TouchPriority);
        (TouchComponent.TouchHandler.SwallowsTouches, TouchComponent.TouchHandler.HandleMultipleTouch) = (SwallowsTouches, HandleMultipleTouch);
    }

    public void ClearTouches()
    {
        TouchComponent?.TouchHandler.ClaimedTouches.Clear();
        Reset();
    }

    public void Reset()
    {
        GiveSecondFingerBack();
        FirstFinger = null;
        if (s_held == this) s_held = null;
    }

    public void OnFingerEnded() => GiveSecondFingerBack();

    private void GiveSecondFingerBack()
    {
        if (SecondFinger != null && s_fingers != null) s_fingers.SetFingerAvailable(SecondFinger);
        SecondFinger = null;
    }

    private FingerController FindFingers()
    {
        if (s_fingers != null) return s_fingers;
        s_fingers = Objects.New("FingerController").Add<FingerController>();
        s_fingers.Object.KeepAcrossScenes();                 // all things share them, whatever page each lies on
        return s_fingers;
    }

    // ---- One finger ----

    public bool OnTouchBegan(TouchEvent touch)
    {
        if (FirstFinger != null || !IsEnabled || !IsActiveAndEnabled || s_held != null) return false;
        s_held = this;
        CurrentTouchedPosition = PointUnder(touch);
        Offset = (Transform.Position - CurrentTouchedPosition) with { Z = 0 };
        var fingers = FindFingers();
        fingers.UpdateFingers();
        FirstFinger = fingers.GetFinger(touch.FingerId);
        if (FirstFinger != null)
        {
            Follow(FirstFinger);
            CheckForSecondFinger();
        }
        bool isAccepted = DraggableObject?.OnTouchBegan(touch) ?? true;
        if (!isAccepted) Reset();
        Sound(SfxTouchBegin);
        NotifyObservers(s_start);
        return isAccepted;
    }

    public void OnTouchMoved(TouchEvent touch)
    {
        if (!IsEnabled) return;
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
        Sound(SfxTouchEnd);
        Reset();
        DraggableObject?.OnTouchEnded(touch);
        NotifyObservers(s_end);
    }

    private Vector3 PointUnder(TouchEvent touch) => TouchComponent?.TouchHandler.PointUnder(touch) ?? CurrentTouchedPosition;

    private static void Sound(AudioClip? clip)
    {
        if (clip != null) AudioManager.Instance.PlaySFX(clip);
    }

    // ---- Two fingers ----

    protected override void Update()
    {
        if (FirstFinger == null || !IsEnabled) return;
        CheckForSecondFinger();
        if (!IsTransformable() || SecondFinger == null) return;
        if (_initialDistance <= Apart) Measure();            // both came down on one spot
        if (_initialDistance <= Apart) return;
        SetClampedScaleRatio(Vector3.Distance(FirstFinger.Position, SecondFinger.Position) / _initialDistance * _initialScaleRatio);
        if (IsScalable()) SetTransformableScale();
        if (!IsRotatable() || !FirstFinger.IsMoving(false) && !SecondFinger.IsMoving(false)) return;
        float turn = AngleOfFingers() - _initialAngle;
        turn -= MathF.Floor(turn / 360) * 360;
        if (turn > 180) turn -= 360;
        Transform.LocalEuler = Transform.LocalEuler with { Z = turn + _initialRotation };
    }

    /// <summary>The newest finger is the partner, also when there is one already.</summary>
    private void CheckForSecondFinger()
    {
        if (FirstFinger == null || s_fingers == null || s_fingers.GetAvailableFinger() is not { } finger) return;
        SecondFinger = finger;
        finger.SetOnFingerEnded(OnFingerEnded);
        Follow(finger);
        Measure();
    }

    /// <summary>As far from the camera as the thing is.</summary>
    private void Follow(FingerComponent finger)
    {
        finger.SetCamera(TouchComponent?.TouchHandler.EventCamera);
        finger.Transform.Position = Transform.Position;
        finger.InitPosition();
    }

    private void Measure()
    {
        _initialDistance = Vector3.Distance(FirstFinger!.Position, SecondFinger!.Position);
        (_initialScaleRatio, _initialRotation, _initialAngle) = (CurrentScaleRatio, Transform.LocalEuler.Z, AngleOfFingers());
    }

    private float AngleOfFingers()
    {
        var way = SecondFinger!.Position - FirstFinger!.Position;
        return way.Length() <= Apart ? 0 : MathF.Atan2(way.Y, way.X) * 180 / MathF.PI;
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
