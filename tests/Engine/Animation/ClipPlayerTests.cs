namespace Engine.Tests;

public sealed class ClipPlayerTests : IDisposable
{
    private readonly Play play = new();
    private readonly ClipPlayer player;

    public ClipPlayerTests()
    {
        var sign = Objects.New("Sign");
        sign.Add<Model>().Clips =
        [
            new Clip { Name = "In", Length = 1, Tracks = [new("", "position", [0, 1], [default, new(4, 0, 0, 0)])] },
            new Clip { Name = "Cycle", Length = 1, Loops = true, Tracks = [new("", "position", [0, 1], [default, new(0, 4, 0, 0)])] }
        ];
        player = sign.Add<ClipPlayer>();
    }

    public void Dispose() => play.Dispose();

    [Fact]
    public void Clip_stops_in_its_last_pose_unless_it_loops()
    {
        player.Play("Nothing");
        Assert.False(player.IsPlaying);
        player.State("In")!.Speed = 2;
        player.Play("In");
        play.StepFor(0.25f);
        Assert.InRange(player.Transform.Position.X, 1.9f, 2.2f);
        play.StepFor(0.5f);
        Assert.Equal((false, 4), (player.IsPlaying, player.Transform.Position.X));
        player.Play("Cycle");
        play.StepFor(5.5f);
        Assert.True(player.IsPlaying);
        Assert.Equal(0, player.Transform.Position.X);
        Assert.InRange(player.Transform.Position.Y, 1.8f, 2.2f);
    }

    [Fact]
    public void Missing_clips_and_missing_animated_objects_are_logged_once()
    {
        var lid = Objects.New("Lid");
        lid.Transform.SetParent(player.Transform, keepWorld: false);
        player.Get<Model>()!.Clips[1].Tracks = [new("Lidd", "position", [0, 1], [default, default])];
        for (int i = 0; i < 2; i++)
        {
            player.Play("Cicle");
            player.Play("Cycle");
            play.Step(3);
        }
        Assert.Equal(
            ["ClipPlayer \"Sign\" has no clip \"Cicle\" to play (is \"Cycle\" meant?); the call has no effect", "Clip \"Cycle\" moves \"Lidd\", which is not below \"Sign\" (is \"Lid\" meant?); the track is ignored"], play.LogLines);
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
        player.Play("In");
        play.StepFor(0.5f);
        player.Enabled = false;
        play.StepFor(2);
        player.Enabled = true;
        play.StepFor(0.25f);
        Assert.InRange(player.Transform.Position.X, 2.9f, 3.2f);
    }

    [Fact]
    public void Clip_that_plays_automatically_can_start_in_the_middle()
    {
        player.Object.SetActive(false);
        player.Automatic = "Cycle";
        player.AutomaticTime = 0.5f;
        player.Object.SetActive(true);
        play.StepFor(0.25f);
        Assert.InRange(player.Transform.Position.Y, 2.9f, 3.2f);
    }
}
