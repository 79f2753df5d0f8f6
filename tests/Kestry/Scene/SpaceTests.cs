using Kestry.Attachments;
using Kestry.Core;
using Kestry.EventSystems.Behaviours;
using Kestry.Occlusions;
using Kestry.Triggers;
using Kestry.Triggers.Behaviours;

namespace Kestry.Tests.Stages;

public sealed class SpaceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly List<string> _heard = [];

    public void Dispose() => _play.Dispose();

    private string Heard()
    {
        var heard = string.Join(" ", _heard);
        _heard.Clear();
        return heard;
    }

    private static SceneObject Box(string name, Vector3 place, Vector3 size, bool isTrigger = false)
    {
        var made = Objects.New(name);
        made.Transform.Position = place;
        var box = made.Add<BoxCollider>();
        (box.Size, box.IsTrigger) = (size, isTrigger);
        return made;
    }

    private const string Gate = """
        {"objects": [{"name": "Gate", "components": [
            {"type": "BoxCollider", "Center": [-1, 0, 0], "Size": [2, 2, 2], "IsTrigger": true}, {"type": "BoxCollider", "Center": [1, 0, 0], "Size": [2, 2, 2], "IsTrigger": true},
            {"type": "IntersectionTrigger", "_layerMask": ["Default"], "_eventMask": ["Entered", "Exited"]}]}]}
        """;

    [Fact]
    public void A_ball_that_rolls_through_both_halves_of_a_gate_has_left_when_it_has_left_both()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Gate.scene.json", Gate);
        _play.Load("Gate");
        var gate = Objects.Find("Gate")!.Get<IntersectionTrigger>()!;
        gate.Entered += (_, what) => _heard.Add($"+{what.Name}");
        gate.Exited += (_, what) => _heard.Add($"-{what.Name}");
        var ball = Box("Ball", new(-5, 0, 0), new(0.5f));
        var ghost = Box("Ghost", new(-5, 0, 0), new(0.5f));
        ghost.Layer = 5;
        for (float x = -5; x <= 5; x += 0.25f)
        {
            ball.Transform.Position = ghost.Transform.Position = new(x, 0, 0);
            _play.Step();
        }
        Assert.Equal("+Ball +Ball -Ball", Heard());
        Assert.True(gate.Contains(new(1.9f, 0, 0)));
        Assert.False(gate.Contains(new(2.1f, 0, 0)));
    }

    [Fact]
    public void Who_walks_in_and_out_of_a_gate_leaves_no_garbage()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Gate.scene.json", Gate);
        _play.Load("Gate");
        int met = 0;
        Objects.Find("Gate")!.Get<IntersectionTrigger>()!.Entered += (_, _) => met++;
        var ball = Box("Ball", new(-5, 0, 0), new(0.5f)).Transform;
        Walk();
        Assert.Equal(0, Play.AllocatedBytes(Walk));
        Assert.True(met > 5);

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
    public void Whoever_is_hidden_behind_two_things_hears_it_and_so_do_they()
    {
        using var service = new OcclusionsService("Default");
        new OcclusionsService("Default").Dispose();          // somebody else's, who has left
        CoreServices.Set<IOcclusionsService>(service);
        var child = Objects.New("Child");
        child.Add<CapsuleCollider>();
        var hidden = child.Add<OccludableCapsule>();
        hidden.OcclusionStarted += _ => _heard.Add("hidden");
        hidden.OcclusionEnded += _ => _heard.Add("seen");
        var wall = Box("Wall", new(0, 0, -50), new(4, 4, 0.5f));
        var occluder = wall.Add<OccluderBehaviour>();
        occluder.OcclusionStarted += _ => _heard.Add("wall fades");
        occluder.OcclusionEnded += _ => _heard.Add("wall is back");
        var eye = Objects.New("Eye");
        eye.Transform.Position = new(0, 0, -10);
        service.Observer = eye.Transform;
        _play.Step(2);
        Assert.Equal("", Heard());                           // its own collider is in the way, and nothing else

        wall.Transform.Position = new(0, 0, -5);
        _play.Step(2);
        Assert.Equal("hidden wall fades", Heard());
        wall.Transform.Position = new(9, 0, -5);
        _play.Step(2);
        Assert.Equal("seen wall is back", Heard());
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(5)));
    }

    [Fact]
    public void Who_fails_on_hearing_that_nothing_hides_him_leaves_the_others_no_ghosts()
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
    public void What_is_hung_up_keeps_its_place_and_is_found_in_any_case()
    {
        var body = Objects.New("Body").Add<AnchorCollection>();
        var hand = Objects.New("LeftHand", body.Transform).Add<Anchor>();
        hand.Transform.Position = new(1, 2, 3);
        body.AddAnchor(hand);
        body.Enabled = false;
        body.Enabled = true;
        body.AttachmentAdded += (anchor, attachment) => _heard.Add($"{anchor.ID}+{attachment.ID}");
        body.AttachmentRemoved += (anchor, attachment) => _heard.Add($"{anchor.ID}-{attachment.ID}");

        var balloon = Objects.New("Balloon").Add<Attachment>();
        balloon.Transform.Position = new(0, 1, 0);
        var found = body.GetAnchor("LEFTHAND")!;
        found.AddAttachment(balloon);
        found.AddAttachment(balloon);
        Assert.Equal(new(1, 3, 3), balloon.Transform.Position);
        found.RemoveAttachment(balloon);
        Assert.Equal("LeftHand+Balloon LeftHand-Balloon", Heard());
        Assert.Same(hand.Transform, balloon.Transform.Parent);

        found.AddAttachment(balloon);
        balloon.Detached += _ => _heard.Add("let go");       // its content would begin anew
        Objects.New("Friend").Add<Anchor>().AddAttachment(balloon);
        Assert.Null(hand.GetAttachment("Balloon"));          // who undresses the one must not take it from the other
        Assert.Equal("LeftHand+Balloon LeftHand-Balloon", Heard());
    }

    [Fact]
    public void A_tap_on_nothing_meets_the_end_of_the_view()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.Far) = (true, 50);
        var sky = Objects.New("Sky");
        sky.Add<FarClipPlaneRaycaster>();
        sky.Add<PointerTrigger>().EventMask = PointerTriggerEventFlags.Clicked;
        sky.Get<PointerTrigger>()!.Clicked += (_, e) => _heard.Add($"{e.CurrentRay.WorldPosition.Z:0} {e.CurrentRay.WorldNormal.Z:0}");
        Objects.New("Events").Add<EventSystem>();
        _play.Hand.Tap(new(300, 200));
        Assert.Equal("50 -1", Heard());
    }
}
