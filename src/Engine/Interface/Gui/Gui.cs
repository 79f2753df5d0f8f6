namespace Engine;

/// <summary>How large something is to be; what is left out follows from the content and the style.</summary>
public readonly record struct GuiSize(float? Width = null, float? Height = null, bool? ExpandWidth = null, bool? ExpandHeight = null);

/// <summary>
/// Windows for developers, written down anew in every frame by whoever listens to <see cref="Drawing"/>. Points count from the upper left corner of
/// the screen, downwards. Each listener is called twice a frame: first all sizes are gathered, then everything is drawn and hears of the pointer.
/// </summary>
public static class Gui
{
    private sealed record Area(GuiGroup Group, Rect Clip, Vector2 Shift);

    private static readonly Stack<Area> areas = new();
    private static readonly Dictionary<int, GuiGroup> windows = [];
    private static readonly TextLayout layout = new();
    private static readonly VertexList letters = new();
    private static GuiRenderer? picture;
    private static GuiGroup root = new(true, null, default);
    private static bool isMeasuring;
    private static int control, pressed, window;
    private static (int Window, Vector2 From)? drag;
    private static Vector2 pointer, pointerBefore;
    private static (bool Held, bool Pressed, bool Released) button;

    static Gui() => Statics.Resetting += () =>
    {
        Drawing = null;
        picture = null;
        Skin = new GuiSkin();
        (Color, Matrix, pressed, drag) = (Color.White, Matrix4x4.Identity, 0, null);
    };

    public static event Action? Drawing;

    public static GuiSkin Skin { get; set; } = new();
    /// <summary>Multiplies all that is drawn from now on.</summary>
    public static Color Color { get; set; } = Color.White;
    /// <summary>Moves and scales all that is drawn from now on.</summary>
    public static Matrix4x4 Matrix { get; set; } = Matrix4x4.Identity;
    public static Vector2 PointerPosition => pointer;

    // ---- At a given place ----

    public static void Box(Rect place, string text, GuiStyle? style = null) => Draw(place, text, style ?? Skin.Box);
    public static void Label(Rect place, string text, GuiStyle? style = null) => Draw(place, text, style ?? Skin.Label);

    /// <summary>True in the frame in which it is let go after it was pressed.</summary>
    public static bool Button(Rect place, string text, GuiStyle? style = null)
    {
        if (isMeasuring) return false;
        int id = ++control;
        bool isOver = Inside(place, pointer);
        if (isOver && button.Pressed) pressed = id;
        style ??= Skin.Button;
        var usual = Color;
        if (pressed == id && isOver) Color *= new Color(0.75f, 0.75f, 0.75f);
        Draw(place, text, style);
        Color = usual;
        if (pressed != id || !button.Released) return false;
        pressed = 0;
        return isOver;
    }

    /// <summary>Gives its rectangle back, moved when it was dragged by an area that it named with <see cref="DragWindow"/>.</summary>
    public static Rect Window(int id, Rect place, Action<int> content, string title = "", GuiStyle? style = null)
    {
        style ??= Skin.Window;
        int outer = window;
        window = id;
        if (drag is { } moved && moved.Window == id && !isMeasuring) place = place with { X = place.X + pointer.X - moved.From.X, Y = place.Y + pointer.Y - moved.From.Y };
        if (drag?.Window == id && !isMeasuring) drag = (id, pointer);
        Draw(place, "", style);
        Draw(place with { Height = style.Padding.Top }, title, new GuiStyle(style) { Background = null, Padding = new(style.Padding.Left, style.Padding.Right, 2, 0) });
        if (isMeasuring) windows[id] = new GuiGroup(true, style, default);
        if (windows.TryGetValue(id, out var group))
        {
            Enter(group, place, areas.Peek().Shift + place.Position);
            content(id);
            areas.Pop();
            if (isMeasuring)
            {
                group.Measure();
                group.Arrange(new Rect(Vector2.Zero, place.Size));
            }
        }
        window = outer;
        return place;
    }

