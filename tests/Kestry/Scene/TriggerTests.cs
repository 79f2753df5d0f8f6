using Kestry.Triggers;
using Kestry.Triggers.Behaviours;

namespace Kestry.Tests.Stages;

public sealed class TriggerTests : IDisposable
{
    private const PointerTriggerEventFlags AllPointers = (PointerTriggerEventFlags)~0;

    private readonly Engine.TestCanvas _canvas = new();
    private readonly List<string> _events = [];

    public void Dispose() => _canvas.Dispose();

    private string TakeEvents()
    {
        var events = string.Join(" ", _events);
        _events.Clear();
        return events;
    }

    private PointerTrigger RecordEvents(PointerTrigger trigger)
    {
        var name = trigger.Name;
        trigger.EventMask = AllPointers;
        trigger.Pressed += (_, _) => _events.Add($"{name} pressed");
        trigger.Released += (_, _) => _events.Add($"{name} released");
        trigger.Clicked += (_, _) => _events.Add($"{name} clicked");
        trigger.DragStarted += (_, _) => _events.Add($"{name} drag");
        trigger.Dropped += (_, _) => _events.Add($"{name} dropped");
        trigger.DragEnded += (_, _) => _events.Add($"{name} drag over");
        return trigger;
    }

    [Fact]
    public void Pointer_trigger_raises_Clicked_only_after_a_short_press()
    {
        RecordEvents(_canvas.New<PointerTrigger>("Drum", 0, 0, 100, 100));
        _canvas.Hand.Tap(new(50, 50));
        Assert.Equal("Drum pressed Drum released Drum clicked", TakeEvents());
        _canvas.Hand.Press(new(50, 50));
        _canvas.Play.StepFor(0.25f);
        _canvas.Hand.Lift();
        Assert.Equal("Drum pressed Drum released", TakeEvents());
    }

    /// <summary>The drum is behind the cover and is its child, so the cover can forward events to it.</summary>
    /// <remarks>The stranger between them is no child.</remarks>
    [Fact]
    public void Pointer_trigger_forwards_selected_events_to_a_child_behind_it()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        camera.Object.Add<ColliderRaycaster>();
        var cover = Solid("Cover", null, new(0, 0, 0), new(4, 4, 1));
        Solid("Drum", cover.Transform, new(0, 0, 3), new(1, 1, 1));
        Solid("Stranger", null, new(0, 0, 2), new(4, 4, 1));
        Vector2 onDrum = new(640, 360), beside = new(640 + 72, 360);

        _canvas.Hand.Tap(onDrum);
        Assert.Equal("Cover pressed Cover released Cover clicked", TakeEvents());
        cover.ForwardingEventMask = PointerTriggerEventFlags.Clicked
            | PointerTriggerEventFlags.DragDetected
            | PointerTriggerEventFlags.DragStarted
            | PointerTriggerEventFlags.DragEnded;
        _canvas.Hand.Tap(onDrum);
        Assert.Equal("Cover pressed Cover released Drum clicked", TakeEvents());
        _canvas.Hand.Tap(beside);
        Assert.Equal("Cover pressed Cover released Cover clicked", TakeEvents());
        _canvas.Hand.Drag(beside, beside + new Vector2(0, 30));
        _canvas.Hand.Lift();
        Assert.Contains("Cover drag Cover drag over", TakeEvents());
        _canvas.Hand.Drag(onDrum, onDrum + new Vector2(30, 0));
        _canvas.Hand.Lift();
        Assert.Contains("Drum drag Drum dropped Drum drag over", TakeEvents());

        PointerTrigger Solid(string name, Transform? parent, Vector3 position, Vector3 size)
        {
            var o = Objects.New(name, parent);
            o.Transform.Position = position;
            o.Add<BoxCollider>().Size = size;
            return RecordEvents(o.Add<PointerTrigger>());
        }
    }

    [Fact]
    public void Drag_that_ends_outside_the_object_raises_Dropped()
    {
        RecordEvents(_canvas.New<PointerTrigger>("Drum", 0, 0, 100, 100));
        _canvas.Hand.Drag(new(50, 50), new(80, 50));
        _canvas.Hand.Lift();
        Assert.DoesNotContain("dropped", TakeEvents());
        _canvas.Hand.Drag(new(50, 50), new(500, 50));
        _canvas.Hand.Lift();
        Assert.Contains("Drum dropped Drum drag over", TakeEvents());
    }

    [Fact]
    public void Selection_trigger_raises_Supplanted_when_another_object_is_selected()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Pair.scene.json", """
            {"objects": [{"name": "A", "components": [{"type": "SelectionTrigger", "_eventMask": ["Selected", "Deselected", "Supplanted"]}]}, {"name": "B", "components": [{"type": "SelectionTrigger"}]}]}
            """);
        _canvas.Play.Load("Pair", LoadMode.Additive);
        SelectionTrigger a = Objects.Find("A")!.Get<SelectionTrigger>()!, b = Objects.Find("B")!.Get<SelectionTrigger>()!;
        a.Selected += (_, _) => _events.Add("selected");
        a.Deselected += (_, _) => _events.Add("deselected");
        a.Supplanted += (_, _) => _events.Add("supplanted");
        a.Select();
        a.Deselect();
        _canvas.Play.Step(3);
        Assert.Equal("selected deselected", TakeEvents());
        b.Select();
        _canvas.Play.Step();
        Assert.Equal("supplanted", TakeEvents());

        a.Select();
        a.Object.SetActive(false);                           // while inactive, A is not notified that B is selected
        b.Select();
        a.Object.SetActive(true);
        a.Select();
        Assert.Equal("selected selected", TakeEvents());
    }
}
