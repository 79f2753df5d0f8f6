using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

public sealed class CameraTests : IDisposable
{
    private readonly Play _play = new();
    private readonly CameraService _cameras = new();
    private readonly CameraBrainController _controller;

    public CameraTests()
    {
        var carrier = Objects.New("StageCamera");
        carrier.Add<Camera>();
        carrier.Add<CameraBrain>().DefaultBlend = new() { Duration = 0.5f };
        _controller = carrier.Add<CameraBrainController>();
        _cameras.SetBrain(_controller);
        CoreServices.Set<ICameraService>(_cameras);
    }

    public void Dispose() => _play.Dispose();

    private static VirtualCamera NewCamera(int priority)
    {
        var made = Objects.New("View").Add<VirtualCamera>();
        made.Priority = priority;
        return made;
    }

    [Fact]
    public void The_camera_that_is_switched_to_comes_well_above_all_others()
    {
        VirtualCamera[] all = [NewCamera(5), NewCamera(5), NewCamera(7)];
        foreach (var camera in all) _controller.SwitchToVirtualCamera(camera);
        (all[0].Priority, all[1].Priority, all[2].Priority) = (5, 5, 7);
        _play.Step();
        Assert.Same(all[2], _cameras.GetActiveVirtualCamera());

        Assert.Equal(12, _controller.SwitchToVirtualCamera(all[0]));
        Assert.Equal([0, 1, 12], new[] { all[1], all[2], all[0] }.Select(camera => camera.Priority));
        _play.Step();
        Assert.Equal(12, _controller.SwitchToVirtualCamera(all[0]));             // seen already
    }

    [Fact]
    public void A_place_without_a_camera_controller_can_be_entered()
    {
        using var service = new CameraService();
        service.CancelCameraBlends();
        service.SetZonesCanGrabControl(true);
        service.RefreshCameraTouchHandler();
        Assert.Equal(0, service.GetActiveBlendDuration());
    }

    [Fact]
    public void Who_only_watches_sees_from_nearer_by_until_the_next_touch()
    {
        var view = NewCamera(1);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        _play.StepFor(10);
        Assert.Equal(13, Far(), 2);
        _play.StepFor(12);
        Assert.InRange(Far(), 8, 10);

        _play.Hand.Tap(new(100, 100));
        _play.StepFor(3);
        Assert.Equal(13, Far(), 1);

        float Far() => _controller.Transform.Position.Length();
    }

    [Theory, InlineData(0.88f, 0.9f, 0.97f), InlineData(0.98f, 0.97f, 0.99f)]        // also who is seen only in part
    public void Who_has_something_to_say_stays_in_the_picture_that_comes_nearer(float before, float least, float most)
    {
        var (view, seen) = (NewCamera(1), _controller.Get<Camera>()!);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        var asker = Objects.New("Asker").Add<Asker>();
        _play.StepFor(2);
        asker.Transform.Position = seen.ViewportToWorld(new(before, 0.5f, 13));
        _play.StepFor(20);
        Assert.InRange(seen.WorldToViewport(asker.Transform.Position).X, least, most);
    }

    [Fact]
    public void While_somebody_at_the_edge_keeps_the_view_where_it_is_they_are_looked_for_once_a_second_and_no_garbage_is_left()
    {
        var (view, seen) = (NewCamera(1), _controller.Get<Camera>()!);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        var asker = Objects.New("Asker").Add<Asker>();
        _play.StepFor(2);
        asker.Transform.Position = seen.ViewportToWorld(new(0.98f, 0.5f, 13));
        _play.StepFor(14);
        int before = asker.Looks;
        _play.StepFor(10);
        Assert.InRange(asker.Looks - before, 5, 11);
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(10)));
    }

    private sealed class Asker : Component, Markers.IApproachTarget
    {
        public int Looks { get; private set; }

        public Transform? Goal
        {
            get
            {
                Looks++;
                return Transform;
            }
        }
    }

    [Fact]
    public void The_picture_follows_the_child_from_zone_to_zone()
    {
        var (west, east) = (NewZone(-10), NewZone(10));
        var player = Objects.New("Player");
        player.Transform.Position = new(-10, 0, 0);
        player.Add<GameObjectTags>().Add(StageTags.PlayerCharacter);
        _play.Step(3);
        Assert.Same(west.VirtualCamera, _cameras.GetActiveVirtualCamera());

        _cameras.SetZonesCanGrabControl(false);
        player.Transform.Position = new(10, 0, 0);
        _play.Step(3);
        Assert.Same(west.VirtualCamera, _cameras.GetActiveVirtualCamera());

        _cameras.SetZonesCanGrabControl(true);
        Assert.Same(east, _cameras.GetZoneContaining(player.Transform));
        _cameras.EnableZoneContainingTarget(player.Transform, snap: true);
        _play.Step();
        Assert.Same(east.VirtualCamera, _cameras.GetActiveVirtualCamera());
        Assert.True(_cameras.GetActiveBlendDuration() > 0);
        _cameras.CancelCameraBlends();
        _play.Step(3);
        Assert.Equal(0, _cameras.GetActiveBlendDuration());

        static CameraZone NewZone(float x)
        {
            var zone = Objects.Copy(Resources.Load<SceneObject>("Places/Zone")!);
            zone.Transform.Position = new(x, 0, 0);
            return zone.Get<CameraZone>()!;
        }
    }
}
