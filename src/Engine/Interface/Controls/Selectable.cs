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

/// <summary>A picture for each state; the normal one is the image's own.</summary>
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
/// The base of all that can be pressed and chosen. It keeps track of what happens to it and shows that by its graphic; derived controls do their own
/// part after it.
/// </summary>
public class Selectable : Component, IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler, ISelectHandler, IDeselectHandler,
    IMoveHandler, IGroupMember
{
    private static readonly List<Selectable> all = [];

    private bool isDown, isSelected;
    private bool groupsAllow = true;

    static Selectable() => Statics.Resetting += all.Clear;

    /// <summary>All that are there and enabled.</summary>
    public static IReadOnlyList<Selectable> All => all;

    // ---- Settings ----

    [Authored] public virtual bool Interactable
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

    /// <summary>What shows its state; its own graphic when none is named.</summary>
    [Authored] public virtual Graphic? TargetGraphic { get; set; }

    [Authored] public virtual Transition Transition { get; set; } = Transition.ColorTint;

    [Authored] public virtual ColorBlock Colors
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

    /// <summary>Its own flag, and those of all groups above it.</summary>
    public virtual bool IsInteractable() => Interactable && groupsAllow;

    private bool IsSelected => EventSystem.Current is { } system && system.Selected == Object;

    // ---- Its state ----

    public bool IsPointerInside { get; private set; }

    protected SelectionState State =>
        !IsInteractable() ? SelectionState.Disabled
        : isDown ? SelectionState.Pressed
        : isSelected ? SelectionState.Selected
        : IsPointerInside ? SelectionState.Highlighted
        : SelectionState.Normal;

    /// <summary>For what else shows how the control feels.</summary>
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

    /// <summary>Shows a state. Derived controls add what else changes with it.</summary>
    protected virtual void DoState(SelectionState state, bool instant)
    {
        if (IsMissing(TargetGraphic)) return;
        if (Transition == Transition.ColorTint) TargetGraphic.CrossFade(Colors.For(state), instant ? 0 : Colors.FadeDuration);
        else if (Transition == Transition.SpriteSwap && TargetGraphic is Image image) image.OverrideSprite = Sprites.For(state);
    }

    public virtual void OnGroupChanged()
    {
        bool allowed = CanvasGroup.Above(Transform).Interactable;
        if (allowed == groupsAllow) return;
        groupsAllow = allowed;
        if (!allowed && IsSelected) EventSystem.Current!.Select(null);
        Show();
    }

    // ---- Life ----

    protected internal override void OnWake()
    {
        if (IsMissing(TargetGraphic)) TargetGraphic = Get<Graphic>();
    }

    protected internal override void OnEnabled()
    {
        all.Add(this);
        groupsAllow = CanvasGroup.Above(Transform).Interactable;
        isSelected = IsSelected;
        Show(instant: true);
    }

    protected internal override void OnStart()
    {
        if (Object.InParents<Canvas>() is { } canvas && canvas.Get<Raycaster>() is null) Log.WarnOnce($"{canvas.Name}: a Canvas without a CanvasRaycaster feels no finger, nor do its controls");
    }

    protected internal override void OnDisabled()
    {
        all.Remove(this);
        IsPointerInside = isDown = isSelected = false;
        if (IsSelected) EventSystem.Current!.Select(null);
        DoState(SelectionState.Normal, instant: true);
    }

    // ---- Events ----

    public virtual void OnPointerEnter(PointerEvent e)
    {
        IsPointerInside = true;
        Show();
    }

    public virtual void OnPointerExit(PointerEvent e)
    {
        IsPointerInside = false;
        Show();
    }

    public virtual void OnPointerDown(PointerEvent e)
    {
        if (e.Button != PointerButton.Left) return;
        if (IsInteractable() && Navigation.Mode != NavigationMode.None) EventSystem.Current?.Select(Object);
        isDown = true;
        Show();
    }

    public virtual void OnPointerUp(PointerEvent e)
    {
        if (e.Button != PointerButton.Left) return;
        isDown = false;
        Show();
    }

    public virtual void OnSelect(EventData e)
    {
        isSelected = true;
        Show();
    }

    public virtual void OnDeselect(EventData e)
    {
        isSelected = false;
        Show();
    }

    public virtual void OnMove(MoveEvent e)
    {
        if (Find(e.Direction) is { } next && next.IsActiveAndEnabled) (e.System ?? EventSystem.Current)?.Select(next.Object);
    }

    public void Select() => EventSystem.Current?.Select(Object);

    // ---- Neighbours ----

    /// <summary>Where an arrow key leads from here.</summary>
    public virtual Selectable? Find(MoveDirection direction)
    {
        bool isAcross = direction is MoveDirection.Left or MoveDirection.Right;
        return Navigation.Mode switch
        {
            _ when direction == MoveDirection.None => null,
            NavigationMode.Explicit => Navigation.To(direction) is { } link && !IsMissing(link) ? link : null,
            NavigationMode.Automatic => FindNearest(direction),
            NavigationMode.Horizontal when isAcross => FindNearest(direction),
            NavigationMode.Vertical when !isAcross => FindNearest(direction),
            _ => null
        };
    }

    private Selectable? FindNearest(MoveDirection direction)
    {
        var towards = direction.AsVector();
        var from = PlaceOf(this);
        var canvas = CanvasOf(this);
        Selectable? best = null, farthest = null;
        float bestScore = 0, farthestWay = 0;
        foreach (var other in all)
        {
            if (other == this || !other.IsInteractable() || other.Navigation.Mode == NavigationMode.None) continue;
            var way = PlaceOf(other) - from;
            float along = Vector2.Dot(way, towards), score = along > 0 ? along / way.LengthSquared() : 0;                           // near, and straight ahead
            if (score <= bestScore && along >= farthestWay) continue;
            if (CanvasOf(other) != canvas && EventSystem.Current is { } system && !system.CanReach(other.Object)) continue;         // covered by this screen
            if (score > bestScore) (best, bestScore) = (other, score);
            if (along < farthestWay) (farthest, farthestWay) = (other, along);
        }
        return best ?? (Navigation.WrapAround ? farthest : null);

        static Canvas? CanvasOf(Selectable s) => s.Object.InParents<Canvas>()?.Root;
        static Vector2 PlaceOf(Selectable s) => s.Transform is LayoutRect rect ? rect.ToWorld(new(rect.Rect.Center, 0)).XY() : s.Transform.Position.XY();
    }
}
