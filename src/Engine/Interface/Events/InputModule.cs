namespace Engine;

/// <summary>Converts touch, mouse and key input to events. All controls rely on the order of these events.</summary>
/// <remarks>
/// A tap sends PointerEnter, PointerDown, PointerUp, PointerClick and PointerExit. A drag ends with Drop and EndDrag,
/// then PointerUp and PointerClick.
/// </remarks>
public class InputModule : Component
{
    private const int MouseId = -1;

    private readonly Dictionary<int, Pointer> _pointers = [];
    private double _nextMove;
    private MoveDirection _lastMove = MoveDirection.None;
    private MoveEvent? _move;
    private bool _hasMouse;
    private SceneObject? _clicked;                           // the control that a click or touch has selected
    private SelectionFrame? _frame;

    static InputModule() => Statics.Resetting += static () => IsKeyboardUsed = false;

    /// <summary>True from the time an arrow key or Enter is pressed until the next click or touch.</summary>
    /// <remarks>In the meantime, the selected control is outlined.</remarks>
    public static bool IsKeyboardUsed { get; private set; }

    /// <summary>How many move events per second are sent while an arrow key is held.</summary>
    /// <remarks>The first repetition follows after <see cref="RepeatDelay"/>.</remarks>
    [Authored] public float ActionsPerSecond { get; set; } = 10;
    [Authored] public float RepeatDelay { get; set; } = 0.5f;

    private sealed class Pointer(PointerEvent data)
    {
        public readonly PointerEvent Event = data;
        public bool IsDown;
        public bool HasPosition;
    }

    private EventSystem? System => Object.Get<EventSystem>();

    protected internal virtual void Process()
    {
        if (System is not { } system) return;
        for (int i = 0; i < Input.TouchCount; i++) ProcessTouch(system, Input.GetTouch(i));
        ProcessMouse(system);
        ProcessKeys(system);
        // A key may have opened another view, which has an event system of its own.
        Outline(IsKeyboardUsed && EventSystem.Current == system ? system.Selected : null);
    }

    /// <summary>Cancels all pointers. Pressed and dragged objects are released, and nothing is clicked.</summary>
    /// <remarks>Called when another event system becomes active, so nothing is outlined any more, either.</remarks>
    internal void CancelPointers()
    {
        Outline(null);
        var all = _pointers.Values.ToArray();                // a copy: an event handler may cancel the pointers again
        _pointers.Clear();
        foreach (var pointer in all)
        {
            if (pointer.IsDown) Release(pointer, null, isCanceled: true);
            Hover(pointer.Event, null);
        }
    }

    // ---- Pointers ----

    private void ProcessTouch(EventSystem system, Touch touch)
    {
        if (touch.Phase == TouchPhase.Began)
        {
            if (Input.IsTouchClaimedAt(touch.Position)) return;          // it began on an object in front of the UI
            _pointers[touch.Id] = new Pointer(new PointerEvent(system) { PointerId = touch.Id });
        }
        if (!_pointers.TryGetValue(touch.Id, out var pointer)) return;   // the touch was claimed or cancelled
        var under = Locate(system, pointer, touch.Position);
        Hover(pointer.Event, under);
        if (touch.Phase == TouchPhase.Began) Press(system, pointer, under, touch.TapCount);
        else Drag(system, pointer);
        if (touch.Phase is not (TouchPhase.Ended or TouchPhase.Canceled)) return;
        if (pointer.IsDown) Release(pointer, under, touch.Phase == TouchPhase.Canceled);
        Hover(pointer.Event, null);
        _pointers.Remove(touch.Id);
    }

    private void ProcessMouse(EventSystem system)
    {
        // Without a mouse, the mouse position is (0, 0). Wait until it is moved or pressed. Otherwise a pointer would
        // hover over the corner of the screen.
        _hasMouse |= Input.MousePosition != Vector2.Zero || Input.MouseHeld(0);
        if (!_hasMouse) return;
        if (!_pointers.TryGetValue(MouseId, out var pointer))
        {
            pointer = new Pointer(new PointerEvent(system) { PointerId = MouseId });
            _pointers[MouseId] = pointer;
        }
        var under = Locate(system, pointer, Input.MousePosition);
        Hover(pointer.Event, under);
        if (Input.MousePressed(0) && !Input.IsTouchClaimedAt(Input.MousePosition))
            Press(system, pointer, under, Input.MouseTapCount);
        else if (pointer.IsDown)
            Drag(system, pointer);
        if (pointer.IsDown && !Input.MouseHeld(0)) Release(pointer, under, Input.IsMouseCanceled);
        if (Input.Scroll == Vector2.Zero) return;
        pointer.Event.ScrollDelta = Input.Scroll;
        Events.SendUpwards(under, EventKind.Scroll, pointer.Event);
    }

