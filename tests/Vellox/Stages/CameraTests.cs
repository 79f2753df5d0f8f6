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
        var camera = Objects.New("View").Add<VirtualCamera>();
        camera.Priority = priority;
        return camera;
    }

    [Fact]
    public void Switching_to_a_camera_gives_it_the_highest_priority()
    {
        VirtualCamera[] all = [NewCamera(5), NewCamera(5), NewCamera(7)];
        foreach (var camera in all) _controller.SwitchToVirtualCamera(camera);
        (all[0].Priority, all[1].Priority, all[2].Priority) = (5, 5, 7);
        _play.Step();
        Assert.Same(all[2], _cameras.GetActiveVirtualCamera());

        Assert.Equal(12, _controller.SwitchToVirtualCamera(all[0]));
        Assert.Equal([0, 1, 12], new[] { all[1], all[2], all[0] }.Select(camera => camera.Priority));
        _play.Step();
        Assert.Equal(12, _controller.SwitchToVirtualCamera(all[0]));         // already active
    }

    [Fact]
    public void CameraService_works_without_a_camera_controller()
    {
        using var service = new CameraService();
        service.CancelCameraBlends();
        service.SetZonesCanGrabControl(true);
        service.RefreshCameraTouchHandler();
        Assert.Equal(0, service.GetActiveBlendDuration());
    }

    [Fact]
    public void Camera_moves_closer_when_the_player_is_idle_and_back_after_a_touch()
    {
        var view = NewCamera(1);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        _play.StepFor(10);
        Assert.Equal(13, GetCameraDistance(), 2);
        _play.StepFor(12);
        Assert.InRange(GetCameraDistance(), 8, 10);

        _play.Hand.Tap(new(100, 100));
        _play.StepFor(3);
        Assert.Equal(13, GetCameraDistance(), 1);

        float GetCameraDistance() => _controller.Transform.Position.Length();
    }

    [Theory, InlineData(0.88f, 0.9f, 0.97f), InlineData(0.98f, 0.97f, 0.99f)]        // in the second case, the target is only partly visible at first
    public void Approach_targets_stay_on_the_screen_when_the_camera_moves_closer(float viewportX, float min, float max)
    {
        var (view, camera) = (NewCamera(1), _controller.Get<Camera>()!);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        var target = Objects.New("Asker").Add<CountingTarget>();
        _play.StepFor(2);
        target.Transform.Position = camera.ViewportToWorld(new(viewportX, 0.5f, 13));
        _play.StepFor(20);
        Assert.InRange(camera.WorldToViewport(target.Transform.Position).X, min, max);
    }

    [Fact]
    public void Camera_searches_for_objects_to_approach_without_allocating()
    {
        var (view, camera) = (NewCamera(1), _controller.Get<Camera>()!);
        (view.Follow, view.Framing) = (Objects.New("Friend").Transform, new() { Offset = new(0, 0, 13) });
        _controller.Object.Add<CloserLook>();
        var target = Objects.New("Asker").Add<CountingTarget>();
        _play.StepFor(2);
        target.Transform.Position = camera.ViewportToWorld(new(0.98f, 0.5f, 13));
        _play.StepFor(14);
        int before = target.ReadCount;
        _play.StepFor(10);
        Assert.InRange(target.ReadCount - before, 5, 11);
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(10)));
    }

    private sealed class CountingTarget : Component, Markers.IApproachTarget
    {
        public int ReadCount { get; private set; }

        public Transform? Goal
        {
            get
            {
                ReadCount++;
                return Transform;
            }
        }
    }

    [Fact]
    public void Camera_of_the_zone_that_contains_the_player_character_is_active()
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
