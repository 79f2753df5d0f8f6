using Kestry.TouchInput;

namespace Desktop.Tests;

/// <summary>Random scenes are drawn for real, each thing in its own colour: the one under a finger tells who should feel it.</summary>
public sealed class TouchMatchesImageTests : IDisposable
{
    private const int Interface = 5;                         // the layer that the flat camera sees

    private readonly Play play = new();
    private readonly Window window;
    private readonly List<SceneObject> all = [];
    private readonly Dictionary<Color32, string> colors = [];
    private readonly HashSet<string> felt = [];
    private Random chance = new(0);
    private Camera place = null!, flat = null!;
    private bool hasSolids;

    public TouchMatchesImageTests()
    {
        window = new Window(640, 360, "Test", isHidden: true);
        Objects.New("Events").Add<EventSystem>();
        _ = TouchManager.Instance;
    }

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    private sealed class Ears : Component, IPointerDownHandler, ITappable
    {
        public HashSet<string> Felt = [];
        void IPointerDownHandler.OnPointerDown(PointerEvent e) => Felt.Add(Name);

        public bool OnTapped(TouchEvent touch)
        {
            Felt.Add(Name);
            return true;
        }
    }

    [Theory, InlineData(false), InlineData(true)] public void Who_is_seen_on_top_feels_the_finger_and_nobody_behind(bool isPushed) => Try(seeds: 0..20, isPushed);
    [Theory, InlineData(false), InlineData(true), Trait("Length", "Trial")] public void So_it_is_in_a_thousand_scenes(bool isPushed) => Try(seeds: 20..1020, isPushed);

    private void Try(Range seeds, bool isPushed)
    {
        var wrong = new List<string>();
        var picture = new Texture();
        for (int seed = seeds.Start.Value; seed < seeds.End.Value; seed++)
        {
            Build(seed);
            if (isPushed) Push();
            play.Step(2);
            Painter.Current.Read(null, picture);
            for (int tap = 0; tap < 6; tap++)
            {
                var at = new Vector2(chance.Next(200, 440) + 0.5f, chance.Next(100, 260) + 0.5f);
                string seen = colors.GetValueOrDefault(picture.Pixels[(int)at.Y * picture.Width + (int)at.X], "");
                felt.Clear();
                play.Step(2, delta: 0.5f);                   // no tap is the second of a row
                play.Hand.Tap(at);
                string who = string.Join(" and ", felt);
                // Of the things that no screen covers, whoever is asked first.
                if (who != seen && !(felt.Count == 1 && IsThing(seen) && IsThing(who))) wrong.Add($"scene {seed} at {at}: \"{seen}\" is seen, and \"{who}\" felt it");
            }
        }
        Assert.Empty(wrong);

        static bool IsThing(string name) => name.StartsWith("thing", StringComparison.Ordinal);
    }

    // ---- A scene ----

    private void Build(int seed)
    {
        foreach (var old in all) Objects.DestroyNow(old);
        all.Clear();
        colors.Clear();
        chance = new(seed);
        hasSolids = chance.Next(2) == 0;
        place = New("Place").Add<Camera>();
        (place.IsMain, place.Orthographic, place.OrthographicSize, place.FieldOfView, place.Background) = (true, chance.Next(2) == 0, 5, 53.13f, Color.Black);
        (place.CullingMask, place.Transform.Position) = (new LayerMask(1), new(0, 0, -10));
        flat = New("Flat").Add<Camera>();
        (flat.Orthographic, flat.OrthographicSize, flat.Depth, flat.CullingMask, flat.Background) = (true, 180, 10, new LayerMask(1 << Interface), Color.Black);
        flat.Clear = chance.Next(5) switch { 0 => ClearMode.Color, 1 when !place.Orthographic => ClearMode.Nothing, _ => ClearMode.Depth };
        if (flat.Clear == ClearMode.Color) flat.Viewport = new(0, 0, 0.5f, 1);
        flat.Transform.Position = new(0, 0, -600);
        foreach (var camera in (Camera[])[place, flat]) TouchManager.Instance.AddCamera(camera);
        for (int i = chance.Next(4, 12); i > 0; i--) AddSomething(i);
    }

    /// <summary>Everything, cameras too, is held in the middle of a swing.</summary>
    private void Push()
    {
        List<Tween> pushes = [];
        foreach (var thing in all)
        {
            pushes.Add(thing.Transform.PunchPosition(Somewhere() / 5, 1, vibrato: 1));
            pushes.Add(thing.Transform.PunchRotation(new(0, 0, chance.Next(-30, 30)), 1, vibrato: 1));
        }
        play.Step(2, delta: 0.25f);
        foreach (var push in pushes) push.Pause();
    }

