using Desktop;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Draws and measures everything that could flash. More than three flashes in a second can cause seizures. Effects that are added to the content later are
/// measured, too.
/// </summary>
public sealed class FlashTests : IDisposable
{
    private const float MaxFlashes = 3;
    private const int PartsPerSide = 3;

    private readonly Play play = new();
    private readonly Texture frame = new();
    private Window window = new(480, 360, "Flashes", isHidden: true);
    private FlashMeter meter = new();
    private float frameTime = 1 / 30f;

    public FlashTests()
    {
        Quality.Set(0);
        Device.GraphicsCard = null;                          // otherwise, the game would first measure how fast it is
        FrameLoop.Draw = null;                               // draws only what is measured
    }

    public void Dispose()
    {
        window.Dispose();
        play.Dispose();
    }

    private void Measure(Func<bool> until, float seconds = 30)
    {
        FrameLoop.Draw = window.Painter.Draw;
        play.StepUntil(() =>
        {
            window.Painter.Read(null, frame);
            meter.Add(frame, Clock.UnscaledTime);
            return until();
        }, seconds, frameTime);
        FrameLoop.Draw = null;
    }

    private void Measure(float seconds)
    {
        double end = Clock.UnscaledTime + seconds;
        Measure(() => Clock.UnscaledTime >= end, seconds + 1);
    }

    // ---- Single effects ----

    private static IEnumerable<SceneObject> LoadTemplates(IEnumerable<ContentFile> files) => files.Where(static file => file.Kind == ".template.json").Select(static file => Resources.Load<SceneObject>(file.Path)!);

    [Fact]
    public void Tapped_props_do_not_flash()
    {
        var props = LoadTemplates(Files.Below("Props")).Where(static prop => prop.Get<Prop>() is not null);
        Assert.Empty(FindFlashing(props, isOnScreen: false, static prop => prop.Get<Prop>()!.OnTouchBegan(default)));
    }

    [Fact]
    public void Tapped_furniture_does_not_flash()
    {
        var room = new DollhouseService();
        CoreServices.Set<IDollhouseService>(room);
        room.SetStatus(true);
        var furniture = LoadTemplates(Files.Below("Room/Items"));
        Assert.Empty(FindFlashing(furniture, isOnScreen: false, static item =>
        {
            var prop = item.Get<EditModeProp>()!;
            prop.OnTouchBegan(default);
            prop.OnTouchEnded(new TouchEvent { Phase = TouchPhase.Ended });
        }));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Particles_do_not_flash(bool isOnScreen)
    {
        var particles = LoadTemplates(Files.All)
            .SelectMany(static template => template.AllInChildren<ParticleSystem>(inactive: true)).Select(static particles => particles.Object).Where(particles => particles.Layer != 0 == isOnScreen);
        Assert.Empty(FindFlashing(particles, isOnScreen, static particles => particles.Get<ParticleSystem>()!.Play()));
    }

    /// <summary>
    /// Measures nine copies at a time. Each has a camera of its own and fills a ninth of the image, which is as much as the eyes see sharply in the game.
    /// </summary>
    private List<string> FindFlashing(IEnumerable<SceneObject> templates, bool isOnScreen, Action<SceneObject> start)
    {
        Objects.New("Light").Add<SceneLighting>();
        var cameras = Enumerable.Range(0, PartsPerSide * PartsPerSide).Select(i => CreateCamera(i, isOnScreen)).ToArray();
        List<string> flashing = [];
        foreach (var chunk in templates.Chunk(cameras.Length))
        {
            var copies = chunk.Select(static (template, i) => Objects.Copy(template, new Vector3(i * 4000, 0, 0), Quaternion.Identity)).ToArray();
            foreach (var copy in copies) copy.SetActive(true);
            play.StepFor(0.5f);
            for (int i = 0; i < copies.Length; i++) cameras[i].Transform.Position = CenterOf(copies[i]) - cameras[i].Transform.Forward * (isOnScreen ? 600 : 16);
            meter = new();
            Measure(0.2f);
            foreach (var copy in copies) start(copy);
            Measure(3);
            if (meter.MaxFlashes > MaxFlashes) flashing.Add($"{chunk[(int)(meter.Position.X * PartsPerSide) + (int)(meter.Position.Y * PartsPerSide) * PartsPerSide].Name}: {meter.MaxFlashes} flashes in a second");
            foreach (var copy in copies) Objects.Destroy(copy);
        }
        return flashing;
    }

    private static Camera CreateCamera(int i, bool isOnScreen)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Viewport = new(i % PartsPerSide / (float)PartsPerSide, i / PartsPerSide / (float)PartsPerSide, 1f / PartsPerSide, 1f / PartsPerSide);
        (camera.Orthographic, camera.OrthographicSize) = (isOnScreen, 384f / PartsPerSide);
        camera.FieldOfView = 2 * MathF.Atan(MathF.Tan(15 * Maths.ToRadians) / PartsPerSide) * Maths.ToDegrees;
        camera.Transform.Rotation = Maths.FromEuler(isOnScreen ? 0 : 30, 0, 0);
        return camera;
    }

