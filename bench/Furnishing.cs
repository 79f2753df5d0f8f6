using System.Diagnostics;
using Kestry;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.LoadingScreens;
using Kestry.Theatre;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;
using Stage = Kestry.Vellox.Stages.Stage;

namespace Bench;

/// <summary>A room full of things: how long the child waits for it, and what it costs to carry a sofa through it.</summary>
public static class Furnishing
{
    private static readonly string[] things =
    [
        "Furniture_Sofa_01", "Furniture_Armchair_01", "Furniture_Stool_01", "Furniture_SideTable_01", "Decor_DeskLamp_02", "Decor_Globe", "Decor_Plant_01", "Decor_PlushiePigasus", "Decor_Towerstack", "Decor_FruitBowl"
    ];

    [Measure]
    public static void Sixty_things()
    {
        Game.Start();
        Go("GO_TO_CRYSTALLUMENHALL_STAGE", "CrystalLumenhall");
        var room = CoreServices.Get<IDollhousePropService>()!;
        for (int i = 0; i < 60; i++) room.Bring(things[i % things.Length], AssetReference.To("Room/Items/" + things[i % things.Length]), isUnique: false).Transform.Position = new(i % 12 - 5.5f, 0, i / 12 + 0.5f);
        Step(60);
        Go("GO_TO_SALTMERE_BAY", "SaltmereBay");
        Measurements.Report("into a room with 60 things: work", Go("GO_TO_CRYSTALLUMENHALL_STAGE", "CrystalLumenhall"), "ms", 1500);

        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        Step(60);
        var (resting, _) = Measurements.Time(static () => FrameLoop.Step(1 / 60f));
        var sofa = Array.Find(Objects.FindActive<EditModeProp>(), static thing => thing.Id == "Furniture_Sofa_01")!;
        var place = Camera.Main!.WorldToScreen(sofa.Get<Collider>()!.Bounds.Center).XY();
        sofa.SimulateOnTouchBegan(new(0, place, default, 0, 1, TouchPhase.Began));
        int frame = 0;
        var (held, garbage) = Measurements.Time(() =>
        {
            sofa.SimulateOnTouchMoved(new(0, place + new Vector2(frame++ % 100, 0), default, 0, 1, TouchPhase.Moved));
            FrameLoop.Step(1 / 60f);
        });
        Measurements.Report("a sofa carried among 60 things", held - resting, "ms", 0.3);
        Measurements.Report("garbage of that frame", garbage, "bytes", 0);
    }

    [Measure]
    public static void Tray_of_sixty_paints()
    {
        FrameLoop.BecomeMainThread();
        FrameLoop.WaitsForWork = true;
        KnownTypes.Add(typeof(StartHooks).Assembly, typeof(Kestry.Vellox.Features).Assembly);
        Kestry.Configurations.DataServerClient.IsOffline = true;
        Resources.Create<InventoryInitializer>().Initialize();
        CoreServices.Set<ITrayIconOrderService>(new TrayIconOrderService());
        var inventory = CoreServices.Get<IInventoryService>()!;
        inventory.Redeem(inventory.GetCollection("Texture"), inventory.GetPack("CLLRPaintTray")!);
        var screen = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        screen.Mode = RenderMode.ScreenOverlay;
        var template = Resources.Load<KUICarousel>("Interface/RoomTray")!;
        var paints = Resources.Load<KUICarouselSettings>("Interface/Trays/Texture")!;
        KUICarousel? tray = null;
        var (opened, _) = Measurements.Time(() =>
        {
            tray = Objects.Copy(template, screen.Transform);
            tray.Settings = paints;
            tray.Show(snap: true);
            Canvas.UpdateAll();                              // its pictures come later
        }, after: () =>
        {
            Step(2);
            Objects.DestroyNow(tray!.Object);
        });
        Measurements.Report("a tray with 60 paints opened", opened, "ms", 8);
    }

    /// <summary>Milliseconds that the frames on the way took.</summary>
    private static double Go(string action, string place)
    {
        Measurements.StepUntil(static () => CoreServices.Get<ILoadingScreensService>() is not { IsScreenUp: true });
        long begin = Stopwatch.GetTimestamp();
        Journey.Begin(action, null);
        Measurements.StepUntil(() => CoreServices.Get<ITheatreService>()?.ActiveStage is Stage { IsLoaded: true } stage && stage.Name == place && !FlowManager.Instance.IsBusy);
        return Stopwatch.GetElapsedTime(begin).TotalMilliseconds;
    }

    private static void Step(int frames)
    {
        for (int i = 0; i < frames; i++) FrameLoop.Step(1 / 60f);
    }
}
