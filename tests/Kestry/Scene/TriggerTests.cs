using Kestry.Triggers;
using Kestry.Triggers.Behaviours;

namespace Kestry.Tests.Stages;

public sealed class TriggerTests : IDisposable
{
    private const PointerTriggerEventFlags AllPointers = (PointerTriggerEventFlags)~0;

    private readonly Engine.TestCanvas _stage = new();
    private readonly List<string> _heard = [];

    public void Dispose() => _stage.Dispose();

    private string Heard()
    {
        var heard = string.Join(" ", _heard);
        _heard.Clear();
        return heard;
    }

    private PointerTrigger Listening(PointerTrigger trigger)
    {
        var name = trigger.Name;
        trigger.EventMask = AllPointers;
        trigger.Pressed += (_, _) => _heard.Add($"{name} pressed");
        trigger.Released += (_, _) => _heard.Add($"{name} released");
        trigger.Clicked += (_, _) => _heard.Add($"{name} clicked");
        trigger.DragStarted += (_, _) => _heard.Add($"{name} drag");
        trigger.Dropped += (_, _) => _heard.Add($"{name} dropped");
        trigger.DragEnded += (_, _) => _heard.Add($"{name} drag over");
        return trigger;
    }

    [Fact]
    public void A_press_is_a_click_only_when_it_is_short()
    {
        Listening(_stage.New<PointerTrigger>("Drum", 0, 0, 100, 100));
        _stage.Hand.Tap(new(50, 50));
        Assert.Equal("Drum pressed Drum released Drum clicked", Heard());
        _stage.Hand.Press(new(50, 50));
        _stage.Play.StepFor(0.25f);
        _stage.Hand.Lift();
        Assert.Equal("Drum pressed Drum released", Heard());
    }

    /// <summary>A cover before a drum: two boxes in the world, the nearer one above the other in the tree.</summary>
    [Fact]
    public void A_cover_passes_on_what_it_shall_to_what_lies_behind_it()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        camera.Object.Add<ColliderRaycaster>();
        var cover = Solid("Cover", null, new(0, 0, 0), new(4, 4, 1));
        Solid("Drum", cover.Transform, new(0, 0, 3), new(1, 1, 1));
        Solid("Stranger", null, new(0, 0, 2), new(4, 4, 1));
        Vector2 onDrum = new(640, 360), beside = new(640 + 72, 360);

        _stage.Hand.Tap(onDrum);
        Assert.Equal("Cover pressed Cover released Cover clicked", Heard());
        cover.ForwardingEventMask = PointerTriggerEventFlags.Clicked | PointerTriggerEventFlags.DragDetected | PointerTriggerEventFlags.DragStarted | PointerTriggerEventFlags.DragEnded;
        _stage.Hand.Tap(onDrum);
        Assert.Equal("Cover pressed Cover released Drum clicked", Heard());
        _stage.Hand.Tap(beside);
        Assert.Equal("Cover pressed Cover released Cover clicked", Heard());
        _stage.Hand.Drag(beside, beside + new Vector2(0, 30));
        _stage.Hand.Lift();
        Assert.Contains("Cover drag Cover drag over", Heard());
        _stage.Hand.Drag(onDrum, onDrum + new Vector2(30, 0));
        _stage.Hand.Lift();
        Assert.Contains("Drum drag Drum dropped Drum drag over", Heard());

        PointerTrigger Solid(string name, Transform? parent, Vector3 place, Vector3 size)
        {
            var made = Objects.New(name, parent);
            made.Transform.Position = place;
            made.Add<BoxCollider>().Size = size;
            return Listening(made.Add<PointerTrigger>());
        }
    }

    [Fact]
    public void A_drag_that_ends_elsewhere_also_drops()
    {
        Listening(_stage.New<PointerTrigger>("Drum", 0, 0, 100, 100));
        _stage.Hand.Drag(new(50, 50), new(80, 50));
        _stage.Hand.Lift();
        Assert.DoesNotContain("dropped", Heard());
        _stage.Hand.Drag(new(50, 50), new(500, 50));
        _stage.Hand.Lift();
        Assert.Contains("Drum dropped Drum drag over", Heard());
    }

    [Fact]
    public void Whoever_loses_the_selection_hears_when_another_one_has_it()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Pair.scene.json", """
            {"objects": [{"name": "A", "components": [{"type": "SelectionTrigger", "_eventMask": ["Selected", "Deselected", "Supplanted"]}]}, {"name": "B", "components": [{"type": "SelectionTrigger"}]}]}
            """);
        _stage.Play.Load("Pair", LoadMode.Additive);
        SelectionTrigger a = Objects.Find("A")!.Get<SelectionTrigger>()!, b = Objects.Find("B")!.Get<SelectionTrigger>()!;
        a.Selected += (_, _) => _heard.Add("selected");
        a.Deselected += (_, _) => _heard.Add("deselected");
        a.Supplanted += (_, _) => _heard.Add("supplanted");
        a.Select();
        a.Deselect();
        _stage.Play.Step(3);
        Assert.Equal("selected deselected", Heard());
        b.Select();
        _stage.Play.Step();
        Assert.Equal("supplanted", Heard());

        a.Select();
        a.Object.SetActive(false);                           // it does not hear that another one is selected
        b.Select();
        a.Object.SetActive(true);
        a.Select();
        Assert.Equal("selected selected", Heard());
    }
}
