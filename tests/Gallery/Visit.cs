using System.Globalization;
using Desktop;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Theatre;
using Kestry.Vellox.Progression;
using Place = Kestry.Vellox.Stages.Stage;
using PlaceView = Kestry.Vellox.Stages.StageView;

namespace Gallery;

/// <summary>
/// The whole game, visited by a made-up finger, and photographed. The script says what happens: "3" lets seconds pass, "tap=0.5,0.4" touches a
/// point of the screen as a part of its size, from the lower left, "tap=Play" a thing by its name, "hold=0.5,0.4" stays on it until "lift", "go=Beach"
/// travels there (the first way leads to the town: "go=SaltmereBay"), "stand=-12,3" puts the friend on that spot of the ground or, "stand=Guide", before a thing, "after=Guide" has it run after one from now on,
/// "back" strikes the key for it, "hide=PlaceControls" takes a thing away, "gift=Star" wins things by their ids, "photo" takes a picture, "weigh" tells how much memory it all takes. Three taps into the upper right corner and 12345 open the developers' panel.
/// </summary>
internal sealed class Visit(CommandLineOptions wishes, Window window)
{
    private const float Patience = 60;                       // seconds

    private readonly List<Texture> photos = [];
    private static SceneObject? leader;

    public Texture Play()
    {
        var player = Directory.CreateTempSubdirectory("visit-");
        try
        {
            App.UserFolder = player.FullName;
            WebHosts.Fallback = static _ => HostResponse.Unreachable;
            Kestry.Vellox.Features.Register();
            Kestry.StartHooks.Add();
            Kestry.Debugging.Dashboard.DashboardActivator.Allow("12345");
            Dice.Seed((int)wishes.Number("chance", 1));
            if (!wishes.Has("film")) Preferences.Set("Intro_WasShown", 1);
            if (!wishes.Has("new")) foreach (var lesson in (string[])["FtuxCompleted", "FtuxDollhouseCompleted", "MapNotification_CrystalLumenhall"]) Preferences.Set(lesson, 1);
            FrameLoop.Draw = null;                           // on the way there nobody looks
            Scene.LoadAsync("0");
            StepUntil(static () => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentView.Name: "LandingPage" });
            foreach (var word in wishes.Text("does", "photo").Split(' ', StringSplitOptions.RemoveEmptyEntries)) Do(word.Split('=', 2));
            return photos.Count == 1 ? photos[0] : Strip();
        }
        finally
        {
            App.Quit();
            FrameLoop.Step(0);
            player.Delete(recursive: true);
        }
    }

    private void Do(string[] word)
    {
        switch (word)
        {
            case ["photo"]: TakePhoto(); break;
            case ["lift"]: Lift(); break;
            case ["back"]:
                Input.Devices.Keys.Add(Key.Escape);
                FrameLoop.Step(1 / 60f);
                Input.Devices.Keys.Remove(Key.Escape);
                break;
            case ["weigh"]: Console.Out.WriteLine($"{Environment.WorkingSet >> 20} MB, {GC.GetTotalMemory(forceFullCollection: false) >> 20} of them objects"); break;
            case ["go", var place]: Go(place); break;
            case ["gift", var ids]: Win(ids.Split(',')); break;
            case ["hide", var name]: Objects.Find(name)?.SetActive(false); break;
            case ["tap", var what]:
                Press(what);
                Lift();
                break;
            case ["hold", var what]: Press(what); break;
            case ["stand", var where]: Stand(where.Contains(',') ? PointIn(where) : Before(Find(where).Transform.Position)); break;
            case ["after", var whom]: leader = Find(whom); break;
            default: StepFor(float.Parse(word[0], CultureInfo.InvariantCulture)); break;
        }
    }

    private void TakePhoto()
    {
        Quality.Set(Quality.Find(wishes.Text("level", "High")));
        FrameLoop.Draw = window.Painter.Draw;                // the eye gets used to it: some effects begin when they are first seen
        FrameLoop.Step(1 / 60f);
        FrameLoop.Draw = null;
        var photo = new Texture();
        window.Painter.Read(null, photo);
        photos.Add(photo);
    }

    private Texture Strip()
    {
        int columns = (int)wishes.Number("columns", 4), scale = (int)wishes.Number("shrink", 2);
        int width = photos[0].Width / scale, height = photos[0].Height / scale;
        var strip = new Texture(width * columns, height * ((photos.Count + columns - 1) / columns));
        for (int i = 0; i < photos.Count; i++)
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++) strip.Pixels[(strip.Height - height * (i / columns + 1) + y) * strip.Width + i % columns * width + x] = Average(photos[i], x * scale, y * scale, scale);
        return strip;
    }

    private static Color32 Average(Texture photo, int left, int low, int size)
    {
        int r = 0, g = 0, b = 0;
        for (int y = low; y < low + size; y++)
            foreach (var pixel in photo.Pixels.Slice(y * photo.Width + left, size)) (r, g, b) = (r + pixel.R, g + pixel.G, b + pixel.B);
        size *= size;
        return new((byte)(r / size), (byte)(g / size), (byte)(b / size), 255);
    }

    // ---- In the game ----

    private static void Go(string place)
    {
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is null) Tap("Play");
        else
        {
            Tap("MapButton");
            StepUntil(static () => FlowManager.Instance is { IsBusy: false, CurrentView.Name: "WorldMap" });
            StepFor(0.5f);
            Press(PointOf(Objects.Find("WorldMap")!.Transform.FindBelow(place)!.Object));
            Lift();
        }
        StepUntil(() => CoreServices.Get<ITheatreService>()?.ActiveStage is Place { IsLoaded: true } stage && stage.Name == place);
        StepUntil(static () => FlowManager.Instance is { IsBusy: false, CurrentView: PlaceView } && Scene.ByName("LoadingSea") is null);
    }

    /// <summary>A gift comes with these things in place of those whose turn it is.</summary>
    private static void Win(string[] ids)
    {
        var rewards = CoreServices.Get<IRewardsService>()!;
        var count = rewards.GetCounter(Shimmer.CounterID)!;
        count.Value = count.Threshold;
        var items = rewards.EarnedRewardsToItems.Values.Last();
        items.Clear();
        items.AddRange(ids.Select(static id => CoreServices.Get<IInventoryService>()!.CreateItem(id, 1)!));
    }

    private static void Tap(string what)
    {
        Press(what);
        Lift();
    }

    private static void Stand(Vector2 spot)
    {
        var friend = Place.GetActiveCharacter()!;
        Place.SetCharacterPosition(friend, new(spot.X, 0, spot.Y));
        StepFor(0.5f);                                       // until the zone has noticed
        Place.SnapToVirtualCamera(friend);
    }

    /// <summary>Copies of templates go by the template's name, too.</summary>
    private static SceneObject Find(string name) => Objects.Find(name) ?? Objects.Find($"{name}(Clone)") ?? throw new KeyNotFoundException($"no active object is called \"{name}\"");

    private static Vector2 Before(Vector3 thing) => new(thing.X, thing.Z - 1.3f);

    private static Vector2 PointIn(string words) =>
        words.Split(',') is [var x, var y] ? new(float.Parse(x, CultureInfo.InvariantCulture), float.Parse(y, CultureInfo.InvariantCulture)) : throw new FormatException($"\"{words}\" is no point");

    private static void Press(string what)
    {
        Press(what.Contains(',') ? PointIn(what) * Display.Main.RenderingSize
            : PointOf(Find(what)));
    }

    private static Vector2 PointOf(SceneObject thing) => ScreenBounds.Of(thing)?.Middle ?? throw new InvalidOperationException($"no camera sees \"{thing.Name}\"");

    private static void Press(Vector2 point)
    {
        Input.Devices.Touches[0] = point;
        FrameLoop.Step(1 / 60f);
    }

    private static void Lift()
    {
        Input.Devices.Touches.Clear();
        FrameLoop.Step(1 / 60f);
    }

    private static void StepFor(float seconds)
    {
        for (float time = 0; time < seconds; time += 1 / 60f)
        {
            if (leader != null) Place.GetActiveCharacter()?.GetCachedComponent<ICharacterNavigator>()?.SetDestination(leader.Transform.Position, overrideControlLock: false);
            FrameLoop.Step(1 / 60f);
        }
    }

    private static void StepUntil(Func<bool> isSo)
    {
        for (float time = 0; !isSo(); time += 1 / 30f)
            if (time < Patience) FrameLoop.Step(1 / 30f);
            else throw new TimeoutException("the game does not come as far as the script wants");
    }
}