    /// <summary>Moves a pointer, and returns the object under it.</summary>
    /// <remarks>Each raycaster runs at most once for each pointer and frame.</remarks>
    private static SceneObject? Locate(EventSystem system, Pointer pointer, Vector2 position)
    {
        var e = pointer.Event;
        e.Renew();
        e.ScrollDelta = Vector2.Zero;
        e.Delta = pointer.HasPosition ? position - e.Position : Vector2.Zero;
        e.Position = position;
        pointer.HasPosition = true;
        e.CurrentRay = StaysOnPressedObject(system, pointer, position) ? e.PressRay : system.FirstHit(e);
        (e.WorldPosition, e.WorldNormal) = (e.CurrentRay.WorldPosition, e.CurrentRay.WorldNormal);
        return e.CurrentRay.Object;
    }

    /// <summary>
    /// Lets a control react only once if several fingers press it at the same time. Has to be called when one of them
    /// has clicked the control: those that are still on it don't click it again.
    /// </summary>
    public void EndOtherClicks(PointerEvent e)
    {
        foreach (var (_, other) in _pointers)
        {
            if (!other.IsDown || other.Event == e) continue;
            if (ReferenceEquals(other.Event.ClickObject, e.ClickObject)) other.Event.EligibleForClick = false;
        }
    }

    /// <summary>
    /// Returns whether a pressed pointer has hardly moved. Such a pointer still counts as being over the pressed
    /// object, even if that has moved away.
    /// </summary>
    /// <remarks>For example, tapping a button that is still sliding into place presses this button.</remarks>
    private static bool StaysOnPressedObject(EventSystem system, Pointer pointer, Vector2 position)
    {
        if (pointer is not { IsDown: true, Event: { Dragging: false, RawPressObject: { } pressed } e }) return false;
        if (IsMissing(pressed) || !pressed.ActiveInHierarchy) return false;
        return Vector2.Distance(position, e.PressPosition) < system.DragThreshold;
    }

    /// <summary>
    /// Sends enter and exit events. Parents of the object under the pointer are entered, too, so that a panel is not
    /// left when the pointer moves to a button in it.
    /// </summary>
    private static void Hover(PointerEvent e, SceneObject? under)
    {
        if (under is not null && ReferenceEquals(e.EnterObject, under) && e.Hovered.Count > 0) return;
        e.EnterObject = under;
        while (e.Hovered.Count > 0 && !IsWithin(under, e.Hovered[0]))
        {
            var left = e.Hovered[0];
            e.Hovered.RemoveAt(0);
            e.FullyExited = true;
            Events.Send(left, EventKind.PointerExit, e);
        }
        // EnterObject is null if an exit handler has cancelled the pointers.
        if (under is null || e.EnterObject is null) return;
        var innermostHovered = e.Hovered.Count > 0 ? e.Hovered[0] : null;
        int index = 0;
        for (var t = under.Transform; t is not null && t.Object != innermostHovered; t = t.Parent)
            e.Hovered.Insert(index++, t.Object);
        e.FullyExited = e.Reentered = false;
        for (var t = under.Transform; t is not null && t.Object != innermostHovered; t = t.Parent)
            Events.Send(t.Object, EventKind.PointerEnter, e);

        static bool IsWithin(SceneObject? inner, SceneObject outer) =>
            !IsMissing(inner) && !IsMissing(outer) && inner.Transform.IsChildOf(outer.Transform);
    }

    private void Press(EventSystem system, Pointer pointer, SceneObject? under, int tapCount)
    {
        // Input was read at the beginning of the frame. A control that has appeared since then was not yet there when
        // the finger landed.
        if (Events.ControlAbove(under) is { } control && control.ActivationTime >= Clock.UnscaledTime) under = null;
        var e = pointer.Event;
        pointer.IsDown = true;
        e.PressRay = e.CurrentRay;
        e.PressPosition = e.Position;
        e.RawPressObject = under;
        e.UseDragThreshold = e.EligibleForClick = true;
        e.Dragging = false;
        e.PressObject = e.DragObject = null;
        e.ClickObject = Events.HandlerAbove(under, EventKind.PointerClick);
        (e.ClickTime, e.ClickCount) = (Clock.UnscaledTime, tapCount);

        // Deselect the selected object if something else is pressed. A control selects itself when it handles the
        // press.
        if (Events.HandlerAbove(under, EventKind.Select) != system.Selected) system.Select(null);
        var pressHandler = Events.HandlerAbove(under, EventKind.PointerDown) ?? e.ClickObject;
        var dragHandler = Events.HandlerAbove(under, EventKind.Drag);
        (e.PressObject, e.DragObject) = (pressHandler, dragHandler);
        Events.Send(pressHandler, EventKind.PointerDown, e);
        (_clicked, IsKeyboardUsed) = (system.Selected, false);
        if (pointer.IsDown) Events.Send(dragHandler, EventKind.InitializePotentialDrag, e);
    }

