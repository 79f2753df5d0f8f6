namespace Kestry.Vellox.Tests;

/// <summary>The animation controller of the Trotlings, whose states and parameters the game uses by name.</summary>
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

    private void StepUntilState(string state) => play.StepUntil(() => animator.Current(0).Is(state) && !animator.InTransition(0), 6);

    [Fact]
    public void Controller_has_all_states_and_parameters_that_the_game_uses()
    {
        var names = animator.Parameters.Select(static parameter => parameter.Name);
        Assert.Empty(((string[])["RunSpeed", "Accelerating", "IdleBreak", "GetUpSpeedMultiplier", "HoofBrakeTrigger", "IdleReactionTrigger", "IdleInterrupt",
            "SitDownTrigger", "SitDownChairTrigger", "GetUpTrigger", "StartTalkingTrigger", "StopTalkingTrigger", "HappyDanceTrigger"]).Except(names));
        Assert.All((string[])["Locomotion", "HoofBrake", "Waiting", "Telescope"], state => Assert.True(animator.HasState(0, state)));
    }

    [Theory, InlineData("SitDownTrigger"), InlineData("SitDownChairTrigger")]
    public void Character_stays_seated_even_while_talking_until_GetUpTrigger_is_set(string trigger)
    {
        animator.SetTrigger(trigger);
        StepUntilState("Sit");
        play.StepFor(5);
        Assert.True(animator.Current(0).Is("Sit"));
        animator.SetTrigger("StartTalkingTrigger");
        play.StepFor(0.5f);
        Assert.True(animator.Current(0).Is("Sit") && animator.Current(1).Is("Talking"));
        animator.SetTrigger("StopTalkingTrigger");
        animator.SetTrigger("GetUpTrigger");
        StepUntilState("Locomotion");
        Assert.True(animator.Current(1).Is("Silent"));
    }

    [Theory, InlineData("HoofBrakeTrigger", "HoofBrake"), InlineData("HappyDanceTrigger", "HappyDance")]
    public void Animator_returns_to_the_Locomotion_state_after_a_short_animation(string trigger, string state)
    {
        animator.SetFloat("RunSpeed", 0.4f);
        play.StepFor(0.3f);
        animator.SetTrigger(trigger);
        StepUntilState(state);
        StepUntilState("Locomotion");
    }

    [Fact]
    public void Hop_ends_when_the_character_starts_to_walk()
    {
        animator.SetTrigger("HappyDanceTrigger");
        StepUntilState("HappyDance");
        animator.SetBool("Accelerating", true);
        animator.SetFloat("RunSpeed", 0.2f);
        play.StepFor(0.25f);
        Assert.True(animator.Current(0).Is("Locomotion"));
    }

    [Fact]
    public void Idle_animation_ends_when_the_character_starts_to_walk()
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

    [Theory, InlineData(0.4f), InlineData(0.8f), InlineData(1.2f), InlineData(1.7f), InlineData(2.6f)]
    public void Hooves_do_not_slide_over_the_ground(float speed)
    {
        Transform[] hooves = [.. ((string[])["hoof.L", "hoof.R", "heel.L", "heel.R"]).Select(name => animator.Transform.FindBelow(name)!)];
        float length = Resources.Load<SceneObject>("Models/tansy")!.Transform.FindBelow("hoof.L")!.Position.Y;       // from the joint down to the sole
        animator.SetFloat("RunSpeed", 1);
        var before = new Vector3[hooves.Length];
        float slideSpeeds = 0;
        int sampleCount = 0;
        for (int frame = 0; frame < 360; frame++)
        {
            animator.Transform.Position += new Vector3(0, 0, speed / 60);
            play.Step();
            for (int i = 0; i < hooves.Length; i++)
            {
                var sole = hooves[i].ToWorld(new(0, -length, 0));
                if (frame > 60 && sole.Y < 0.002f && before[i].Y < 0.002f)
                {
                    slideSpeeds += Math.Abs(sole.Z - before[i].Z) * 60;
                    sampleCount++;
                }
                before[i] = sole;
            }
        }
        Assert.True(sampleCount > 20);
        Assert.InRange(slideSpeeds / sampleCount, 0, speed * 0.12f);
    }
}