    /// <summary>Within a window: the part of it by which it is moved.</summary>
    public static void DragWindow(Rect area)
    {
        if (!isMeasuring && button.Pressed && pressed == 0 && Inside(area, pointer)) drag = (window, pointer);
    }

    // ---- One after the other, in rows and columns ----

    public static void Label(string text, GuiStyle? style = null, GuiSize size = default) => Take(text, style ?? Skin.Label, size, static (place, text, style) => Draw(place, text, style));
    public static void Box(string text, GuiStyle? style = null, GuiSize size = default) => Take(text, style ?? Skin.Box, size, static (place, text, style) => Draw(place, text, style));

    public static bool Button(string text, GuiStyle? style = null, GuiSize size = default)
    {
        bool isClicked = false;
        Take(text, style ?? Skin.Button, size, (place, t, s) => isClicked = Button(place, t, s));
        return isClicked;
    }

    public static void FlexibleSpace()
    {
        if (isMeasuring) areas.Peek().Group.AddSpace();
        else areas.Peek().Group.NextRect();
    }

    /// <summary>The place of what was drawn last.</summary>
    public static Rect LastRect => areas.Peek().Group.LastRect;

    public static void BeginHorizontal(GuiStyle? style = null, GuiSize size = default) => Begin(false, style, size);
    public static void EndHorizontal() => areas.Pop();
    public static void BeginVertical(GuiStyle? style = null, GuiSize size = default) => Begin(true, style, size);
    public static void EndVertical() => areas.Pop();

    /// <summary>Shows a part of a long column. Gives the new position back, which the wheel and a drag change; infinity is its end.</summary>
    public static Vector2 BeginScroll(Vector2 position, GuiStyle? style = null, GuiSize size = default)
    {
        // What is in it asks for no room: it takes what is free.
        var place = Begin(true, style, new GuiSize(size.Width ?? 0, size.Height ?? 0, size.ExpandWidth ?? size.Width is null, size.ExpandHeight ?? size.Height is null));
        if (isMeasuring) return position;
        var group = areas.Pop().Group;
        float hidden = Math.Max(0, group.ContentSize.Y - place.Height);
        if (Inside(place, pointer))
        {
            position.Y -= Input.Scroll.Y * 40;
            if (button.Held && pressed == 0 && drag is null) position.Y -= pointer.Y - pointerBefore.Y;
        }
        position.Y = float.IsNaN(position.Y) ? 0 : Math.Clamp(position.Y, 0, hidden);
        Enter(group, place, areas.Peek().Shift - position);
        return position;
    }

    public static void EndScroll() => areas.Pop();

    private static Rect Begin(bool isVertical, GuiStyle? style, GuiSize size)
    {
        var above = areas.Peek();
        var group = isMeasuring ? above.Group.AddGroup(isVertical, style, size) : above.Group.TakeGroup();
        var place = above.Group.LastRect;
        if (style is not null) Draw(place, "", style);
        areas.Push(above with { Group = group });
        return place;
    }

    private static void Take(string text, GuiStyle style, GuiSize size, Action<Rect, string, GuiStyle> draw)
    {
        var group = areas.Peek().Group;
        if (isMeasuring) group.Add(style.SizeOf(text, size.Width ?? float.PositiveInfinity), size, style);
        else draw(group.NextRect(), text, style);
    }

    // ---- The pass ----

    /// <summary>After the cameras have been set up, before the picture is drawn.</summary>
    internal static void Step()
    {
        if (Drawing is null)
        {
            if (picture is { DrawnMesh: not null })
            {
                picture.Clear();
                picture.Fill();
            }
            return;
        }
        FollowPointer();
        if (EngineObject.IsMissing(picture))
        {
            picture = Objects.New("Developer's windows").Add<GuiRenderer>();
            picture.SortingOrder = short.MaxValue;
            picture.Object.KeepAcrossScenes();
        }
        var screen = new Rect(Vector2.Zero, Display.Main.RenderingSize);
        root = new GuiGroup(true, null, default);
        Run(measuring: true, screen);
        root.Measure();
        root.Arrange(screen);
        picture.Clear();
        Run(measuring: false, screen);
        picture.Fill();
        if (!button.Held) (pressed, drag) = (0, null);
    }

