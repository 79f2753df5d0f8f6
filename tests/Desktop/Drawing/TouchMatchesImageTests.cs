using Kestry.TouchInput;

namespace Desktop.Tests;

/// <summary>Renders random scenes with each object in a colour of its own.</summary>
/// <remarks>The colour under a touch then tells which object should receive it.</remarks>
public sealed class TouchMatchesImageTests : IDisposable
{
    private const int UILayer = 5;                          // the layer of the UI camera

    private readonly Play _play = new();
    private readonly Window _window;
    private readonly List<SceneObject> _all = [];
    private readonly Dictionary<Color32, string> _colors = [];
    private readonly HashSet<string> _touched = [];
    private Random _random = new(0);
    private Camera _worldCamera = null!, _uiCamera = null!;
    private bool _hasOpaqueObjects;

    public TouchMatchesImageTests()
    {
        _window = new Window(640, 360, "Test", isHidden: true);
        Objects.New("Events").Add<EventSystem>();
        _ = TouchManager.Instance;
    }

    public void Dispose()
    {
        _window.Dispose();
        _play.Dispose();
    }

    private sealed class TouchRecorder : Component, IPointerDownHandler, ITappable
    {
        public HashSet<string> Touched = [];
        void IPointerDownHandler.OnPointerDown(PointerEvent e) => Touched.Add(Name);

