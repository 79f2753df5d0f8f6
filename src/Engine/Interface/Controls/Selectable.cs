namespace Engine;

public enum SelectionState { Normal, Highlighted, Pressed, Selected, Disabled }

public enum Transition { None, ColorTint, SpriteSwap }

/// <summary>A tint for each state of a control.</summary>
[Known]
public record struct ColorBlock()
{
    [Authored] public Color Normal = Color.White;
    [Authored] public Color Highlighted = Color.White;
    [Authored] public Color Pressed = new(0.86f, 0.84f, 0.88f);
    [Authored] public Color Selected = Color.White;
    [Authored] public Color Disabled = new(0.78f, 0.76f, 0.78f, 0.6f);
    [Authored] public float Multiplier = 1;
    [Authored] public float FadeDuration = 0.1f;

    public static ColorBlock Default => new();

    public readonly Color For(SelectionState state) => (state switch
    {
        SelectionState.Highlighted => Highlighted,
        SelectionState.Pressed => Pressed,
        SelectionState.Selected => Selected,
        SelectionState.Disabled => Disabled,
        _ => Normal
    }) * Multiplier;
}

/// <summary>A sprite for each state of a control. In the normal state, the image shows its own sprite.</summary>
[Known]
public record struct SpriteStates
{
    [Authored] public Sprite? Highlighted;
    [Authored] public Sprite? Pressed;
    [Authored] public Sprite? Selected;
    [Authored] public Sprite? Disabled;

    public readonly Sprite? For(SelectionState state) => state switch
    {
        SelectionState.Highlighted => Highlighted,
        SelectionState.Pressed => Pressed,
        SelectionState.Selected => Selected,
        SelectionState.Disabled => Disabled,
        _ => null
    };
}

