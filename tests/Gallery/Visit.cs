using System.Globalization;
using Desktop;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.Localization;
using Kestry.Rewards;
using Kestry.Theatre;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Voiceovers;
using GameStage = Kestry.Vellox.Stages.Stage;
using GameStageView = Kestry.Vellox.Stages.StageView;

namespace Gallery;

/// <summary>A mistake in the steps of a <see cref="Visit"/>.</summary>
internal sealed class StepException(string message) : Exception(message);

/// <summary>
/// Plays the game with simulated touches, and takes screenshots. The option "--does" is a list of steps:
/// <list type="bullet">
/// <item>"3" waits for three seconds.</item>
/// <item>"tap=Play" taps an object.</item>
/// <item>"tap=0.5,0.4" taps a position, as fractions of the screen from its lower left corner.</item>
/// <item>"hold=..." touches an object or a position until "lift".</item>
/// <item>"go=Beach" travels to a location. The first trip leads through the town.</item>
/// <item>"stand=-12,3" moves the character to a position on the ground, "stand=Guide" in front of an object.</item>
/// <item>"after=Guide" makes the character follow an object from now on.</item>
/// <item>"back" presses the back key.</item>
/// <item>"hide=Controls" hides an object.</item>
/// <item>"gift=Decor_Globe,..." earns a gift with these items.</item>
/// <item>"film=2" takes screenshots for two seconds, to judge an animation. The option "--rate" sets their number per
/// second, by default 20.</item>
/// <item>"close=3" moves the camera to a distance of three metres from the character in all later screenshots.</item>
/// <item>"photo" takes a screenshot. "weigh" prints the memory usage.</item>
/// <item>"record" records the sound from now on, if the file is a .wav file.</item>
/// <item>"play=60" plays like a busy child for a minute, while others speak.</item>
/// </list>
/// Three taps in the upper right corner and the code 12345 open the developers' panel.
/// </summary>
internal sealed class Visit(CommandLine options, Window window, string file)
{
    private readonly List<Texture> _screenshots = [];
    private readonly Random _random = new(1);
    private readonly Driver _driver = new();
    private SoundRecorder? _recorder;
    private float _closeUpDistance;                         // 0: the camera is where the game has put it
    private SceneObject? _followedObject;

    /// <returns>The screenshots as one image. Null if there are none.</returns>
    public Texture? Play()
    {
        var userFolder = Directory.CreateTempSubdirectory("visit-");
        try
        {
            App.UserFolder = userFolder.FullName;
            Kestry.Debugging.Dashboard.DashboardActivator.Allow("12345");
            Dice.Seed((int)options.Number("--chance", 1));
            if (!options.Has("--intro")) Preferences.Set("Intro_WasShown", 1);
            if (!options.Has("--new")) Game.CompleteTutorials();
            FrameLoop.Draw = null;                           // no rendering until the first screenshot
            SoundDecoder.Register();
            _driver.Begin();
            _driver.AwaitView("LandingPage");
            if (options.Has("--language")) CoreServices.Get<ILocalizationService>()!.Locale = Locale.Parse(options.Text("--language", ""));
            var steps = options.Text("--does", "photo").Split(' ', StringSplitOptions.RemoveEmptyEntries);
            foreach (var step in steps) Execute(step.Split('=', 2));
            return _screenshots.Count switch { 0 => null, 1 => _screenshots[0], _ => Strip() };
        }
        finally
        {
            FrameLoop.Draw = null;
            _recorder?.Dispose();
            App.Quit();
            FrameLoop.Step(0);
            userFolder.Delete(recursive: true);
        }
    }