    private void AddSomething(int number)
    {
        switch (chance.Next(7))
        {
            case 0: AddPage($"button {number}", RenderMode.ScreenOverlay, null); break;
            case 1 or 2: AddPage($"button {number}", RenderMode.ScreenCamera, flat); break;
            case 3: AddPage($"button {number}", RenderMode.World, place); break;
            case 4: AddThing($"thing {number}", hasSolids, Somewhere()); break;
            case 5:
                var toy = AddThing($"thing {number}", hasSolids, Somewhere());
                var label = AddCanvas(Objects.New("Label", toy.Transform, layoutRectangle: true), RenderMode.World, place);
                label.Transform.LocalPosition = new(0, 0, -0.1f);
                AddPicture(label, toy.Name, default, new(1, 0.6f));
                break;
            case 6: AddThing($"thing {number}", isSolid: false, Somewhere()); break;
        }
    }

    private SceneObject New(string name, int layer = 0, bool isRect = false)
    {
        var made = Objects.New(name, layoutRectangle: isRect);
        made.Layer = layer;
        all.Add(made);
        return made;
    }

    private Vector3 Somewhere() => new(chance.NextSingle() * 10 - 5, chance.NextSingle() * 6 - 3, chance.NextSingle() * 6 - 3);

    /// <summary>None where something solid may hide what is drawn last, and show what is drawn first.</summary>
    private int OrderFor(Camera? viewer) => viewer == place && hasSolids ? 0 : chance.Next(3);

    private Color Paint(string name)
    {
        Color32 color;
        do color = new((byte)(chance.Next(1, 16) * 16), (byte)(chance.Next(16) * 16), (byte)(chance.Next(16) * 16), 255);
        while (!colors.TryAdd(color, name));
        return color;
    }

    private void AddPage(string name, RenderMode mode, Camera? camera)
    {
        var page = AddCanvas(New("Page", mode == RenderMode.ScreenCamera ? Interface : 0, isRect: true), mode, camera);
        float unit = mode == RenderMode.World ? 1 / 40f : 1;
        if (mode == RenderMode.World) page.Transform.Position = Somewhere();
        else if (chance.Next(3) == 0) page.Transform.Position = page.Transform.Position.WithZ(chance.Next(-2, 3));
        for (int i = chance.Next(1, 4); i > 0; i--)
        {
            var reach = mode == RenderMode.World ? new(40) : new Vector2(200, 100);
            var at = new Vector2(chance.NextSingle() * 2 - 1, chance.NextSingle() * 2 - 1) * reach;
            AddPicture(page, $"{name}.{i}", at * unit, new Vector2(chance.Next(60, 240), chance.Next(60, 200)) * unit).Add<Ears>().Felt = felt;
        }
    }

    private Canvas AddCanvas(SceneObject on, RenderMode mode, Camera? camera)
    {
        var canvas = on.Add<Canvas>();
        (canvas.Mode, canvas.Camera, canvas.SortingOrder) = (mode, camera, OrderFor(camera));
        on.Add<CanvasRaycaster>();
        return canvas;
    }

    private SceneObject AddPicture(Canvas on, string name, Vector2 at, Vector2 size)
    {
        var picture = Objects.New(name, on.Transform, layoutRectangle: true);
        picture.Layer = on.Object.Layer;
        ((LayoutRect)picture.Transform).Set(new(0.5f), new(0.5f), at, size);
        picture.Add<Image>().Color = Paint(name);
        return picture;
    }

    /// <summary>It stands in the place, but flat ones may also lie among the screens.</summary>
    private SceneObject AddThing(string name, bool isSolid, Vector3 at)
    {
        bool isOnScreen = !isSolid && chance.Next(2) == 0;
        float unit = isOnScreen ? 1 : 1 / 40f;
        var thing = New(name, isOnScreen ? Interface : 0);
        thing.Transform.Position = isOnScreen ? new(at.XY() * 40, MathF.Round(at.Z)) : at;
        var half = new Vector2(chance.Next(30, 100), chance.Next(30, 80)) * unit;
        thing.Add<BoxCollider>().Size = new(half * 2, 0.01f);
        var paint = new Material(Shader.Flat) { Color = Paint(name), MainTexture = White };
        if (isSolid)
        {
            paint.Queue = 2000;
            paint.Set("_SourceBlend", 1);
            paint.Set("_DestinationBlend", 0);
        }
        thing.Add<MeshFilter>().SharedMesh = new Mesh
        {
            Vertices = [new(-half, 0), new(-half.X, half.Y, 0), new(half, 0), new(half.X, -half.Y, 0)], Uv = [default, new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3]
        };
        var face = thing.Add<MeshRenderer>();
        (face.SharedMaterials, face.SortingOrder) = ([paint], OrderFor(isOnScreen ? flat : place));
        var ears = thing.Add<Ears>();
        ears.Felt = felt;
        new TappableComponent(ears).RegisterTouchComponent((TouchPriority)chance.Next(13));
        return thing;
    }

    private static Texture White
    {
        get
        {
            var picture = new Texture(1, 1);
            picture.Pixels.Fill(new Color32(255, 255, 255, 255));
            return picture;
        }
    }
}