    private static void Run(bool measuring, Rect screen)
    {
        isMeasuring = measuring;
        control = 0;
        foreach (Action draw in Drawing?.GetInvocationList() ?? [])
        {
            areas.Clear();
            areas.Push(new Area(root, screen, Vector2.Zero));
            (Color, Matrix) = (Color.White, Matrix4x4.Identity);
            Guard.Run(draw, draw.Target);
        }
    }

    private static void FollowPointer()
    {
        bool isTouched = Input.TouchCount > 0;
        var at = isTouched ? Input.GetTouch(0).Position : Input.MousePosition;
        bool held = isTouched ? Input.GetTouch(0).Phase is TouchPhase.Began or TouchPhase.Moved or TouchPhase.Stationary : Input.MouseHeld(0);
        pointerBefore = pointer;
        pointer = new Vector2(at.X, Display.Main.RenderingSize.Y - at.Y);
        button = (held, held && !button.Held, !held && button.Held);
    }

    // ---- Drawing ----

    private static void Enter(GuiGroup group, Rect place, Vector2 shift)
    {
        var seen = OnScreen(place);
        var clip = areas.Peek().Clip;
        areas.Push(new Area(group, Rect.Between(Vector2.Max(seen.Min, clip.Min), Vector2.Max(Vector2.Zero, Vector2.Min(seen.Max, clip.Max))), shift));
    }

    /// <summary>Places count within the window or scroll view that they are in.</summary>
    private static Rect OnScreen(Rect place)
    {
        var corner = place.Position + areas.Peek().Shift;
        var min = Vector2.Transform(corner, Matrix);
        return Rect.Between(min, Vector2.Transform(corner + place.Size, Matrix));
    }

    private static bool Inside(Rect place, Vector2 point) => OnScreen(place).Contains(point) && areas.Peek().Clip.Contains(point);

    private static void Draw(Rect place, string text, GuiStyle style)
    {
        if (isMeasuring || place.Width <= 0 || place.Height <= 0) return;
        if (style.Background is { } background) Add(place, new Rect(0, 0, 1, 1), background, style.BackgroundColor);
        if (text.Length == 0) return;
        var seen = OnScreen(place);
        float scale = seen.Height / place.Height;
        var inner = place.Size - new Vector2(style.Padding.Along(0), style.Padding.Along(1));
        layout.Generate(text, style.SettingsFor(inner) with { ScaleFactor = scale });
        letters.Clear();
        layout.Build(letters);
        var corner = seen.Position + new Vector2(style.Padding.Left, style.Padding.Top) * scale;
        float height = Display.Main.RenderingSize.Y;
        for (int i = 0; i < letters.Count; i += 4)
        {
            var (low, high) = (letters[i], letters[i + 2]);
            var min = new Vector2(MathF.Round(corner.X), MathF.Round(height - corner.Y)) + low.Position.XY() * scale;
            picture!.Add(new Rect(min, (high.Position - low.Position).XY() * scale), Rect.Between(low.UV, high.UV), GlyphAtlas.Shared.Texture, (Color)low.Color * Color, Upwards(areas.Peek().Clip));
        }
    }

    private static void Add(Rect place, Rect uv, Texture texture, Color color)
    {
        if (!isMeasuring) picture!.Add(Upwards(OnScreen(place)), uv, texture, color * Color, Upwards(areas.Peek().Clip));
    }

    private static Rect Upwards(Rect r) => r with { Y = Display.Main.RenderingSize.Y - r.YMax };
}
