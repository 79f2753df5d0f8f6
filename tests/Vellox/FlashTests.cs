using Desktop;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Draws and measures everything that could flash. More than three flashes in a second can cause seizures. Effects that
/// are added to the content later are measured, too.
/// </summary>
public sealed class FlashTests : IDisposable
{
    private const float MaxFlashes = 3;
    // As on a monitor: with fewer frames per second, fast movements seem to flash less.
    private const float FrameTime = 1 / 60f;
    private const int FramesBetweenTaps = 8;                 // a child drums with both hands

    private readonly Play _play = new();
    private readonly Texture _frame = new();
    private Window _window;
    private FlashMeter _meter = new();

    public FlashTests()
    {
        Quality.Set(0);
        _window = OpenWindow(480, 360);
    }

    private static Window OpenWindow(int width, int height)
    {
        var window = new Window(width, height, "Flashes", isHidden: true);
        // Otherwise, the game would first measure for a minute how fast it is.
        Device.GraphicsCard = null;
        FrameLoop.Draw = null;                               // draws only what is measured
        return window;
    }

    public void Dispose()
    {
        _window.Dispose();
        _play.Dispose();
    }

    private void Measure(Func<bool> until, float seconds = 30)
    {
        FrameLoop.Draw = _window.Painter.Draw;
        _play.StepUntil(() =>
        {
            _window.Painter.Read(null, _frame);
            _meter.Add(_frame, Clock.UnscaledTime);
            return until();
        }, seconds, FrameTime);
        FrameLoop.Draw = null;
    }

    private void Measure(float seconds)
    {
        double end = Clock.UnscaledTime + seconds;
        Measure(() => Clock.UnscaledTime >= end, seconds + 1);
    }

    // ---- Single effects ----

    private static IEnumerable<SceneObject> LoadTemplates(IEnumerable<ContentFile> files) =>
        from file in files where file.Kind == ".template.json" select Resources.Load<SceneObject>(file.Path)!;

    [Fact]
    public void Tapped_props_do_not_flash()
    {
        using var audio = new AudioService();                // the music box only moves while it plays
        CoreServices.Set<IAudioService>(audio);
        _ = AudioManager.Instance;
        var props = LoadTemplates(Files.Below("Props")).Where(static prop => prop.Get<Prop>() is not null);
        Assert.Empty(FindFlashing(
            props, CreateOutdoorCamera(), static prop => prop.Get<Prop>()!.OnTouchBegan(default), FramesBetweenTaps));
    }

    /// <summary>Characters are measured from the distance at which they appear outdoors.</summary>
    /// <remarks>From nearby, every movement of a face would count as flashing.</remarks>
    [Theory, InlineData(false), InlineData(true)]
    public void Tapped_furniture_does_not_flash(bool isCharacter)
    {
        var room = new DollhouseService();
        CoreServices.Set<IDollhouseService>(room);
        room.SetStatus(true);
        var items = LoadTemplates(Files.Below("Room/Items"));
        var furniture = items.Where(item => item.Get<EditModeProp>() is ICharacterFigure == isCharacter);
        var camera = isCharacter ? CreateOutdoorCamera() : CreateCamera(distance: 5, pitch: 14.3f);
        Assert.Empty(FindFlashing(furniture, camera, static item =>
        {
            var prop = item.Get<EditModeProp>()!;
            prop.OnTouchBegan(default);
            prop.OnTouchEnded(new TouchEvent { Phase = TouchPhase.Ended });
        }, framesBetweenStarts: 36));                        // the room ignores faster taps
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Particles_do_not_flash(bool isOnScreen)
    {
        var particles = LoadTemplates(Files.All)
            .SelectMany(static template => template.AllInChildren<ParticleSystem>(inactive: true))
            .Select(static particles => particles.Object)
            .Where(particles => particles.Layer != 0 == isOnScreen);
        var camera = isOnScreen ? CreateCamera(distance: 600, pitch: 0) : CreateOutdoorCamera();
        (camera.Orthographic, camera.OrthographicSize) = (isOnScreen, 384);
        Assert.Empty(FindFlashing(particles, camera, static particles => particles.Get<ParticleSystem>()!.Play()));
    }

    /// <summary>Measures each object for three seconds, as large as it appears in the game.</summary>
    /// <param name="start">Called at the beginning, and again whenever this number of frames has passed.</param>
    private List<string> FindFlashing(
        IEnumerable<SceneObject> templates,
        Camera camera,
        Action<SceneObject> start,
        int framesBetweenStarts = int.MaxValue)
    {
        Objects.New("Light").Add<SceneLighting>();
        var offset = camera.Transform.Position;
        List<string> flashing = [];
        foreach (var template in templates)
        {
            var copy = Objects.Copy(template, Vector3.Zero, Quaternion.Identity);
            copy.SetActive(true);
            _play.StepFor(0.5f);
            camera.Transform.Position = CenterOf(copy) + offset;
            _meter = new();
            int frames = 0;
            Measure(() =>
            {
                if (frames % framesBetweenStarts == 0) start(copy);
                return ++frames > 3 / FrameTime;
            });
            if (_meter.MaxFlashes > MaxFlashes) flashing.Add($"{template.Name}: {_meter.MaxFlashes} flashes in a second");
            Objects.Destroy(copy);
        }
        return flashing;
    }

    /// <summary>A camera like the one that follows the player character on a wide screen.</summary>
    private static Camera CreateOutdoorCamera()
    {
        var camera = CreateCamera(distance: 13, pitch: 30);
        camera.FieldOfView = 28;
        return camera;
    }

    private static Camera CreateCamera(float distance, float pitch)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.FieldOfView = 30;
        camera.Transform.Rotation = Maths.FromEuler(pitch, 0, 0);
        camera.Transform.Position = -camera.Transform.Forward * distance;
        return camera;
    }

