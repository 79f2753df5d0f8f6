namespace Engine.Tests;

public sealed class ClipPlayerTests : IDisposable
{
    private readonly Play _play = new();
    private readonly ClipPlayer _player;

    public ClipPlayerTests()
    {
        var sign = Objects.New("Sign");
        sign.Add<Model>().Clips =
        [
            new Clip { Name = "In", Length = 1, Tracks = [new("", "position", [0, 1], [default, new(4, 0, 0, 0)])] },
            new Clip { Name = "Cycle", Length = 1, Loops = true, Tracks = [new("", "position", [0, 1], [default, new(0, 4, 0, 0)])] }
        ];
        _player = sign.Add<ClipPlayer>();
    }

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Clip_stops_in_its_last_pose_unless_it_loops()
    {
        _player.Play("Nothing");
        Assert.False(_player.IsPlaying);
        _player.State("In")!.Speed = 2;
        _player.Play("In");
        _play.StepFor(0.25f);
        Assert.InRange(_player.Transform.Position.X, 1.9f, 2.2f);
        _play.StepFor(0.5f);
        Assert.Equal((false, 4), (_player.IsPlaying, _player.Transform.Position.X));
        _player.Play("Cycle");
        _play.StepFor(5.5f);
        Assert.True(_player.IsPlaying);
        Assert.Equal(0, _player.Transform.Position.X);
        Assert.InRange(_player.Transform.Position.Y, 1.8f, 2.2f);
    }

    [Fact]
    public void Missing_clips_and_missing_animated_objects_are_logged_once()
    {
        var lid = Objects.New("Lid");
        lid.Transform.SetParent(_player.Transform, keepWorld: false);
        _player.Get<Model>()!.Clips[1].Tracks = [new("Lidd", "position", [0, 1], [default, default])];
        for (int i = 0; i < 2; i++)
        {
            _player.Play("Cicle");
            _player.Play("Cycle");
            _play.Step(3);
        }
        Assert.Equal(
            ["ClipPlayer \"Sign\" has no clip \"Cicle\" to play (is \"Cycle\" meant?); the call has no effect", "Clip \"Cycle\" moves \"Lidd\", which is not below \"Sign\" (is \"Lid\" meant?); the track is ignored"], _play.LogLines);
    }

    [Fact]
    public void Keyframes_in_a_clip_file_can_have_any_order()
    {
        using var content = new TestContent();
        content.Write("room/Rise.asset.json", """{"type": "Clip", "Tracks": [{"keys": [[1, 0, 4, 0], [0, 0, 0, 0], [0.5, 0, 1, 0]]}]}""");
        var rise = Resources.Load<Clip>("Rise")!;
        Assert.Equal((1, 0.5f, 2.5f), (rise.Length, rise.Tracks[0].At(0.25f).Y, rise.Tracks[0].At(0.75f).Y));
    }

    [Fact]
    public void Disabled_player_is_paused_and_resumes_when_enabled()
    {
        _player.Play("In");
        _play.StepFor(0.5f);
        _player.Enabled = false;
        _play.StepFor(2);
        _player.Enabled = true;
        _play.StepFor(0.25f);
        Assert.InRange(_player.Transform.Position.X, 2.9f, 3.2f);
    }

    [Fact]
    public void Clip_that_plays_automatically_can_start_in_the_middle()
    {
        _player.Object.SetActive(false);
        _player.Automatic = "Cycle";
        _player.AutomaticTime = 0.5f;
        _player.Object.SetActive(true);
        _play.StepFor(0.25f);
        Assert.InRange(_player.Transform.Position.Y, 2.9f, 3.2f);
    }
}
