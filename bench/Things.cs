using Kestry.TouchInput;
using Kestry.UI.Scrollers;
using Kestry.Vellox.Props;

namespace Bench;

/// <summary>Things to carry, and trays.</summary>
public static class Things
{
    /// <summary>A finger carries a crate over the town, which is there already.</summary>
    internal static void CarryThroughTown()
    {
        var crate = Objects.Find("SquareCrate2")!.Transform.Child(0).Object.Get<StackableNavMeshProp>()!;
        var grip = Camera.Main!.WorldToScreen(crate.Transform.Position + new Vector3(0, 0.35f, 0)).XY();
        Input.Devices.Touches[0] = grip;
        FrameLoop.Step(1 / 60f);
        int moves = 0;
        var (milliseconds, bytes) = Measurements.Time(() => crate.DraggableComponent.FingerMove(new(0, grip + new Vector2(3 * (moves++ % 100), 0), new(3, 0), 1 / 60f, 1, TouchPhase.Moved)), times: 1000);
        Measurements.Report("things: a crate is carried over the town", milliseconds, "ms", 0.1);
        Measurements.Report("things: garbage of that move", bytes, "bytes", 1);
        Input.Devices.Touches.Clear();
        FrameLoop.Step(1 / 60f);
    }

    /// <summary>Wherever one looks, something stands there.</summary>
    [Measure]
    public static void No_room()
    {
        KnownTypes.Add(typeof(TouchManager).Assembly, typeof(Prop).Assembly);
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
        Measurements.Report("things: a search in vain for a free spot", Measurements.Time(() =>
        {
            prop.OnTouchBegan(default);
            prop.OnTouchMoved(default);
            prop.OnTouchEnded(default);
        }).Milliseconds, "ms", 5);
    }

    /// <summary>200 items in ten containers, which a finger pulls to and fro.</summary>
    [Measure]
    public static void Tray()
    {
        KnownTypes.Add(typeof(TouchManager).Assembly, typeof(Prop).Assembly);
        _ = TouchManager.Instance;
        var load = Scene.LoadAsync("Trays");
        Measurements.StepUntil(() => load.IsDone);
        Objects.Find("Example")!.SetActive(false);           // it writes down what happens, and the names roll on: their own affair
        Objects.FindFirst<Kestry.UI.Components.Text.Credits>()!.Object.SetActive(false);
        var list = Objects.Find("Tray")!.Get<ScrollItemController>()!;
        var toys = list.ScrollData!;
        for (int i = toys.ComponentList.Count, kinds = i; i < 200; i++) Objects.Copy(toys.Transform.Child(i % kinds).Object, toys.Transform).Name = $"Toy{i:000}";
        list.ScrollData = toys;
        FrameLoop.Step(1 / 60f);
        int frame = 0;
        var middle = Display.Main.RenderingSize * new Vector2(0.5f, 0.1f);
        double still = Measurements.Time(static () => FrameLoop.Step(1 / 60f), times: 500).Milliseconds;
        var (scrolling, bytes) = Measurements.Time(() =>
        {
            if (++frame % 30 == 0) Input.Devices.Touches.Clear();
            else Input.Devices.Touches[0] = middle + new Vector2((frame / 30 % 8 < 4 ? -12 : 12) * (frame % 30 - 15), 0);
            FrameLoop.Step(1 / 60f);
        }, times: 1000, warmUp: 500);
        Measurements.Report("things: a tray of 200 scrolls", scrolling - still, "ms", 0.2);
        Measurements.Report("things: garbage of such a frame", bytes, "bytes", 120);     // a toy that comes into sight can be touched from then on
    }
}
