namespace Engine;

/// <summary>The size of an element.</summary>
/// <remarks>Values that are null are determined by the content and style of the element.</remarks>
public readonly record struct GuiSize(
    float? Width = null, float? Height = null, bool? ExpandWidth = null, bool? ExpandHeight = null);

/// <summary>
/// Immediate-mode UI for developer tools: handlers of <see cref="Drawing"/> describe all windows again in each frame.
/// </summary>
/// <remarks>Positions are in pixels from the upper left corner of the screen, with y pointing down.</remarks>
public static class Gui
{
    private sealed record Area(GuiGroup Group, Rect Clip, Vector2 Offset);

    private static readonly Stack<Area> s_areas = new();
    private static readonly Dictionary<int, GuiGroup> s_windows = [];
    private static readonly TextLayout s_layout = new();
    private static readonly VertexList s_glyphs = new();
    private static GuiRenderer? s_renderer;
    private static GuiGroup s_root = new(true, null, default);
    private static bool s_isMeasuring;
    private static int s_lastControlId, s_pressedControl, s_currentWindow;
    private static (int Window, Vector2 From)? s_drag;
    private static Vector2 s_pointer, s_previousPointer;
    private static (bool Held, bool Pressed, bool Released) s_button;

    static Gui() => Statics.Resetting += () =>
    {
        Drawing = null;
        s_renderer = null;
        Skin = new GuiSkin();
        (Color, Matrix, s_pressedControl, s_drag) = (Color.White, Matrix4x4.Identity, 0, null);
    };

    /// <summary>
    /// Raised twice a frame: first to measure all elements, then to draw them and to handle the pointer.
    /// </summary>
    public static event Action? Drawing;

    public static GuiSkin Skin { get; set; } = new();
    /// <summary>Tints everything that is drawn after this is set.</summary>
    /// <remarks>Reset to white before each handler of <see cref="Drawing"/> is called.</remarks>
    public static Color Color { get; set; } = Color.White;
    /// <summary>Moves and scales everything that is drawn after this is set.</summary>
    /// <remarks>Reset before each handler of <see cref="Drawing"/> is called.</remarks>
    public static Matrix4x4 Matrix { get; set; } = Matrix4x4.Identity;
    public static Vector2 PointerPosition => s_pointer;

    // ---- Elements at a given position ----

    public static void Box(Rect rect, string text, GuiStyle? style = null) => Draw(rect, text, style ?? Skin.Box);
    public static void Label(Rect rect, string text, GuiStyle? style = null) => Draw(rect, text, style ?? Skin.Label);

    /// <summary>
    /// Draws a button. Returns true in the frame in which it is released after a press, if the pointer is still on it.
    /// </summary>
    public static bool Button(Rect rect, string text, GuiStyle? style = null)
    {
        if (s_isMeasuring) return false;
        int id = ++s_lastControlId;
        bool isOver = IsInside(rect, s_pointer);
        if (isOver && s_button.Pressed) s_pressedControl = id;
        style ??= Skin.Button;
        var previousColor = Color;
        if (s_pressedControl == id && isOver) Color *= new Color(0.75f, 0.75f, 0.75f);
        Draw(rect, text, style);
        Color = previousColor;
        if (s_pressedControl != id || !s_button.Released) return false;
        s_pressedControl = 0;
        return isOver;
    }

    /// <summary>Draws a window and its content.</summary>
    /// <remarks>Returns its rectangle, which has moved if the player drags the window by its drag area.</remarks>
    public static Rect Window(int id, Rect rect, Action<int> content, string title = "", GuiStyle? style = null)
    {
        style ??= Skin.Window;
        int outer = s_currentWindow;
        s_currentWindow = id;
        if (s_drag is { } dragged && dragged.Window == id && !s_isMeasuring)
        {
            var from = dragged.From;
            rect = rect with { X = rect.X + s_pointer.X - from.X, Y = rect.Y + s_pointer.Y - from.Y };
            s_drag = (id, s_pointer);
        }
        Draw(rect, "", style);
        var titleStyle = new GuiStyle(style)
        {
            Background = null,
            Padding = new(style.Padding.Left, style.Padding.Right, 2, 0)
        };
        Draw(rect with { Height = style.Padding.Top }, title, titleStyle);
        if (s_isMeasuring) s_windows[id] = new GuiGroup(true, style, default);
        if (s_windows.TryGetValue(id, out var group))
        {
            Enter(group, rect, s_areas.Peek().Offset + rect.Position);
            content(id);
            s_areas.Pop();
            if (s_isMeasuring)
            {
                group.Measure();
                group.Arrange(new Rect(Vector2.Zero, rect.Size));
            }
        }
        s_currentWindow = outer;
        return rect;
    }

