using Kestry.Attachments;
using Kestry.Core;
using Kestry.EventSystems.Behaviours;
using Kestry.Occlusions;
using Kestry.Triggers;
using Kestry.Triggers.Behaviours;

namespace Kestry.Tests.Stages;

public sealed class SpaceTests : IDisposable
{
    private const string Gate = """
        {"objects": [{"name": "Gate", "components": [
            {"type": "BoxCollider", "Center": [-1, 0, 0], "Size": [2, 2, 2], "IsTrigger": true}, {"type": "BoxCollider", "Center": [1, 0, 0], "Size": [2, 2, 2]},
            {"type": "IntersectionTrigger", "_layerMask": ["Default"], "_eventMask": ["Entered", "Exited"]}]}]}
        """;

    private readonly Play _play = new();
    private readonly List<string> _events = [];

    public void Dispose() => _play.Dispose();

    private string TakeEvents()
    {
        var events = string.Join(" ", _events);
        _events.Clear();
        return events;
    }

    private static SceneObject Box(string name, Vector3 position, Vector3 size, bool isTrigger = false)
    {
        var o = Objects.New(name);
        o.Transform.Position = position;
        var box = o.Add<BoxCollider>();
        (box.Size, box.IsTrigger) = (size, isTrigger);
        return o;
    }