/// <summary>
/// Base class of controls that can be pressed and selected. Tracks the state of the control and shows it on the target
/// graphic.
/// </summary>
/// <remarks>Derived controls call the base methods first, and then add their own behaviour.</remarks>
public class Selectable : Component,
    IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler,
    ISelectHandler, IDeselectHandler, IMoveHandler, IGroupMember
{
    private static readonly List<Selectable> s_all = [];

    // Several fingers can touch a control at the same time. These are their pointer IDs.
    private readonly List<int> _pressing = [], _inside = [];
    private bool _isSelected;
    private bool _isAllowedByGroups = true;

    static Selectable() => Statics.Resetting += s_all.Clear;

    /// <summary>Contains a control only while it is enabled.</summary>
    public static IReadOnlyList<Selectable> All => s_all;

    // ---- Settings ----

    [Authored]
    public virtual bool Interactable
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            if (!value && HasOwner && IsSelected) EventSystem.Current!.Select(null);
            Show();
        }
    } = true;

    /// <summary>The graphic that shows the state. If null, the graphic on the same object is used.</summary>
    [Authored] public virtual Graphic? TargetGraphic { get; set; }

    [Authored] public virtual Transition Transition { get; set; } = Transition.ColorTint;

    [Authored]
    public virtual ColorBlock Colors
    {
        get;
        set
        {
            field = value;
            Show();
        }
    } = ColorBlock.Default;

    [Authored] public virtual SpriteStates Sprites { get; set; }
    [Authored] public virtual NavigationLinks Navigation { get; set; } = new();

    /// <summary>Returns whether the control itself and all canvas groups above it are interactable.</summary>
    public virtual bool IsInteractable() => Interactable && _isAllowedByGroups;

    private bool IsSelected => EventSystem.Current is { } system && system.Selected == Object;

    // ---- State ----

    public bool IsPointerInside => _inside.Count > 0;

    /// <summary>Returns whether this pointer is over the control. Others may be over it, too.</summary>
    protected bool IsInside(PointerEvent e) => _inside.Contains(e.PointerId);

    protected SelectionState State =>
        !IsInteractable() ? SelectionState.Disabled
        : _pressing.Count > 0 ? SelectionState.Pressed
        : _isSelected ? SelectionState.Selected
        : IsPointerInside ? SelectionState.Highlighted
        : SelectionState.Normal;

    /// <summary>
    /// Raised after the control has changed its look to show a state, so that other components can change their look,
    /// too.
    /// </summary>
    public event Action<SelectionState>? StateShown;

    protected void Show(bool instant = false)
    {
        if (IsActiveAndEnabled) Show(State, instant);
    }

    protected void Show(SelectionState state, bool instant = false)
    {
        DoState(state, instant);
        Guard.Raise(StateShown, state);
    }

    /// <summary>Shows a state on the target graphic.</summary>
    /// <remarks>Derived controls can override this method to change other things as well.</remarks>
    protected virtual void DoState(SelectionState state, bool instant)
    {
        if (IsMissing(TargetGraphic)) return;
        if (Transition == Transition.ColorTint)
            TargetGraphic.CrossFade(Colors.For(state), instant ? 0 : Colors.FadeDuration);
        else if (Transition == Transition.SpriteSwap && TargetGraphic is Image image)
            image.OverrideSprite = Sprites.For(state);
    }

    public virtual void OnGroupChanged()
    {
        bool allowed = CanvasGroup.Above(Transform).Interactable;
        if (allowed == _isAllowedByGroups) return;
        _isAllowedByGroups = allowed;
        if (!allowed && IsSelected) EventSystem.Current!.Select(null);
        Show();
    }

    // ---- Lifecycle ----

    protected internal override void OnWake()
    {
        if (IsMissing(TargetGraphic)) TargetGraphic = Get<Graphic>();
    }

    protected internal override void OnEnabled()
    {
        s_all.Add(this);
        _isAllowedByGroups = CanvasGroup.Above(Transform).Interactable;
        _isSelected = IsSelected;
        Show(instant: true);
    }

    protected internal override void OnStart()
    {
        if (Object.InParents<Canvas>() is { } canvas && canvas.Get<Raycaster>() is null)
            Log.WarnOnce($"{canvas.Name}: a Canvas without a CanvasRaycaster receives no touches, so its controls don't work");
    }

    protected internal override void OnDisabled()
    {
        s_all.Remove(this);
        _pressing.Clear();
        _inside.Clear();
        _isSelected = false;
        if (IsSelected) EventSystem.Current!.Select(null);
        DoState(SelectionState.Normal, instant: true);
    }

    // ---- Events ----

    public virtual void OnPointerEnter(PointerEvent e)
    {
        if (!_inside.Contains(e.PointerId)) _inside.Add(e.PointerId);
        Show();
    }

    public virtual void OnPointerExit(PointerEvent e)
    {
        _inside.Remove(e.PointerId);
        Show();
    }

    public virtual void OnPointerDown(PointerEvent e)
    {
        if (e.Button != PointerButton.Left) return;
        if (IsInteractable() && Navigation.Mode != NavigationMode.None) EventSystem.Current?.Select(Object);
        if (!_pressing.Contains(e.PointerId)) _pressing.Add(e.PointerId);
        Show();
    }

    public virtual void OnPointerUp(PointerEvent e)
    {
        if (e.Button != PointerButton.Left) return;
        _pressing.Remove(e.PointerId);
        Show();
    }

    public virtual void OnSelect(EventData e)
    {
        _isSelected = true;
        Show();
    }

    public virtual void OnDeselect(EventData e)
    {
        _isSelected = false;
        Show();
    }

    public virtual void OnMove(MoveEvent e)
    {
        if (Find(e.Direction) is { } next && next.IsActiveAndEnabled)
            (e.System ?? EventSystem.Current)?.Select(next.Object);
    }

    public void Select() => EventSystem.Current?.Select(Object);

    // ---- Navigation ----

    /// <summary>Returns the control that an arrow key selects next, or null if there is none.</summary>
    public virtual Selectable? Find(MoveDirection direction)
    {
        bool isHorizontal = direction is MoveDirection.Left or MoveDirection.Right;
        return Navigation.Mode switch
        {
            _ when direction == MoveDirection.None => null,
            NavigationMode.Explicit => Navigation.To(direction) is { } link && !IsMissing(link) ? link : null,
            NavigationMode.Automatic => FindNearest(direction),
            NavigationMode.Horizontal when isHorizontal => FindNearest(direction),
            NavigationMode.Vertical when !isHorizontal => FindNearest(direction),
            _ => null
        };
    }

    private Selectable? FindNearest(MoveDirection direction)
    {
        var axis = direction.AsVector();
        var position = PositionOf(this);
        var canvas = CanvasOf(this);
        Selectable? best = null, farthest = null;
        float bestScore = 0, farthestAlong = 0;
        foreach (var other in s_all)
        {
            if (other == this || !other.IsInteractable() || other.Navigation.Mode == NavigationMode.None) continue;
            var offset = PositionOf(other) - position;
            // Prefer near controls that are straight ahead.
            float along = Vector2.Dot(offset, axis), score = along > 0 ? along / offset.LengthSquared() : 0;
            if (score <= bestScore && along >= farthestAlong) continue;
            // Skip controls that are covered by another canvas.
            if (CanvasOf(other) != canvas && EventSystem.Current is { } system && !system.CanReach(other.Object))
                continue;
            if (score > bestScore) (best, bestScore) = (other, score);
            if (along < farthestAlong) (farthest, farthestAlong) = (other, along);
        }
        return best ?? (Navigation.WrapAround ? farthest : null);

        static Canvas? CanvasOf(Selectable s) => s.Object.InParents<Canvas>()?.Root;
        static Vector2 PositionOf(Selectable s) =>
            s.Transform is LayoutRect rect ? rect.ToWorld(new(rect.Rect.Center, 0)).XY() : s.Transform.Position.XY();
    }
}