    private void Execute(string[] step)
    {
        switch (step)
        {
            case ["photo"]: TakeScreenshot(); break;
            case ["film", var seconds]: TakeScreenshots(ParseNumber(seconds)); break;
            case ["close", var distance]: _closeUpDistance = ParseNumber(distance); break;
            case ["lift"]: _driver.Hand.Lift(); break;
            case ["back"]: _driver.Hand.PressKey(Key.Escape); break;
            case ["weigh"]:
                long managedMegabytes = GC.GetTotalMemory(forceFullCollection: false) >> 20;
                Console.Out.WriteLine($"{Environment.WorkingSet >> 20} MB, {managedMegabytes} MB of them on the managed heap");
                break;
            case ["record"]:
                _recorder = new(file);
                FrameLoop.Draw = _recorder.Record;
                break;
            case ["play", var seconds]: PlayFor(ParseNumber(seconds)); break;
            case ["go", var location]: TravelTo(location); break;
            case ["gift", var ids]: EarnGift(ids.Split(',')); break;
            case ["hide", var name]: Find(name).SetActive(false); break;
            case ["tap", var target]:
                _driver.Press(ScreenPosition(target));
                _driver.Hand.Lift();
                break;
            case ["hold", var target]: _driver.Press(ScreenPosition(target)); break;
            case ["stand", var target]:
                bool isPosition = target.Contains(',');
                MoveCharacter(isPosition ? ParsePosition(target) : InFrontOf(Find(target).Transform.Position));
                break;
            case ["after", var name]: _followedObject = Find(name); break;
            default: StepFor(ParseNumber(string.Join('=', step))); break;
        }
    }

    private void TakeScreenshot()
    {
        Quality.Set(Quality.Find(options.Text("--quality", "High")));
        FrameLoop.Draw = Draw;                               // some effects only start when they are rendered
        FrameLoop.Step(1 / 60f);
        FrameLoop.Draw = _recorder is null ? null : _recorder.Record;
        var screenshot = new Texture();
        window.Painter.Read(null, screenshot);
        _screenshots.Add(screenshot);
    }

    private void TakeScreenshots(float seconds)
    {
        int framesPerScreenshot = Math.Max(1, (int)MathF.Round(60 / options.Number("--rate", 20)));
        for (int frame = 0; frame < seconds * 60; frame++)
            if (frame % framesPerScreenshot == 0) TakeScreenshot();
            else FrameLoop.Step(1 / 60f);
    }

    private void Draw()
    {
        if (_closeUpDistance == 0
            || Camera.Main?.Transform is not { } camera
            || GameStage.GetActiveCharacter()?.SceneObject?.Transform is not { } character)
        {
            window.Painter.Draw();
            return;
        }
        var position = camera.Position;
        camera.Position = character.Position + new Vector3(0, 0.65f, 0) - camera.Forward * _closeUpDistance;
        window.Painter.Draw();
        camera.Position = position;
    }