    private static void Drag(EventSystem system, Pointer pointer)
    {
        var e = pointer.Event;
        if (!pointer.IsDown || !e.IsMoving || IsMissing(e.DragObject)) return;
        if (!e.Dragging)
        {
            if (e.UseDragThreshold && Vector2.Distance(e.Position, e.PressPosition) < system.DragThreshold) return;
            e.Dragging = true;
            Events.Send(e.DragObject, EventKind.BeginDrag, e);
        }
        // If a parent of the pressed object handles the drag, the pressed object is released now, and not clicked
        // later.
        if (!ReferenceEquals(e.PressObject, e.DragObject) && !IsMissing(e.PressObject))
        {
            var pressed = e.PressObject;
            e.EligibleForClick = false;
            e.PressObject = e.RawPressObject = null;
            Events.Send(pressed, EventKind.PointerUp, e);
        }
        if (pointer.IsDown) Events.Send(e.DragObject, EventKind.Drag, e);
    }

    private void Release(Pointer pointer, SceneObject? under, bool isCanceled)
    {
        var e = pointer.Event;
        pointer.IsDown = false;
        if (isCanceled)
        {
            e.EligibleForClick = false;
            // After a cancelled press, send the exit events before PointerUp, because some controls treat a release as
            // a tap if the pointer is still inside.
            Hover(e, null);
        }
        if (e.Dragging)
        {
            // An object can't be dropped onto itself.
            var onto = isCanceled ? null : Events.HandlerAbove(under, EventKind.Drop);
            if (onto is not null && onto != e.DragObject) Events.Send(onto, EventKind.Drop, e);
            Events.Send(e.DragObject, EventKind.EndDrag, e);
        }
        if (IsClick()) EndOtherClicks(e);                    // some controls already react to PointerUp
        Events.Send(e.PressObject, EventKind.PointerUp, e);
        if (IsClick()) Events.Send(e.ClickObject, EventKind.PointerClick, e);
        e.LastPress = e.PressObject;
        e.PressObject = e.RawPressObject = e.ClickObject = e.DragObject = null;
        e.EligibleForClick = e.Dragging = false;

        bool IsClick()
        {
            if (!e.EligibleForClick || e.ClickObject is not { } clicked) return false;
            return ReferenceEquals(Events.HandlerAbove(under, EventKind.PointerClick), clicked);
        }
    }

    // ---- Keys ----

    private void ProcessKeys(EventSystem system)
    {
        // Small children lean on the keyboard while they press something. This must not press the control beside it.
        if (Input.IsTouched) return;
        var direction = MoveDirection.None;
        if (Input.KeyHeld(Key.Left)) direction = MoveDirection.Left;
        else if (Input.KeyHeld(Key.Right)) direction = MoveDirection.Right;
        else if (Input.KeyHeld(Key.Up)) direction = MoveDirection.Up;
        else if (Input.KeyHeld(Key.Down)) direction = MoveDirection.Down;
        if (direction != MoveDirection.None && (direction != _lastMove || Clock.UnscaledTime >= _nextMove))
        {
            float repeatInterval = 1 / Math.Max(0.1f, ActionsPerSecond);
            _nextMove = Clock.UnscaledTime + (direction != _lastMove ? RepeatDelay : repeatInterval);
            _move ??= new MoveEvent(system);
            _move.Renew();
            _move.Direction = direction;
            Events.Send(system.Selected, EventKind.Move, _move);
            (_clicked, IsKeyboardUsed) = (null, true);
        }
        _lastMove = direction;
        if (Input.KeyPressed(Key.Enter)) Submit(system);
        if (Input.KeyPressed(Key.Escape)) Events.Send(system.Selected, EventKind.Cancel, new EventData(system));
    }

    /// <summary>Presses the selected control, or only outlines it if the player has just clicked it.</summary>
    /// <remarks>
    /// Otherwise, a switch that was clicked would return to its old value if the player presses Enter to confirm it.
    /// But Enter always ends the input into a text field.
    /// </remarks>
    private void Submit(EventSystem system)
    {
        bool isClicked = _clicked is not null && ReferenceEquals(system.Selected, _clicked);
        (_clicked, IsKeyboardUsed) = (null, true);
        if (!isClicked || Input.Devices.TextField is not null)
            Events.Send(system.Selected, EventKind.Submit, new EventData(system));
    }

    private void Outline(SceneObject? control)
    {
        if (IsMissing(_frame)) _frame = null;
        if (ReferenceEquals(_frame?.Control, control)) return;
        if (_frame is not null) Objects.Destroy(_frame.Object);
        _frame = control is null ? null : SelectionFrame.ShowAround(control);
    }
}