        public bool OnTapped(TouchEvent touch)
        {
            Touched.Add(Name);
            return true;
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Topmost_visible_object_receives_the_touch(bool isShaking) => CheckScenes(seeds: 0..20, isShaking);

    [Theory, InlineData(false), InlineData(true), Trait("Length", "Trial")]
    public void Topmost_visible_object_receives_the_touch_in_1000_random_scenes(bool isShaking) =>
        CheckScenes(seeds: 20..1020, isShaking);

    private void CheckScenes(Range seeds, bool isShaking)
    {
        var failures = new List<string>();
        var image = new Texture();
        for (int seed = seeds.Start.Value; seed < seeds.End.Value; seed++)
        {
            Build(seed);
            if (isShaking) PauseMidShake();
            _play.Step(2);
            Painter.Current.Read(null, image);
            for (int tap = 0; tap < 6; tap++)
            {
                var position = new Vector2(_random.Next(200, 440) + 0.5f, _random.Next(100, 260) + 0.5f);
                var color = image.Pixels[(int)position.Y * image.Width + (int)position.X];
                string visible = _colors.GetValueOrDefault(color, "");
                _touched.Clear();
                // This is long enough that the next tap does not count as a repeated one.
                _play.Step(2, delta: 0.5f);
                _play.Hand.Tap(position);
                string receiver = string.Join(" and ", _touched);
                // If several objects are not covered by UI, the touch may go to any of them.
                bool areThings = _touched.Count == 1 && IsThing(visible) && IsThing(receiver);
                if (receiver == visible || areThings) continue;
                failures.Add($"scene {seed}, touch at {position}: \"{visible}\" is visible, but \"{receiver}\" received it");
            }
        }
        Assert.Empty(failures);

        static bool IsThing(string name) => name.StartsWith("thing", StringComparison.Ordinal);
    }

    // ---- A scene ----

    private void Build(int seed)
    {
        foreach (var old in _all) Objects.DestroyNow(old);
        _all.Clear();
        _colors.Clear();
        _random = new(seed);
        _hasOpaqueObjects = _random.Next(2) == 0;
        _worldCamera = New("Place").Add<Camera>();
        _worldCamera.IsMain = true;
        _worldCamera.Orthographic = _random.Next(2) == 0;
        _worldCamera.OrthographicSize = 5;
        _worldCamera.FieldOfView = 53.13f;
        _worldCamera.Background = Color.Black;
        _worldCamera.CullingMask = new LayerMask(1);
        _worldCamera.Transform.Position = new(0, 0, -10);
        _uiCamera = New("Flat").Add<Camera>();
        _uiCamera.Orthographic = true;
        _uiCamera.OrthographicSize = 180;
        _uiCamera.Depth = 10;
        _uiCamera.CullingMask = new LayerMask(1 << UILayer);
        _uiCamera.Background = Color.Black;
        _uiCamera.Clear = _random.Next(5) switch
        {
            0 => ClearMode.Color,
            1 when !_worldCamera.Orthographic => ClearMode.Nothing,
            _ => ClearMode.Depth
        };
        if (_uiCamera.Clear == ClearMode.Color) _uiCamera.Viewport = new(0, 0, 0.5f, 1);
        _uiCamera.Transform.Position = new(0, 0, -600);
        foreach (var camera in (Camera[])[_worldCamera, _uiCamera]) TouchManager.Instance.AddCamera(camera);
        for (int i = _random.Next(4, 12); i > 0; i--) AddRandomObject(i);
    }

    /// <summary>Shakes all objects, including the cameras, and pauses in the middle of the movement.</summary>
    private void PauseMidShake()
    {
        List<Tween> shakes = [];
        foreach (var target in _all)
        {
            shakes.Add(target.Transform.PunchPosition(RandomPosition() / 5, 1, vibrato: 1));
            shakes.Add(target.Transform.PunchRotation(new(0, 0, _random.Next(-30, 30)), 1, vibrato: 1));
        }
        _play.Step(2, delta: 0.25f);
        foreach (var shake in shakes) shake.Pause();
    }

    private void AddRandomObject(int number)
    {
        switch (_random.Next(7))
        {
            case 0: AddButtons($"button {number}", RenderMode.ScreenOverlay, null); break;
            case 1 or 2: AddButtons($"button {number}", RenderMode.ScreenCamera, _uiCamera); break;
            case 3: AddButtons($"button {number}", RenderMode.World, _worldCamera); break;
            case 4: AddObject($"thing {number}", _hasOpaqueObjects, RandomPosition()); break;
            case 5:
                var target = AddObject($"thing {number}", _hasOpaqueObjects, RandomPosition());
                var parent = Objects.New("Label", target.Transform, layoutRectangle: true);
                var label = AddCanvas(parent, RenderMode.World, _worldCamera);
                label.Transform.LocalPosition = new(0, 0, -0.1f);
                AddImage(label, target.Name, default, new(1, 0.6f));
                break;
            case 6: AddObject($"thing {number}", isSolid: false, RandomPosition()); break;
        }
    }

    private SceneObject New(string name, int layer = 0, bool isRect = false)
    {
        var result = Objects.New(name, layoutRectangle: isRect);
        result.Layer = layer;
        _all.Add(result);
        return result;
    }

    private Vector3 RandomPosition() => new(
        _random.NextSingle() * 10 - 5,
        _random.NextSingle() * 6 - 3,
        _random.NextSingle() * 6 - 3);

    /// <summary>
    /// Returns a random sorting order. In a world with opaque objects it is always 0, because there the sorting order
    /// does not decide which object is visible.
    /// </summary>
    private int OrderFor(Camera? viewer) => viewer == _worldCamera && _hasOpaqueObjects ? 0 : _random.Next(3);

    private Color UniqueColor(string name)
    {
        Color32 color;
        do
        {
            int red = _random.Next(1, 16);
            int green = _random.Next(16);
            int blue = _random.Next(16);
            color = new((byte)(red * 16), (byte)(green * 16), (byte)(blue * 16), 255);
        }
        while (!_colors.TryAdd(color, name));
        return color;
    }

    private void AddButtons(string name, RenderMode mode, Camera? camera)
    {
        var canvas = AddCanvas(New("Page", mode == RenderMode.ScreenCamera ? UILayer : 0, isRect: true), mode, camera);
        float unit = mode == RenderMode.World ? 1 / 40f : 1;
        if (mode == RenderMode.World) canvas.Transform.Position = RandomPosition();
        else if (_random.Next(3) == 0) canvas.Transform.Position = canvas.Transform.Position.WithZ(_random.Next(-2, 3));
        for (int i = _random.Next(1, 4); i > 0; i--)
        {
            var range = mode == RenderMode.World ? new(40) : new Vector2(200, 100);
            var position = new Vector2(_random.NextSingle() * 2 - 1, _random.NextSingle() * 2 - 1) * range;
            var size = new Vector2(_random.Next(60, 240), _random.Next(60, 200));
            var image = AddImage(canvas, $"{name}.{i}", position * unit, size * unit);
            image.Add<TouchRecorder>().Touched = _touched;
        }
    }

    private Canvas AddCanvas(SceneObject parent, RenderMode mode, Camera? camera)
    {
        var canvas = parent.Add<Canvas>();
        (canvas.Mode, canvas.Camera, canvas.SortingOrder) = (mode, camera, OrderFor(camera));
        parent.Add<CanvasRaycaster>();
        return canvas;
    }

    private SceneObject AddImage(Canvas canvas, string name, Vector2 position, Vector2 size)
    {
        var image = Objects.New(name, canvas.Transform, layoutRectangle: true);
        image.Layer = canvas.Object.Layer;
        ((LayoutRect)image.Transform).Set(new(0.5f), new(0.5f), position, size);
        image.Add<Image>().Color = UniqueColor(name);
        return image;
    }

    /// <summary>Adds an object that can be touched.</summary>
    /// <remarks>A solid object is part of the world. Other objects are randomly part of the world or the UI.</remarks>
    private SceneObject AddObject(string name, bool isSolid, Vector3 position)
    {
        bool isOnScreen = !isSolid && _random.Next(2) == 0;
        float unit = isOnScreen ? 1 : 1 / 40f;
        var target = New(name, isOnScreen ? UILayer : 0);
        target.Transform.Position = isOnScreen ? new(position.XY() * 40, MathF.Round(position.Z)) : position;
        var half = new Vector2(_random.Next(30, 100), _random.Next(30, 80)) * unit;
        target.Add<BoxCollider>().Size = new(half * 2, 0.01f);
        var material = new Material(Shader.Flat) { Color = UniqueColor(name), MainTexture = White };
        if (isSolid)
        {
            material.Queue = 2000;
            material.Set("_SourceBlend", 1);
            material.Set("_DestinationBlend", 0);
        }
        target.Add<MeshFilter>().SharedMesh = new Mesh
        {
            Vertices = [new(-half, 0), new(-half.X, half.Y, 0), new(half, 0), new(half.X, -half.Y, 0)], Uv = [default, new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3]
        };
        var renderer = target.Add<MeshRenderer>();
        renderer.SharedMaterials = [material];
        renderer.SortingOrder = OrderFor(isOnScreen ? _uiCamera : _worldCamera);
        var recorder = target.Add<TouchRecorder>();
        recorder.Touched = _touched;
        new TappableComponent(recorder).RegisterTouchComponent((TouchPriority)_random.Next(13));
        return target;
    }

    private static Texture White
    {
        get
        {
            var texture = new Texture(1, 1);
            texture.Pixels.Fill(new Color32(255, 255, 255, 255));
            return texture;
        }
    }
}
