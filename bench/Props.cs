using Kestry.TouchInput;
using Kestry.UI.Scrollers;
using Kestry.Vellox.Props;

namespace Bench;

/// <summary>Measures how long it takes to drag props and to scroll trays, and how much memory is allocated.</summary>
public static class Props
{
    /// <summary>Drags a crate through the town, which has to be loaded.</summary>
    internal static void DragThroughTown(Driver driver)
    {
        var crate = Objects.Find("SquareCrate2")!.Transform.Child(0).Object.Get<StackableNavMeshProp>()!;
        var touchPosition = Camera.Main!.WorldToScreen(crate.Transform.Position + new Vector3(0, 0.35f, 0)).XY();
        driver.Press(touchPosition);
        int moves = 0;
        var (milliseconds, bytes) = Measurements.Time(() =>
        {
            var finger = touchPosition + new Vector2(3 * (moves++ % 100), 0);
            crate.DraggableComponent.FingerMove(new(0, finger, new(3, 0), 1 / 60f, 1, TouchPhase.Moved));
        }, times: 1000);
        Measurements.Report("props: dragging a crate through town", milliseconds, "ms", 0.1);
        Measurements.Report("props: dragging a crate, allocated", bytes, "bytes", 1);
        driver.Hand.Lift();
    }

    /// <summary>Searches for a free position on a lawn that is completely covered by a hedge.</summary>
    [Measure]
    public static void Failed_placement()
    {
        var lawn = Objects.New("Lawn");
        lawn.Layer = Layers.Find("Terrain");
        lawn.Add<BoxCollider>().Size = new(60, 1, 60);
        lawn.Transform.Position = new(0, -0.5f, 0);
        lawn.Add<NavigationMesh>().Outline = [new(-30, -30), new(30, -30), new(30, 30), new(-30, 30)];
        Objects.New("Hedge").Add<BoxCollider>().Size = new(60, 1.5f, 60);
        var crate = Objects.Copy(Resources.Load<SceneObject>("Props/Crate")!);
        crate.SetActive(true);
        var prop = crate.Get<StackableNavMeshProp>()!;
        prop.Rigidbody!.Kinematic = true;
        FrameLoop.Step(1 / 60f);
        Measurements.Report("props: failed placement search", Measurements.Time(() =>
        {
            prop.OnTouchBegan(default);
            prop.OnTouchMoved(default);
            prop.OnTouchEnded(default);
        }).Milliseconds, "ms", 5);
    }

    /// <summary>Drags a tray with 200 items in ten containers back and forth.</summary>
    [Measure]
    public static void Scrolling_tray()
    {
        _ = TouchManager.Instance;
        new Driver().Load("Trays");
        // The example logs events, and the credits scroll. Both would be measured as well.
        Objects.Find("Example")!.SetActive(false);
        Objects.FindFirst<Kestry.UI.Components.Text.Credits>()!.Object.SetActive(false);
        var controller = Objects.Find("Tray")!.Get<ScrollItemController>()!;
        var items = controller.ScrollData!;
        int kinds = items.ComponentList.Count;
        for (int i = kinds; i < 200; i++)
        {
            var toy = Objects.Copy(items.Transform.Child(i % kinds).Object, items.Transform);
            toy.Name = $"Toy{i:000}";
        }
        controller.ScrollData = items;
        FrameLoop.Step(1 / 60f);
        int frame = 0;
        var center = Display.Main.RenderingSize * new Vector2(0.5f, 0.1f);
        double idle = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 500).Milliseconds;
        var (scrolling, bytes) = Measurements.Time(() =>
        {
            frame++;
            int movement = frame / 30 % 8 < 4 ? -12 : 12;
            if (frame % 30 == 0) Input.Devices.Touches.Clear();
            else Input.Devices.Touches[0] = center + new Vector2(movement * (frame % 30 - 15), 0);
            FrameLoop.Step(1 / 60f);
        }, times: 1000, warmUp: 500);
        Measurements.Report("tray: scrolling 200 items", scrolling - idle, "ms", 0.2);
        // Each item that scrolls into view is registered as a touch handler, which allocates memory.
        Measurements.Report("tray: scrolling 200 items, allocated", bytes, "bytes", 120);
    }
}
