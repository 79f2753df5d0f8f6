using Kestry.Patterns.Observer;
using Kestry.TouchInput;

namespace Kestry.UI.Components;

/// <summary>
/// A slider that is placed in the scene instead of on a canvas. Its knob can be dragged along a line between two marked
/// ends. Notifies its observers of the value.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class UISlider : SubjectObserver, ITouchable
{
    /// <summary>Each press moves the knob a little towards the minimum.</summary>
    [Authored] public UIButton? MinButton;
    /// <summary>Each press moves the knob a little towards the maximum.</summary>
    [Authored] public UIButton? MaxButton;
    [Authored] public Transform? MinBound;
    [Authored] public Transform? MaxBound;
    [Authored] public float MinValue;
    [Authored] public float MaxValue = 1;
    /// <summary>
    /// Speed at which <see cref="MinButton"/> and <see cref="MaxButton"/> move the knob. At a speed of 1, it moves
    /// through the whole range in one second.
    /// </summary>
    /// <remarks>
    /// The knob moves when a button is touched and while the touch moves, but not while the touch rests.
    /// </remarks>
    [Authored] public float ValueVelocity = 0.4f;
    /// <summary>The knob, not the whole slider.</summary>
    [Authored] public Transform? Slider;
    [Authored] public TouchPriority TouchPriority = TouchPriority.Interface6;
    [Authored] public bool SwallowsTouches = true;
    [Authored] public bool UseMultiTouches = true;
    [Authored] public float InitialRatio = 0.5f;
    [Authored] public bool IsHorizontal = true;

    private float _ratio = 0.5f;

    /// <summary>The camera that converts touches to positions in the scene.</summary>
    /// <remarks>If null, this is the camera through which the object was touched.</remarks>
    [Authored]
    public Camera? Camera
    {
        get;
        set
        {
            field = value;
            TouchableComponent?.TouchHandler.AssignedCamera = value;
        }
    }

    /// <summary>The ends of the knob's path, in the local space of the slider.</summary>
    public Vector3 MinLocalPosition { get; set; }
    public Vector3 MaxLocalPosition { get; set; }
    /// <summary>Measured along the axis of the slider.</summary>
    public float DistanceBetweenMinMax
    {
        get
        {
            var path = MinLocalPosition - MaxLocalPosition;
            return Math.Abs(IsHorizontal ? path.X : path.Y);
        }
    }

    public TouchableComponent? TouchableComponent { get; private set; }
    public float Ratio { get => _ratio; set => SetRatio(value); }
    public float CurrentValue
    {
        get => MinValue + _ratio * (MaxValue - MinValue);
        set => SetRatio((value - MinValue) / (MaxValue - MinValue));
    }

    protected override void OnWake()
    {
        TouchableComponent = new TouchableComponent(this, SwallowsTouches);
        TouchableComponent.TouchHandler.AssignedCamera = Camera;
        TouchableComponent.TouchHandler.HandleMultipleTouch = UseMultiTouches;
        TouchableComponent.RegisterTouchComponent(TouchPriority);
        if (MinButton != null && MaxButton != null)
        {
            MinButton.ButtonDownResponse += GoTowardsMin;
            MaxButton.ButtonDownResponse += GoTowardsMax;
            MinButton.RegisterObserver(this);
            MaxButton.RegisterObserver(this);
        }
        MinLocalPosition = Transform.ToLocal(MinBound!.Position);
        MaxLocalPosition = Transform.ToLocal(MaxBound!.Position);
        SetRatio(InitialRatio);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        TouchableComponent?.UnregisterTouchComponent();
        MinButton?.ButtonDownResponse -= GoTowardsMin;
        MaxButton?.ButtonDownResponse -= GoTowardsMax;
    }

    private void GoTowardsMin() => Ratio -= ValueVelocity * Clock.Delta;
    private void GoTowardsMax() => Ratio += ValueVelocity * Clock.Delta;

    public virtual void SetRatio(float ratio)
    {
        _ratio = Math.Clamp(ratio, 0, 1);
        var along = Maths.Lerp(MinLocalPosition, MaxLocalPosition, _ratio);
        float depth = Transform.ToLocal(Slider!.Position).Z;
        var localPosition = IsHorizontal ? new Vector3(along.X, 0, depth) : new Vector3(0, along.Y, depth);
        Slider.Position = Transform.ToWorld(localPosition);
        NotifyObservers(CurrentValue);
    }

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        UpdateRatio(touch);
        return true;
    }

    public virtual void OnTouchMoved(TouchEvent touch) => UpdateRatio(touch);
    public virtual void OnTouchEnded(TouchEvent touch) { }

    protected virtual void UpdateRatio(TouchEvent touch)
    {
        if (TouchableComponent?.TouchHandler.PointUnder(touch) is not { } point) return;
        var localPoint = Transform.ToLocal(point);
        // The range is negative if the maximum is on the left, or at the bottom.
        var (offset, range) = (localPoint - MinLocalPosition, MaxLocalPosition - MinLocalPosition);
        SetRatio(IsHorizontal ? offset.X / range.X : offset.Y / range.Y);
    }
}
