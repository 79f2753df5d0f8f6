using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

/// <summary>The last event of a touch on a container. Reset to TouchFail after the touch.</summary>
public enum ItemContainerTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

/// <summary>Whether a touch is a tap or a drag. TouchFail if it is neither, or if this is still unknown.</summary>
public enum ItemContainerTouchSubStates { TouchFail, TouchTap, TouchDrag }

/// <summary>Shows one item of a list at a time, and detects taps on it.</summary>
/// <remarks>
/// While an item is shown, its object is a child of the container. Afterwards, the object is returned to the item.
/// </remarks>
public class ItemContainer : SubjectObserver, ITouchable
{
    private readonly List<UIButton> _buttons = [];
    private Vector2 _touchBeginPosition;
    [Authored] private ScrollDataItem? _scrollDataItem;
    private BaseItemController? _scrollController;

    public AudioClip? SfxTouchBegin { get; set; }
    public AudioClip? SfxTouchEnded { get; set; }
    public AudioClip? SfxTap { get; set; }
    [Authored] public bool IsVertical { get; set; }
    public string ItemID { get; set; } = "";
    /// <summary>The camera that converts touches to positions in the scene.</summary>
    /// <remarks>If null, this is the camera through which the object was touched.</remarks>
    [Authored]
    public Camera? AssignedCamera
    {
        get;
        set
        {
            field = value;
            TouchableComponent?.TouchHandler.AssignedCamera = value;
        }
    }
    public TouchableComponent? TouchableComponent { get; private set; }
    /// <summary>Offset from the touch to the position of the container, at the time when the touch began.</summary>
    public Vector3 OffSet { get; protected set; }
    /// <summary>Screen position of this object when the touch began.</summary>
    public Vector3 ScreenPoint { get; protected set; }
    /// <summary>The position in the scene where the touch began.</summary>
    public Vector3 LastTouchedPosition { get; protected set; }
    public Vector3 CurrentTouchedPosition { get; protected set; }
    public ItemContainerTouchStates TouchState { get; protected set; } = ItemContainerTouchStates.TouchEnd;
    public ItemContainerTouchSubStates TouchSubState { get; protected set; }
    /// <summary>While true, the container ignores touches.</summary>
    public bool IsAnimating { get; set; }
    /// <summary>The object that the container displays. Null if the container is empty.</summary>
    [Authored] public SceneObject? Item { get; set; }
    /// <summary>
    /// Distance after which a touch is no longer a tap, as a fraction of the screen size. 0 allows any distance.
    /// </summary>
    [Authored] public float MoveThreshold { get; set; }

    /// <summary>Whether buttons within the item receive touches as well.</summary>
    /// <remarks>The container then forwards their events to its observers.</remarks>
    [Authored]
    public bool DetectButtons
    {
        get;
        set
        {
            field = value;
            if (TouchableComponent is { } touchable) touchable.TouchHandler.SwallowsTouches = !value;
        }
    }

    [Authored]
    public bool HandleMultipleTouch
    {
        get;
        set
        {
            field = value;
            if (TouchableComponent is { } touchable) touchable.TouchHandler.HandleMultipleTouch = value;
        }
    } = true;

    [Authored]
    public TouchPriority TouchPriority
    {
        get;
        set
        {
            field = value;
            if (TouchableComponent is not { } touchable) return;
            touchable.UnregisterTouchComponent();
            touchable.RegisterTouchComponent(value);
        }
    } = TouchPriority.Interface6;

    public BaseItemController? ScrollController
    {
        get => _scrollController;
        set
        {
            if (_scrollController is { } old) UnregisterObserver(old);
            _scrollController = value;
            if (value != null) RegisterObserver(value);
        }
    }

    public ScrollDataItem? ScrollDataItem
    {
        get => _scrollDataItem;
        set
        {
            if (!ReferenceEquals(value, _scrollDataItem))
            {
                if (value != null) OnScrollDataItemChanged(value);
                OnItemChanged(_scrollDataItem, value);
                _scrollDataItem = value;
            }
            ObserveButtons();
        }
    }

    // ---- Lifecycle ----

    protected override void OnStart()
    {
        base.OnStart();
        TouchableComponent = new TouchableComponent(this, !DetectButtons);
        TouchableComponent.TouchHandler.AssignedCamera = AssignedCamera;
        TouchableComponent.TouchHandler.HandleMultipleTouch = HandleMultipleTouch;
        TouchableComponent.RegisterTouchComponent(TouchPriority);
    }

    protected override void OnDestroyed()
    {
        // Not if the container was dragged out of the list: it then displays a copy of the item's object, which is
        // destroyed with the container.
        if (_scrollDataItem != null && _scrollDataItem.ToBeDisplayed == Item) Release();
        StopFollowingButtons();
        ScrollController = null;
        base.OnDestroyed();
        TouchableComponent?.UnregisterTouchComponent();
        TouchableComponent = null;
        (_scrollDataItem, Item, AssignedCamera) = (null, null, null);
    }

    // ---- The item ----

    /// <summary>
    /// Returns the displayed object to its <see cref="ScrollDataItem"/>, as a child. Does nothing if another container
    /// already shows the object.
    /// </summary>
    public void AssignItemAsScrollDataItemChild()
    {
        if (_scrollDataItem != null && Item != null && Item.Transform.Parent == Transform)
            Item.Transform.SetParent(_scrollDataItem.Transform);
    }