    /// <summary>Sets the area by which the current window can be dragged.</summary>
    /// <remarks>Call this while drawing the content of the window.</remarks>
    public static void DragWindow(Rect area)
    {
        bool isPressed = !s_isMeasuring && s_button.Pressed && s_pressedControl == 0;
        if (isPressed && IsInside(area, s_pointer)) s_drag = (s_currentWindow, s_pointer);
    }

    // ---- Elements in rows and columns ----

    public static void Label(string text, GuiStyle? style = null, GuiSize size = default) =>
        AddOrDraw(text, style ?? Skin.Label, size, Draw);

    public static void Box(string text, GuiStyle? style = null, GuiSize size = default) =>
        AddOrDraw(text, style ?? Skin.Box, size, Draw);

    public static bool Button(string text, GuiStyle? style = null, GuiSize size = default)
    {
        bool isClicked = false;
        AddOrDraw(text, style ?? Skin.Button, size, (rect, t, s) => isClicked = Button(rect, t, s));
        return isClicked;
    }

    public static void FlexibleSpace()
    {
        if (s_isMeasuring) s_areas.Peek().Group.AddSpace();
        else s_areas.Peek().Group.NextRect();
    }

    /// <summary>The rectangle of the last element that was drawn in the current row or column.</summary>
    public static Rect LastRect => s_areas.Peek().Group.LastRect;

    public static void BeginHorizontal(GuiStyle? style = null, GuiSize size = default) => Begin(false, style, size);
    public static void EndHorizontal() => s_areas.Pop();
    public static void BeginVertical(GuiStyle? style = null, GuiSize size = default) => Begin(true, style, size);
    public static void EndVertical() => s_areas.Pop();

    /// <summary>Begins a scroll view.</summary>
    /// <remarks>Returns its scroll position, which the player can change with the mouse wheel or by dragging.</remarks>
    /// <param name="position">
    /// The scroll position that was returned in the last frame, or infinity to scroll to the end.
    /// </param>
    public static Vector2 BeginScroll(Vector2 position, GuiStyle? style = null, GuiSize size = default)
    {
        // Without a given size, a scroll view fills the free space. The size of its content has no influence on that.
        var rect = Begin(true, style, new GuiSize(
            size.Width ?? 0,
            size.Height ?? 0,
            size.ExpandWidth ?? size.Width is null,
            size.ExpandHeight ?? size.Height is null));
        if (s_isMeasuring) return position;
        var group = s_areas.Pop().Group;
        float hidden = Math.Max(0, group.ContentSize.Y - rect.Height);
        if (IsInside(rect, s_pointer))
        {
            position.Y -= Input.Scroll.Y * 40;
            bool isDragged = s_button.Held && s_pressedControl == 0 && s_drag is null;
            if (isDragged) position.Y -= s_pointer.Y - s_previousPointer.Y;
        }
        position.Y = float.IsNaN(position.Y) ? 0 : Math.Clamp(position.Y, 0, hidden);
        Enter(group, rect, s_areas.Peek().Offset - position);
        return position;
    }

    public static void EndScroll() => s_areas.Pop();

    private static Rect Begin(bool isVertical, GuiStyle? style, GuiSize size)
    {
        var outer = s_areas.Peek();
        var group = s_isMeasuring ? outer.Group.AddGroup(isVertical, style, size) : outer.Group.TakeGroup();
        var rect = outer.Group.LastRect;
        if (style is not null) Draw(rect, "", style);
        s_areas.Push(outer with { Group = group });
        return rect;
    }

    private static void AddOrDraw(string text, GuiStyle style, GuiSize size, Action<Rect, string, GuiStyle> draw)
    {
        var group = s_areas.Peek().Group;
        if (s_isMeasuring) group.Add(style.SizeOf(text, size.Width ?? float.PositiveInfinity), size, style);
        else draw(group.NextRect(), text, style);
    }

    // ---- Update ----

