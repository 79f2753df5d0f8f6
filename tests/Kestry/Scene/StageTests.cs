namespace Kestry.Tests.Stages;

public class StageTests
{
    [Fact]
    public void What_is_near_is_shown_what_is_farther_waits_and_the_rest_stays_away()
    {
        using var bay = new SmallBay();
        bay.Enter();
        Assert.True(bay.IsShown("Bench"));
        Assert.Equal(bay.Proxy("Bench").Transform.Position, bay.Instance("Bench").Transform.Position);
        Assert.True(bay.Proxy("Tower").IsLoaded);
        Assert.False(bay.IsShown("Tower"));
        Assert.False(bay.Proxy("Lighthouse").IsLoaded);

        bay.Stage.Compositions[0].Probe!.Transform.Position = bay.Proxy("Lighthouse").Transform.Position;
        bay.Play.StepUntil(() => bay.IsShown("Lighthouse") && !bay.Proxy("Bench").IsLoaded, seconds: 1);
    }

    [Fact]
    public void A_moved_thing_is_where_it_was_after_a_restart_though_it_was_made_elsewhere()
    {
        using var bay = new SmallBay();
        bay.Enter(BayTags.Dunes);
        bay.Instance("Bucket").Transform.Position = new(3, 0, 4);
        bay.Instance("Bucket").Transform.Euler = new(0, 270, 0);
        bay.Leave();
        bay.Play.Restart();

        bay.Enter(BayTags.Dunes);
        Assert.False(bay.Proxy("Bucket").IsLoaded);
        bay.Leave();

        bay.Enter(BayTags.Pier);
        Assert.True(bay.IsShown("Bucket"));
        Assert.Equal(new Vector3(3, 0, 4), bay.Instance("Bucket").Transform.Position);
        Assert.Equal(270, bay.Instance("Bucket").Transform.Euler.Y, 0.01);
    }
}