    [Fact]
    public void Intersection_trigger_raises_Exited_when_an_object_has_left_all_colliders()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Gate.scene.json", Gate);
        _play.Load("Gate");
        var gate = Objects.Find("Gate")!.Get<IntersectionTrigger>()!;
        gate.Entered += (_, o) => _events.Add($"+{o.Name}");
        gate.Exited += (_, o) => _events.Add($"-{o.Name}");
        var ball = Box("Ball", new(-5, 0, 0), new(0.5f));
        var ghost = Box("Ghost", new(-5, 0, 0), new(0.5f));
        ghost.Layer = 5;
        for (float x = -5; x <= 5; x += 0.25f)
        {
            ball.Transform.Position = ghost.Transform.Position = new(x, 0, 0);
            _play.Step();
        }
        Assert.Equal("+Ball +Ball -Ball", TakeEvents());
        Assert.True(gate.Contains(new(1.9f, 0, 0)));
        Assert.False(gate.Contains(new(2.1f, 0, 0)));
    }

    [Fact]
    public void IntersectionTrigger2D_raises_events_for_objects_that_pass_through_it()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Gate.scene.json", """
            {"objects": [{"name": "Gate", "components": [
                {"type": "BoxCollider2D", "Size": [2, 2]},
                {"type": "IntersectionTrigger2D", "_layerMask": ["Default"], "_eventMask": ["Entered", "Exited"]}]}]}
            """);
        _play.Load("Gate");
        var gate = Objects.Find("Gate")!.Get<IntersectionTrigger2D>()!;
        gate.Entered += (_, o) => _events.Add($"+{o.Name}");
        gate.Exited += (_, o) => _events.Add($"-{o.Name}");
        var ball = Objects.New("Ball");
        ball.Add<BoxCollider2D>();
        foreach (int x in (int[])[-5, 0, 5])
        {
            ball.Transform.Position = new(x, 0, 0);
            _play.Step();
        }
        Assert.Equal("+Ball -Ball", TakeEvents());
    }

    [Fact]
    public void Objects_in_an_intersection_trigger_allocate_nothing()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Gate.scene.json", Gate);
        _play.Load("Gate");
        int entered = 0;
        Objects.Find("Gate")!.Get<IntersectionTrigger>()!.Entered += (_, _) => entered++;
        var ball = Box("Ball", new(-5, 0, 0), new(0.5f)).Transform;
        Walk();
        Assert.Equal(0, Play.AllocatedBytes(Walk));
        Assert.True(entered > 5);

        void Walk()
        {
            for (float x = -5; x <= 5; x += 0.25f)
            {
                ball.Position = new(x, 0, 0);
                _play.Step();
            }
        }
    }

    [Fact]
    public void Occluded_objects_and_their_occluders_raise_events()
    {
        using var service = new OcclusionsService("Default");
        new OcclusionsService("Default").Dispose();          // disposing one service must not stop another
        CoreServices.Set<IOcclusionsService>(service);
        var child = Objects.New("Child");
        child.Add<CapsuleCollider>();
        var hidden = child.Add<OccludableCapsule>();
        hidden.OcclusionStarted += _ => _events.Add("hidden");
        hidden.OcclusionEnded += _ => _events.Add("seen");
        var wall = Box("Wall", new(0, 0, -50), new(4, 4, 0.5f));
        var occluder = wall.Add<OccluderBehaviour>();
        occluder.OcclusionStarted += _ => _events.Add("wall fades");
        occluder.OcclusionEnded += _ => _events.Add("wall is back");
        var eye = Objects.New("Eye");
        eye.Transform.Position = new(0, 0, -10);
        service.Observer = eye.Transform;
        _play.Step(2);
        Assert.Equal("", TakeEvents());                           // the only hit is the object's own collider

        wall.Transform.Position = new(0, 0, -5);
        _play.Step(2);
        Assert.Equal("hidden wall fades", TakeEvents());
        wall.Transform.Position = new(9, 0, -5);
        _play.Step(2);
        Assert.Equal("seen wall is back", TakeEvents());
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(5)));
    }

    [Fact]
    public void Exception_in_an_OcclusionEnded_handler_does_not_affect_other_objects()
    {
        _play.ExpectErrors();
        using var service = new OcclusionsService("Default");
        CoreServices.Set<IOcclusionsService>(service);
        service.Observer = Objects.New("Eye").Transform;
        var walls = new List<OccluderBehaviour>();
        foreach (int x in (int[])[0, 20])
        {
            var child = Objects.New("Child");
            child.Transform.Position = new(x, 0, 10);
            child.Add<CapsuleCollider>();
            child.Add<OccludableCapsule>().OcclusionEnded += static _ => throw new InvalidOperationException("hiccup");
            walls.Add(Box("Wall", new(x / 2, 0, 5), new(1)).Add<OccluderBehaviour>());
            walls[^1].OcclusionEnded += static _ => throw new InvalidOperationException("hiccup");
        }
        _play.Step(2);
        Assert.All(walls, static wall => Assert.True(wall.IsOccluding));
        foreach (var wall in walls) wall.Transform.Position = new(0, 50, 0);
        _play.Step(2);
        Assert.All(walls, static wall => Assert.False(wall.IsOccluding));
        Assert.Equal(4, _play.LogErrors.Count);
    }

    [Fact]
    public void Attachment_keeps_its_local_position_and_can_move_to_another_anchor()
    {
        var body = Objects.New("Body").Add<AnchorCollection>();
        var hand = Objects.New("LeftHand", body.Transform).Add<Anchor>();
        hand.Transform.Position = new(1, 2, 3);
        body.AddAnchor(hand);
        body.Enabled = false;
        body.Enabled = true;
        body.AttachmentAdded += (anchor, attachment) => _events.Add($"{anchor.ID}+{attachment.ID}");
        body.AttachmentRemoved += (anchor, attachment) => _events.Add($"{anchor.ID}-{attachment.ID}");

        var balloon = Objects.New("Balloon").Add<Attachment>();
        balloon.Transform.Position = new(0, 1, 0);
        var found = body.GetAnchor("LEFTHAND")!;
        found.AddAttachment(balloon);
        found.AddAttachment(balloon);
        Assert.Equal(new(1, 3, 3), balloon.Transform.Position);
        found.RemoveAttachment(balloon);
        Assert.Equal("LeftHand+Balloon LeftHand-Balloon", TakeEvents());
        Assert.Same(hand.Transform, balloon.Transform.Parent);

        found.AddAttachment(balloon);
        balloon.Detached += _ => _events.Add("detached");       // must not be raised, because it would unload the asset
        Objects.New("Friend").Add<Anchor>().AddAttachment(balloon);
        // Removing all attachments of the old anchor must not affect the new one.
        Assert.Null(hand.GetAttachment("Balloon"));
        Assert.Equal("LeftHand+Balloon LeftHand-Balloon", TakeEvents());
    }

    [Theory]
    [InlineData(false, "50 -1")]
    [InlineData(true, "30 -1")]
    public void FarClipPlaneRaycaster_lets_the_background_receive_taps(bool hasOwnCamera, string expected)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.Far) = (true, 50);
        var sky = Objects.New("Sky");
        if (hasOwnCamera) sky.Add<Camera>().Far = 30;
        sky.Add<FarClipPlaneRaycaster>();
        sky.Add<PointerTrigger>().EventMask = PointerTriggerEventFlags.Clicked;
        sky.Get<PointerTrigger>()!.Clicked += (_, e) =>
            _events.Add($"{e.CurrentRay.WorldPosition.Z:0} {e.CurrentRay.WorldNormal.Z:0}");
        Objects.New("Events").Add<EventSystem>();
        _play.Hand.Tap(new(300, 200));
        Assert.Equal(expected, TakeEvents());
    }
}