    /// <summary>
    /// Empties the container. Hides the displayed object and returns it to its item, or destroys it if that item no
    /// longer exists.
    /// </summary>
    internal void Release()
    {
        if (Item != null && Item.Transform.Parent == Transform)
        {
            AssignItemAsScrollDataItemChild();
            Item.Transform.LocalPosition = Vector3.Zero;
            Item.SetActive(false);
            if (_scrollDataItem == null) Objects.Destroy(Item);
        }
        (ScrollDataItem, Item) = (null, null);
    }

    protected virtual void OnItemChanged(ScrollDataItem? oldItem, ScrollDataItem? newItem) { }
    protected virtual void OnScrollDataItemChanged(ScrollDataItem item) { }

    private void ObserveButtons()
    {
        StopFollowingButtons();
        if (_scrollDataItem == null || _scrollDataItem.ToBeDisplayed == null) return;
        _scrollDataItem.ToBeDisplayed.AllInChildren(_buttons, inactive: true);
        foreach (var button in _buttons) button.RegisterObserver(this);
    }

    internal void StopFollowingButtons()
    {
        foreach (var button in _buttons)
            if (button != null) button.UnregisterObserver(this);
        _buttons.Clear();
    }

    /// <summary>
    /// Forwards the events of buttons within the item. If the container ignores touches at that moment, cancels the
    /// press of the button instead.
    /// </summary>
    public override void OnNotify(ISubject subject, object? args)
    {
        if (!DetectButtons || subject is not UIButton button || args is not ButtonComponentState state) return;
        bool? isAllowed = state switch
        {
            ButtonComponentState.ButtonDown => CanTouchStart,
            ButtonComponentState.ButtonUp => CanTouchMove,
            ButtonComponentState.ButtonFire => CanTouchEnd,
            ButtonComponentState.ButtonCancel => true,
            _ => null
        };
        if (isAllowed == true) NotifyObservers(button);
        else if (isAllowed == false) button.CancelButton();
    }

    // ---- Touches ----

    private bool IsControllerMoved => ScrollController is { IsItemControllerMoved: true };
    private bool AllowsInput => !IsControllerMoved || ScrollController!.AllowInputOnControllerMove;
    private bool CanTouchStart => !IsAnimating && TouchState != ItemContainerTouchStates.TouchMove && AllowsInput;
    private bool CanTouchMove => !IsAnimating && AllowsInput;
    private bool CanTouchEnd => !IsAnimating && !IsControllerMoved;

    public bool IsTapping() =>
        TouchState == ItemContainerTouchStates.TouchStart && TouchSubState == ItemContainerTouchSubStates.TouchFail;

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        if (!CanTouchStart || TouchState == ItemContainerTouchStates.TouchStart) return false;
        if (TouchableComponent?.TouchHandler.EventCamera is not { } camera) return false;
        TouchState = ItemContainerTouchStates.TouchStart;
        LastTouchedPosition = CurrentTouchedPosition = PointUnder(touch);
        ScreenPoint = camera.WorldToScreen(Transform.Position);
        OffSet = Transform.Position - CurrentTouchedPosition;
        _touchBeginPosition = touch.Position;
        NotifyObservers(null);
        return true;
    }

    public virtual void OnTouchMoved(TouchEvent touch)
    {
        var travelled = Vector2.Abs(_touchBeginPosition - touch.Position) / Display.Main.RenderingSize;
        if (MoveThreshold <= 0 || !CanTouchMove || (travelled.X + travelled.Y) / 2 <= MoveThreshold) return;
        TouchState = ItemContainerTouchStates.TouchMove;
        CurrentTouchedPosition = PointUnder(touch);
    }

    public virtual void OnTouchEnded(TouchEvent touch)
    {
        CurrentTouchedPosition = PointUnder(touch);
        if (CanTouchEnd) CheckEndTapAction(touch);
        EndTouch(touch);
    }

    /// <summary>Notifies the observers of how the touch has ended, and resets the touch states.</summary>
    protected void EndTouch(TouchEvent touch)
    {
        TouchState = ItemContainerTouchStates.TouchEnd;
        if (touch.Phase == TouchPhase.Canceled) TouchSubState = ItemContainerTouchSubStates.TouchFail;
        NotifyObservers(null);
        ResetTouchStates();
    }

    /// <summary>
    /// Detects a tap: the touch has not moved, ends over the container, and no other touch is on the container.
    /// </summary>
    protected virtual void CheckEndTapAction(TouchEvent touch)
    {
        if (touch.Phase == TouchPhase.Canceled || !IsTapping() || !IsTouchedBy(touch.FingerId)) return;
        for (int i = 0; i < Input.TouchCount; i++)
        {
            var other = Input.GetTouch(i);
            bool isOver = other.Phase is TouchPhase.Ended or TouchPhase.Canceled;
            if (other.Id != touch.FingerId && !isOver && IsTouchedBy(other.Id)) return;
        }
        PlayTapSFX();
        TouchSubState = ItemContainerTouchSubStates.TouchTap;
    }

    private bool IsTouchedBy(int touchId)
    {
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touchId, out var hits)) return false;
        foreach (var hit in hits)
            if (hit.ColliderTransform.OrNull() is { } target && target.Object == Object) return true;
        return false;
    }

    public virtual void PlayTapSFX() => PlaySound(SfxTap);

    public virtual void ResetTouchStates() =>
        (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchFail, ItemContainerTouchSubStates.TouchFail);

    protected static void PlaySound(AudioClip? clip)
    {
        if (clip != null) AudioManager.Instance.PlaySFX(clip);
    }

    protected Vector3 PointUnder(TouchEvent touch) =>
        TouchableComponent?.TouchHandler.PointUnder(touch) ?? CurrentTouchedPosition;
}
