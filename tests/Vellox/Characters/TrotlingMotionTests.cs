namespace Kestry.Vellox.Tests;

/// <summary>What a whole game asks of the Trotlings' controller by its names.</summary>
public sealed class TrotlingMotionTests : IDisposable
{
    private readonly Play play = new();
    private readonly Animator animator;

    public TrotlingMotionTests()
    {
        animator = Objects.Copy(Resources.Load<SceneObject>("Models/tansy")!).Add<Animator>();
        animator.Controller = Resources.Load<Controller>("Animation/Trotling");
        play.Step();
    }

    public void Dispose() => play.Dispose();

    private void Until(string state) => play.StepUntil(() => animator.Current(0).Is(state) && !animator.InTransition(0), 6);

    [Fact]
    public void It_has_what_the_game_sets()
    {
        var names = animator.Parameters.Select(static parameter => parameter.Name);
        Assert.Empty(((string[])["RunSpeed", "Accelerating", "IdleBreak", "GetUpSpeedMultiplier", "HoofBrakeTrigger", "IdleReactionTrigger", "IdleInterrupt",
            "SitDownTrigger", "SitDownChairTrigger", "GetUpTrigger", "StartTalkingTrigger", "StopTalkingTrigger", "HappyDanceTrigger"]).Except(names));
        Assert.All((string[])["Locomotion", "HoofBrake", "Waiting", "Telescope"], state => Assert.True(animator.HasState(0, state)));
    }

    [Theory, InlineData("SitDownTrigger"), InlineData("SitDownChairTrigger")]
    public void Who_sits_down_sits_until_told_to_get_up(string trigger)
    {
        animator.SetTrigger(trigger);
        Until("Sit");
        play.StepFor(5);
        Assert.True(animator.Current(0).Is("Sit"));
        animator.SetTrigger("StartTalkingTrigger");
        play.StepFor(0.5f);
        Assert.True(animator.Current(0).Is("Sit") && animator.Current(1).Is("Talking"));
        animator.SetTrigger("StopTalkingTrigger");
        animator.SetTrigger("GetUpTrigger");
        Until("Locomotion");
        Assert.True(animator.Current(1).Is("Silent"));
    }

    [Theory, InlineData("HoofBrakeTrigger", "HoofBrake"), InlineData("HappyDanceTrigger", "HappyDance"), InlineData("TelescopeTrigger", "Telescope")]
    public void Short_things_end_by_themselves(string trigger, string state)
    {
        animator.SetFloat("RunSpeed", 0.4f);
        play.StepFor(0.3f);
        animator.SetTrigger(trigger);
        Until(state);
        Until("Locomotion");
    }

    [Fact]
    public void An_idle_break_lies_over_the_rest_and_ends_with_the_first_step()
    {
        animator.SetInt("IdleBreak", 1);
        animator.SetTrigger("IdleReactionTrigger");
        play.Step();
        animator.SetInt("IdleBreak", -1);
        play.StepFor(0.5f);
        Assert.True(animator.Current(0).Is("Locomotion") && animator.Current(3).Is("ShakeMane"));
        animator.SetFloat("RunSpeed", 0.5f);
        play.StepFor(0.3f);
        Assert.True(animator.Current(3).Is("None"));
    }
}