    private static Vector3 CenterOf(SceneObject copy) => copy.AllInChildren<Renderer>().Where(static renderer => renderer is not ParticleSystem).Select(static renderer => renderer.WorldBounds)
        .DefaultIfEmpty(new(copy.Transform.Position, Vector3.Zero)).Aggregate(static (sum, bounds) => sum.Including(bounds)).Center;

    // ---- Whole screens ----

    /// <summary>
    /// A gift is tapped with both hands from the beginning, or as soon as it shakes, or not at all. On a wide screen, the player character is larger. Brisa has
    /// the most contrast, with her white mane and scarf.
    /// </summary>
    /// <param name="start">When to start measuring, in seconds after the shimmer bar is full. Taps begin a moment later.</param>
    /// <param name="end">When to stop measuring. A gift that is not tapped is gone before.</param>
    [Theory, InlineData(true, 0, 4), InlineData(true, 4, 6), InlineData(false, 8, 20)]
    public void Gift_does_not_flash(bool isTapped, float start, float end)
    {
        window.Dispose();
        window = new(480, 270, "Flashes", isHidden: true);
        frameTime = 1 / 60f;                                 // with 30 frames per second, fast movements seem to flash less than they do on a monitor
        play.StartIn("SaltmereBay", "Brisa");
        play.StepFor(4);
        var gifts = CoreServices.Get<IShimmerPayoffService>()!;
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        play.StepUntil(() => gifts.IsPayoffRunning);
        play.StepFor(start);
        int frames = 0;
        Measure(() =>
        {
            if (isTapped && frames > 20) TapWithBothHands(frames);
            return !gifts.IsPayoffRunning || ++frames * frameTime >= end - start;
        });
        Assert.Equal(isTapped, Objects.Find("giftRevealParent") is not null);
        Assert.InRange(meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    /// <summary>Eight taps a second.</summary>
    private static void TapWithBothHands(int frame)
    {
        int hand = frame / 8 % 2;
        if (frame % 8 == 0) Input.Devices.Touches[hand] = Display.Main.RenderingSize * new Vector2(0.35f + 0.3f * hand, 0.5f);
        else if (frame % 8 == 4) Input.Devices.Touches.Clear();
    }

    [Fact]
    public void Loading_screens_do_not_flash()
    {
        play.Start();
        play.Tap("Play");
        Measure(static () => Game.ActiveStage is { IsLoaded: true } && !Game.IsCovered);
        foreach (var location in (string[])["Beach", "Garden", "NimbrelHeights", "CrystalLumenhall", "SaltmereBay"])
        {
            play.OpenMap();
            play.StepFor(1);
            play.TapOnMap(location);
            Measure(() => Game.ActiveStage is { IsLoaded: true } stage && stage.Name == location && !Game.IsCovered);
        }
        Assert.InRange(meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    [Fact]
    public void Room_and_its_trays_do_not_flash()
    {
        play.Start();
        var inventory = CoreServices.Get<IInventoryService>()!;
        foreach (var (collection, pack) in new[] { ("Furniture", "CLLRFurnitureTray"), ("Decoration", "CLLRDecorTray"), ("Texture", "CLLRPaintTray") }) inventory.Redeem(inventory.GetCollection(collection), inventory.GetPack(pack)!);
        play.EnterDirectly("CrystalLumenhall");
        foreach (var button in (string[])["Furniture", "Decorations", "Paints", "CloseButton", "EditButton"])
        {
            play.Tap(button);
            Measure(1.5f);
        }
        Assert.InRange(meter.MaxFlashes, 0.5f, MaxFlashes);
    }

    [Fact]
    public void Flight_show_does_not_flash()
    {
        play.StartIn("SaltmereBay", "Tansy");
        Stage.SetCharacterPosition(Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Length > 0);
        Measure(1);
        foreach (var figure in (string[])["Upper1", "Upper2", "Upper3"])
        {
            play.Tap(figure);
            play.StepFor(0.6f);
        }
        play.Tap("Button");
        play.StepUntil(static () => Objects.FindActive<TimerMeter>().Length > 0);
        Objects.Find("Audience")!.Get<ClipPlayer>()!.Play("Cheer");
        Measure(3);
        play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Length > 0, seconds: 60);                // until the time for drawing is up
        Measure(4);
        Assert.InRange(meter.MaxFlashes, 0.5f, MaxFlashes);
    }
}