    /// <summary>Updates the developer windows.</summary>
    /// <remarks>Runs after the cameras have been updated, and before the frame is drawn.</remarks>
    internal static void Step()
    {
        if (Drawing is null)
        {
            if (s_renderer is { DrawnMesh: not null })
            {
                s_renderer.Clear();
                s_renderer.Fill();
            }
            return;
        }
        UpdatePointer();
        if (EngineObject.IsMissing(s_renderer))
        {
            s_renderer = Objects.New("Developer's windows").Add<GuiRenderer>();
            s_renderer.SortingOrder = short.MaxValue;
            s_renderer.Object.KeepAcrossScenes();
        }
        var screen = new Rect(Vector2.Zero, Display.Main.RenderingSize);
        s_root = new GuiGroup(true, null, default);
        Run(measuring: true, screen);
        s_root.Measure();
        s_root.Arrange(screen);
        s_renderer.Clear();
        Run(measuring: false, screen);
        s_renderer.Fill();
        if (!s_button.Held) (s_pressedControl, s_drag) = (0, null);
    }

    private static void Run(bool measuring, Rect screen)
    {
        s_isMeasuring = measuring;
        s_lastControlId = 0;
        foreach (Action draw in Drawing?.GetInvocationList() ?? [])
        {
            s_areas.Clear();
            s_areas.Push(new Area(s_root, screen, Vector2.Zero));
            (Color, Matrix) = (Color.White, Matrix4x4.Identity);
            Guard.Run(draw, draw.Target);
        }
    }

    private static void UpdatePointer()
    {
        var position = Input.MousePosition;
        bool held = Input.MouseHeld(0);
        if (Input.TouchCount > 0)
        {
            var touch = Input.GetTouch(0);
            position = touch.Position;
            held = touch.Phase is TouchPhase.Began or TouchPhase.Moved or TouchPhase.Stationary;
        }
        s_previousPointer = s_pointer;
        s_pointer = new Vector2(position.X, Display.Main.RenderingSize.Y - position.Y);
        s_button = (held, held && !s_button.Held, !held && s_button.Held);
    }

    // ---- Drawing ----

    private static void Enter(GuiGroup group, Rect rect, Vector2 offset)
    {
        var screenRect = OnScreen(rect);
        var clip = s_areas.Peek().Clip;
        var min = Vector2.Max(screenRect.Min, clip.Min);
        var max = Vector2.Max(Vector2.Zero, Vector2.Min(screenRect.Max, clip.Max));
        s_areas.Push(new Area(group, Rect.Between(min, max), offset));
    }

    /// <summary>Converts a rectangle from the current window or scroll view to screen pixels.</summary>
    private static Rect OnScreen(Rect rect)
    {
        var corner = rect.Position + s_areas.Peek().Offset;
        var min = Vector2.Transform(corner, Matrix);
        return Rect.Between(min, Vector2.Transform(corner + rect.Size, Matrix));
    }

    private static bool IsInside(Rect rect, Vector2 point) =>
        OnScreen(rect).Contains(point) && s_areas.Peek().Clip.Contains(point);

    private static void Draw(Rect rect, string text, GuiStyle style)
    {
        if (s_isMeasuring || rect.Width <= 0 || rect.Height <= 0) return;
        if (style.Background is { } background) Add(rect, new Rect(0, 0, 1, 1), background, style.BackgroundColor);
        if (text.Length == 0) return;
        var screenRect = OnScreen(rect);
        float scale = screenRect.Height / rect.Height;
        var inner = rect.Size - new Vector2(style.Padding.Along(0), style.Padding.Along(1));
        s_layout.Generate(text, style.SettingsFor(inner) with { ScaleFactor = scale });
        s_glyphs.Clear();
        s_layout.Build(s_glyphs);
        var corner = screenRect.Position + new Vector2(style.Padding.Left, style.Padding.Top) * scale;
        float height = Display.Main.RenderingSize.Y;
        for (int i = 0; i < s_glyphs.Count; i += 4)
        {
            var (low, high) = (s_glyphs[i], s_glyphs[i + 2]);
            var min = new Vector2(MathF.Round(corner.X), MathF.Round(height - corner.Y)) + low.Position.XY() * scale;
            var area = new Rect(min, (high.Position - low.Position).XY() * scale);
            var uv = Rect.Between(low.UV, high.UV);
            var clip = FlipY(s_areas.Peek().Clip);
            s_renderer!.Add(area, uv, GlyphAtlas.Shared.Texture, (Color)low.Color * Color, clip);
        }
    }

    private static void Add(Rect rect, Rect uv, Texture texture, Color color)
    {
        if (s_isMeasuring) return;
        var clip = FlipY(s_areas.Peek().Clip);
        s_renderer!.Add(FlipY(OnScreen(rect)), uv, texture, color * Color, clip);
    }

    private static Rect FlipY(Rect r) => r with { Y = Display.Main.RenderingSize.Y - r.YMax };
}
