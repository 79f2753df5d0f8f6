using System.Diagnostics;
using Kestry;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Props;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;

namespace Bench;

/// <summary>A fully furnished room: how long it takes to load, and what it costs to drag a sofa through it.</summary>
public static class Furnishing
{
    private static readonly string[] s_itemIds =
    [
        "Furniture_Sofa_01", "Furniture_Armchair_01", "Furniture_Stool_01", "Furniture_SideTable_01", "Decor_DeskLamp_02", "Decor_Globe", "Decor_Plant_01", "Decor_PlushiePigasus", "Decor_Towerstack", "Decor_FruitBowl"
    ];

    [Measure]
    public static void Room_with_60_items()
    {
        var driver = new Driver();
        driver.StartIn("CrystalLumenhall");
        var room = CoreServices.Get<IDollhousePropService>()!;
        for (int i = 0; i < 60; i++)
        {
            var id = s_itemIds[i % s_itemIds.Length];
            var item = room.Bring(id, AssetReference.To("Room/Items/" + id), isUnique: false);
            item.Transform.Position = new(i % 12 - 5.5f, 0, i / 12 + 0.5f);
        }
        driver.Step(60);
        driver.EnterDirectly("SaltmereBay");
        Measurements.Report("furniture: travel to a room with 60 items", Travel.TravelTo(driver, "CrystalLumenhall"), "ms", 1500);

        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        driver.Step(60);
        var (idle, _) = Measurements.Time(static () => FrameLoop.Step(1 / 60f));
        var sofa = Array.Find(Objects.FindActive<EditModeProp>(), static prop => prop.Id == "Furniture_Sofa_01")!;
        var position = Camera.Main!.WorldToScreen(sofa.Get<Collider>()!.Bounds.Center).XY();
        sofa.SimulateOnTouchBegan(new(0, position, default, 0, 1, TouchPhase.Began));
        int frame = 0;
        var (dragging, bytes) = Measurements.Time(() =>
        {
            var finger = position + new Vector2(frame++ % 100, 0);
            sofa.SimulateOnTouchMoved(new(0, finger, default, 0, 1, TouchPhase.Moved));
            FrameLoop.Step(1 / 60f);
        });
        Measurements.Report("furniture: drag with 60 items", dragging - idle, "ms", 0.3);
        Measurements.Report("furniture: drag with 60 items, allocated", bytes, "bytes", 0);
    }

    /// <summary>Drags a toy across rows of furniture, most of which is hidden behind the next row.</summary>
    [Measure]
    public static void Toy_in_a_full_room()
    {
        string[] rows = ["Furniture_Plant_01", "Furniture_Sofa_02", "Furniture_SideTable_01", "Furniture_Sofa_01", "Furniture_CoffeeTable_01", "Furniture_Credenza_01", "Furniture_DiningTable_01"];
        var driver = new Driver();
        driver.StartIn("CrystalLumenhall");
        CoreServices.Get<IDollhouseService>()!.SetStatus(true);
        for (int i = 0; i < 5 * rows.Length; i++) Bring(rows[i / 5], new(i % 5 * 2.1f - 4.2f, 0, i / 5 * 0.7f + 0.8f));
        var proxy = Bring("Decor_Globe", new(0, 0, 0.4f));
        driver.Step(60);
        var toy = proxy.Prop!;
        var start = Camera.Main!.WorldToScreen(toy.Get<Collider>()!.Bounds.Center).XY();
        toy.SimulateOnTouchBegan(new(0, start, default, 0, 1, TouchPhase.Began));
        var samples = new List<double>();
        var (width, height) = (Display.Main.RenderingSize.X, Display.Main.RenderingSize.Y);
        for (int frame = 0; frame < Measurements.Times(1000); frame++)
        {
            var finger = new Vector2(frame % 100 / 100f * width, (0.3f + frame / 100 * 0.05f) * height);
            long before = Stopwatch.GetTimestamp();
            toy.SimulateOnTouchMoved(new(0, finger, default, 0, 1, TouchPhase.Moved));
            FrameLoop.Step(1 / 60f);
            samples.Add(Stopwatch.GetElapsedTime(before).TotalMilliseconds);
        }
        samples.Sort();
        Measurements.Report("furniture: drag a toy in a full room, slowest tenth", samples.TakeLast(Math.Max(1, samples.Count / 10)).Average(), "ms", 5);
    }

    private static EditModePropProxy Bring(string id, Vector3 position)
    {
        var proxy = CoreServices.Get<IDollhousePropService>()!.Bring(id, AssetReference.To("Room/Items/" + id), isUnique: false);
        proxy.Transform.Position = position;
        return proxy;
    }

    [Measure]
    public static void Tray_with_60_paints()
    {
        FrameLoop.BecomeMainThread();
        var driver = new Driver();
        Kestry.Configurations.DataServerClient.IsOffline = true;
        Resources.Create<InventoryInitializer>().Initialize();
        CoreServices.Set<ITrayIconOrderService>(new TrayIconOrderService());
        var inventory = CoreServices.Get<IInventoryService>()!;
        inventory.Redeem(inventory.GetCollection("Texture"), inventory.GetPack("CLLRPaintTray")!);
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        var template = Resources.Load<KUICarousel>("Interface/RoomTray")!;
        var paints = Resources.Load<KUICarouselSettings>("Interface/Trays/Texture")!;
        KUICarousel? tray = null;
        var (opened, _) = Measurements.Time(() =>
        {
            tray = Objects.Copy(template, canvas.Transform);
            tray.Settings = paints;
            tray.Show(snap: true);
            // The images in the tray are not measured, because they are loaded later.
            Canvas.UpdateAll();
        }, cleanUp: () =>
        {
            driver.Step(2);
            Objects.DestroyNow(tray!.Object);
        });
        Measurements.Report("furniture: opening a tray with 60 paints", opened, "ms", 8);
    }
}
