using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.UI.Scrollers;

public enum ItemContainerTouchStates { TouchStart, TouchMove, TouchEnd, TouchFail }

public enum ItemContainerTouchSubStates { TouchFail, TouchTap, TouchDrag }

/// <summary>One of the few places in which a list shows its items. It borrows what it shows, and finds out whether a finger has tapped it.</summary>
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
    /// <summary>None for the one in whose picture the finger has met it.</summary>
    [Authored] public Camera? AssignedCamera { get; set { field = value; TouchableComponent?.TouchHandler.AssignedCamera = value; } }
    public TouchableComponent? TouchableComponent { get; private set; }
    /// <summary>From the finger to the container's own place, when the touch began.</summary>
    public Vector3 OffSet { get; protected set; }
    /// <summary>Where the container was on the screen, when the touch began.</summary>
    public Vector3 ScreenPoint { get; protected set; }
    public Vector3 LastTouchedPosition { get; protected set; }
    public Vector3 CurrentTouchedPosition { get; protected set; }
    public ItemContainerTouchStates TouchState { get; protected set; } = ItemContainerTouchStates.TouchEnd;
    public ItemContainerTouchSubStates TouchSubState { get; protected set; }
    /// <summary>While it is set, no finger counts.</summary>
    public bool IsAnimating { get; set; }
    /// <summary>What is shown of the item.</summary>
    [Authored] public SceneObject? Item { get; set; }
    /// <summary>The part of the screen that a finger has to travel before it does more than rest; 0 lets it rest for ever.</summary>
    [Authored] public float MoveThreshold { get; set; }

    /// <summary>Buttons within the item are told of, and get fingers, too.</summary>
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
            FollowButtons();
        }
    }

    // ---- Life ----

    protected override void OnStart()
    {
        base.OnStart();
        TouchableComponent = new TouchableComponent(this, !DetectButtons) { TouchHandler = { AssignedCamera = AssignedCamera, HandleMultipleTouch = HandleMultipleTouch } };
        TouchableComponent.RegisterTouchComponent(TouchPriority);
    }

    protected override void OnDestroyed()
    {
        if (_scrollDataItem != null && _scrollDataItem.ToBeDisplayed == Item) Release();       // what was pulled out shows a copy, which ends with it
        StopFollowingButtons();
        ScrollController = null;
        base.OnDestroyed();
        TouchableComponent?.UnregisterTouchComponent();
        TouchableComponent = null;
        (_scrollDataItem, Item, AssignedCamera) = (null, null, null);
    }

    // ---- The item ----

    /// <summary>Gives what is shown back to its item, unless another container has borrowed it meanwhile.</summary>
    public void AssignItemAsScrollDataItemChild()
    {
        if (_scrollDataItem != null && Item != null && Item.Transform.Parent == Transform) Item.Transform.SetParent(_scrollDataItem.Transform);
    }

    /// <summary>Shows nothing any more. The picture waits, hidden, at its item; without one, nobody needs it.</summary>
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

    private void FollowButtons()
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

    /// <summary>Passes on what happens to the item's buttons, as long as a finger would count here.</summary>
    public override void OnNotify(ISubject subject, object? args)
    {
        if (!DetectButtons || subject is not UIButton button || args is not ButtonComponentState state) return;
        bool? isWelcome = state switch
        {
            ButtonComponentState.ButtonDown => CanTouchStart,
            ButtonComponentState.ButtonUp => CanTouchMove,
            ButtonComponentState.ButtonFire => CanTouchEnd,
            ButtonComponentState.ButtonCancel => true,
            _ => null
        };
        if (isWelcome == true) NotifyObservers(button);
        else if (isWelcome == false) button.CancelButton();
    }

    // ---- A finger ----

    private bool IsControllerMoved => ScrollController is { IsItemControllerMoved: true };
    private bool AllowsInput => !IsControllerMoved || ScrollController!.AllowInputOnControllerMove;
    private bool CanTouchStart => !IsAnimating && TouchState != ItemContainerTouchStates.TouchMove && AllowsInput;
    private bool CanTouchMove => !IsAnimating && AllowsInput;
    private bool CanTouchEnd => !IsAnimating && !IsControllerMoved;

    public bool IsTapping() => TouchState == ItemContainerTouchStates.TouchStart && TouchSubState == ItemContainerTouchSubStates.TouchFail;

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        if (!CanTouchStart || TouchState == ItemContainerTouchStates.TouchStart || TouchableComponent?.TouchHandler.EventCamera is not { } viewer) return false;
        TouchState = ItemContainerTouchStates.TouchStart;
        LastTouchedPosition = CurrentTouchedPosition = PointUnder(touch);
        ScreenPoint = viewer.WorldToScreen(Transform.Position);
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

    /// <summary>Tells how the touch has ended, and forgets it.</summary>
    protected void EndTouch(TouchEvent touch)
    {
        TouchState = ItemContainerTouchStates.TouchEnd;
        if (touch.Phase == TouchPhase.Canceled) TouchSubState = ItemContainerTouchSubStates.TouchFail;
        NotifyObservers(null);
        ResetTouchStates();
    }

    /// <summary>A tap is a finger that is lifted over the container without having moved, while no other one rests there.</summary>
    protected virtual void CheckEndTapAction(TouchEvent touch)
    {
        if (touch.Phase == TouchPhase.Canceled || !IsTapping() || !IsUnder(touch.FingerId)) return;
        for (int i = 0; i < Input.TouchCount; i++)
        {
            var other = Input.GetTouch(i);
            if (other.Id != touch.FingerId && other.Phase is not (TouchPhase.Ended or TouchPhase.Canceled) && IsUnder(other.Id)) return;
        }
        PlayTapSFX();
        TouchSubState = ItemContainerTouchSubStates.TouchTap;
    }

    private bool IsUnder(int finger)
    {
        if (TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(finger, out var hits)) return false;
        foreach (var hit in hits)
            if (hit.ColliderTransform is { } met && met != null && met.Object == Object) return true;
        return false;
    }

    public virtual void PlayTapSFX() => PlaySound(SfxTap);

    public virtual void ResetTouchStates() => (TouchState, TouchSubState) = (ItemContainerTouchStates.TouchFail, ItemContainerTouchSubStates.TouchFail);

    protected static void PlaySound(AudioClip? clip)
    {
        if (clip != null) AudioManager.Instance.PlaySFX(clip);
    }

    protected Vector3 PointUnder(TouchEvent touch) => TouchableComponent?.TouchHandler.PointUnder(touch) ?? CurrentTouchedPosition;
}