    private static Vector3 CenterOf(SceneObject copy)
    {
        var parts = copy.AllInChildren<Renderer>().Where(static renderer => renderer is not ParticleSystem);
        var bounds = parts.Select(static renderer => renderer.WorldBounds)
            .DefaultIfEmpty(new(copy.Transform.Position, Vector3.Zero));
        return bounds.Aggregate(static (sum, part) => sum.Including(part)).Center;
    }

    // ---- Whole screens ----

    /// <summary>
    /// A gift is tapped with both hands from the beginning, or as soon as it shakes, or not at all. On a wide screen,
    /// the player character is larger. Brisa has the most contrast, with her white mane and scarf.
    /// </summary>
    /// <param name="start">
    /// When to start measuring, in seconds after the shimmer bar is full. Taps begin a moment later.
    /// </param>
    /// <param name="end">When to stop measuring. A gift that is not tapped is gone before.</param>
    [Theory, InlineData(true, 0, 4), InlineData(true, 4, 6), InlineData(false, 8, 20)]
    public void Gift_does_not_flash(bool isTapped, float start, float end)
    {
        _window.Dispose();
        _window = OpenWindow(480, 270);
        _play.StartIn("Beach", "Brisa");                      // this location takes half as long to draw as the town
        _play.StepFor(4);
        var gifts = CoreServices.Get<IShimmerPayoffService>()!;
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepUntil(() => gifts.IsPayoffRunning);
        _play.StepFor(start);
        int frames = 0;
        Measure(() =>
        {
            if (isTapped && frames > 20) TapWithBothHands(frames);
            return !gifts.IsPayoffRunning || ++frames * FrameTime >= end - start;
        });
        Assert.Equal(isTapped, Objects.Find("giftRevealParent") is not null);
        Assert.InRange(_meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    private static void TapWithBothHands(int frame)
    {
        int hand = frame / FramesBetweenTaps % 2;
        if (frame % FramesBetweenTaps == 0)
            Input.Devices.Touches[hand] = Display.Main.RenderingSize * new Vector2(0.35f + 0.3f * hand, 0.5f);
        else if (frame % FramesBetweenTaps == FramesBetweenTaps / 2)
            Input.Devices.Touches.Clear();
    }

    [Fact]
    public void Landing_page_and_map_do_not_flash()
    {
        _play.Start();
        int frames = 0;
        Measure(() =>
        {
            TapWithBothHands(frames);                        // on two of the friends
            return ++frames > 3 / FrameTime;
        });
        Input.Devices.Touches.Clear();
        _play.StepFor(1);                                    // a tap that follows sooner would count as drumming
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.OpenMap();
        // On the sea, so that the suggested location wobbles.
        _play.Hand.Tap(Display.Main.RenderingSize * new Vector2(0.1f, 0.5f));
        Measure(1.5f);
        Assert.InRange(_meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    [Fact]
    public void Loading_screens_do_not_flash()
    {
        _play.Start();
        _play.Tap("Play");
        Measure(static () => Game.ActiveStage is { IsLoaded: true } && !Game.IsCovered);
        foreach (var location in (string[])["Beach", "Garden", "NimbrelHeights", "CrystalLumenhall", "SaltmereBay"])
        {
            _play.OpenMap();
            _play.StepFor(1);
            _play.TapOnMap(location);
            Measure(() => Game.ActiveStage is { IsLoaded: true } stage && stage.Name == location && !Game.IsCovered);
        }
        Assert.InRange(_meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    [Fact]
    public void Room_and_its_trays_do_not_flash()
    {
        _play.Start();
        var inventory = CoreServices.Get<IInventoryService>()!;
        (string, string)[] packs =
        [
            ("Furniture", "CLLRFurnitureTray"),
            ("Decoration", "CLLRDecorTray"),
            ("Texture", "CLLRPaintTray")
        ];
        foreach (var (collection, pack) in packs)
            inventory.Redeem(inventory.GetCollection(collection), inventory.GetPack(pack)!);
        _play.EnterDirectly("CrystalLumenhall");
        foreach (var button in (string[])["Furniture", "Decorations", "Paints", "CloseButton", "EditButton"])
        {
            _play.Tap(button);
            Measure(1.5f);
        }
        Assert.InRange(_meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    [Fact]
    public void Flight_show_does_not_flash()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.EnterFlightShow();
        _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Length > 0);
        Measure(1);
        foreach (var figure in (string[])["Upper1", "Upper2", "Upper3"])
        {
            _play.Tap(figure);
            _play.StepFor(0.6f);
        }
        _play.Tap("Button");
        _play.StepUntil(static () => Objects.FindActive<TimerMeter>().Length > 0);
        Objects.Find("Audience")!.Get<ClipPlayer>()!.Play("Cheer");
        Measure(3);
        // Until the time for drawing is up.
        _play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Length > 0, seconds: 60);
        Measure(4);
        Assert.InRange(_meter.MaxFlashes, 0.5f, MaxFlashes);
    }
}