    private Texture Strip()
    {
        int columns = (int)options.Number("--columns", 4), scale = (int)options.Number("--shrink", 2);
        int width = _screenshots[0].Width / scale, height = _screenshots[0].Height / scale;
        var strip = new Texture(width * columns, height * ((_screenshots.Count + columns - 1) / columns));
        for (int i = 0; i < _screenshots.Count; i++)
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++)
                {
                    int row = strip.Height - height * (i / columns + 1) + y;
                    var color = Average(_screenshots[i], x * scale, y * scale, scale);
                    strip.Pixels[row * strip.Width + i % columns * width + x] = color;
                }
        return strip;
    }

    private static Color32 Average(Texture screenshot, int left, int bottom, int size)
    {
        int r = 0, g = 0, b = 0;
        for (int y = bottom; y < bottom + size; y++)
            foreach (var pixel in screenshot.Pixels.Slice(y * screenshot.Width + left, size))
            {
                r += pixel.R;
                g += pixel.G;
                b += pixel.B;
            }
        size *= size;
        return new((byte)(r / size), (byte)(g / size), (byte)(b / size), 255);
    }

    // ---- In the game ----

    private void TravelTo(string location)
    {
        if (Kestry.Vellox.Locations.LocationInfo.ByName(location) is null) throw new StepException($"There is no location \"{location}\".");
        if (Game.ActiveStage is null) _driver.EnterTown();
        if (!Game.IsIn(location)) _driver.Travel(location);
    }

    /// <summary>
    /// Walks from one prop to the next and taps it. While nobody speaks, plays any voiceover of the game, so that a
    /// short recording contains a lot of speech.
    /// </summary>
    private void PlayFor(float seconds)
    {
        var voiceovers = Files.All
            .Select(static file => file.Path)
            .Where(static path => path.StartsWith("Voices/VO_", StringComparison.Ordinal))
            .Distinct()
            .Order(StringComparer.Ordinal)
            .ToArray();
        for (double end = Clock.UnscaledTime + seconds; Clock.UnscaledTime < end;)
        {
            if (Objects.FindActive<Prop>() is { Length: > 0 } props)
            {
                var prop = props[_random.Next(props.Length)];
                Game.SendCharacter(prop.Transform.Position);
                StepFor(2);
                if (prop != null && ScreenBounds.Of(prop.Object)?.Middle is { } point) _driver.Hand.Tap(point);
            }
            StepFor(1);
            if (VoiceoverManager.Instance.IsPlaying) continue;
            var voiceover = voiceovers[_random.Next(voiceovers.Length)];
            VoiceoverManager.Instance.Play(Resources.Load<VoiceoverResource>(voiceover));
        }
    }

    /// <summary>Earns a gift that contains the given items, instead of those that would be next.</summary>
    private static void EarnGift(string[] ids)
    {
        var rewards = CoreServices.Get<IRewardsService>()!;
        var counter = rewards.GetCounter(Shimmer.CounterID)!;
        counter.Value = counter.Threshold;
        var items = rewards.EarnedRewardsToItems.Values.Last();
        items.Clear();
        items.AddRange(ids.Select(CreateItem));

        static IItem CreateItem(string id) => CoreServices.Get<IInventoryService>()!.CreateItem(id, 1)
            ?? throw new StepException($"There is no item \"{id}\".");
    }

    private void MoveCharacter(Vector2 position)
    {
        var character = GameStage.GetActiveCharacter()!;
        GameStage.SetCharacterPosition(character, new(position.X, 0, position.Y));
        StepFor(0.5f);                                       // until the camera zone has reacted
        GameStage.SnapToVirtualCamera(character);
    }

    /// <summary>Returns an active object by its name.</summary>
    /// <remarks>Copies of a template are also found by the name of the template.</remarks>
    private static SceneObject Find(string name) => Objects.Find(name)
        ?? Objects.Find($"{name}(Clone)")
        ?? throw new StepException($"There is no active object \"{name}\".");

    private static Vector2 InFrontOf(Vector3 target) => new(target.X, target.Z - 1.3f);

    private static Vector2 ParsePosition(string text) => text.Split(',') is [var x, var y]
        ? new(ParseNumber(x), ParseNumber(y))
        : throw new StepException($"\"{text}\" is not a position. Use the form \"0.5,0.4\".");

    private static float ParseNumber(string text)
    {
        if (float.TryParse(text, CultureInfo.InvariantCulture, out float number)) return number;
        throw new StepException($"\"{text}\" is neither a step nor a number. tests/Gallery/Visit.cs lists all steps.");
    }

    /// <param name="target">The name of an object, or fractions of the screen.</param>
    private static Vector2 ScreenPosition(string target)
    {
        if (target.Contains(',')) return ParsePosition(target) * Display.Main.RenderingSize;
        return ScreenBounds.Of(Find(target))?.Middle ?? throw new StepException($"No camera shows \"{target}\".");
    }

    private void StepFor(float seconds)
    {
        for (float time = 0; time < seconds; time += 1 / 60f)
        {
            if (_followedObject != null) Game.SendCharacter(_followedObject.Transform.Position);
            _driver.Step();
        }
    }
}
