namespace Kestry.Vellox.Tests;

/// <summary>The animation controller of the Trotlings, whose states and parameters the game uses by name.</summary>
public sealed class TrotlingMotionTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Animator _animator;

    public TrotlingMotionTests()
    {
        _animator = Objects.Copy(Resources.Load<SceneObject>("Models/tansy")!).Add<Animator>();
        _animator.Controller = Resources.Load<Controller>("Animation/Trotling");
        _play.Step();
    }

    public void Dispose() => _play.Dispose();

    private void StepUntilState(string state) =>
        _play.StepUntil(() => _animator.Current(0).Is(state) && !_animator.InTransition(0), 6);

    [Fact]
    public void Controller_has_all_states_and_parameters_that_the_game_uses()
    {
        var names = _animator.Parameters.Select(static parameter => parameter.Name);
        Assert.Empty(((string[])["RunSpeed", "Accelerating", "IdleBreak", "GetUpSpeedMultiplier", "HoofBrakeTrigger", "IdleReactionTrigger", "IdleInterrupt",
            "SitDownTrigger", "SitDownChairTrigger", "GetUpTrigger", "StartTalkingTrigger", "StopTalkingTrigger", "HappyDanceTrigger"]).Except(names));
        Assert.All((string[])["Locomotion", "HoofBrake", "Waiting", "Telescope"], state => Assert.True(_animator.HasState(0, state)));
    }

    [Theory, InlineData("SitDownTrigger"), InlineData("SitDownChairTrigger")]
    public void Character_stays_seated_even_while_talking_until_GetUpTrigger_is_set(string trigger)
    {
        _animator.SetTrigger(trigger);
        StepUntilState("Sit");
        _play.StepFor(5);
        Assert.True(_animator.Current(0).Is("Sit"));
        _animator.SetTrigger("StartTalkingTrigger");
        _play.StepFor(0.5f);
        Assert.True(_animator.Current(0).Is("Sit") && _animator.Current(1).Is("Talking"));
        _animator.SetTrigger("StopTalkingTrigger");
        _animator.SetTrigger("GetUpTrigger");
        StepUntilState("Locomotion");
        Assert.True(_animator.Current(1).Is("Silent"));
    }

    [Theory, InlineData("HoofBrakeTrigger", "HoofBrake"), InlineData("HappyDanceTrigger", "HappyDance")]
    public void Animator_returns_to_the_Locomotion_state_after_a_short_animation(string trigger, string state)
    {
        _animator.SetFloat("RunSpeed", 0.4f);
        _play.StepFor(0.3f);
        _animator.SetTrigger(trigger);
        StepUntilState(state);
        StepUntilState("Locomotion");
    }

    [Fact]
    public void Hop_ends_when_the_character_starts_to_walk()
    {
        _animator.SetTrigger("HappyDanceTrigger");
        StepUntilState("HappyDance");
        _animator.SetBool("Accelerating", true);
        _animator.SetFloat("RunSpeed", 0.2f);
        _play.StepFor(0.25f);
        Assert.True(_animator.Current(0).Is("Locomotion"));
    }

    [Fact]
    public void Idle_animation_ends_when_the_character_starts_to_walk()
    {
        _animator.SetInt("IdleBreak", 1);
        _animator.SetTrigger("IdleReactionTrigger");
        _play.Step();
        _animator.SetInt("IdleBreak", -1);
        _play.StepFor(0.5f);
        Assert.True(_animator.Current(0).Is("Locomotion") && _animator.Current(3).Is("ShakeMane"));
        _animator.SetFloat("RunSpeed", 0.5f);
        _play.StepFor(0.3f);
        Assert.True(_animator.Current(3).Is("None"));
    }

    [Theory, InlineData(0.4f), InlineData(0.8f), InlineData(1.2f), InlineData(1.7f), InlineData(2.6f)]
    public void Hooves_do_not_slide_over_the_ground(float speed)
    {
        Transform[] hooves = [.. ((string[])["hoof.L", "hoof.R", "heel.L", "heel.R"]).Select(name => _animator.Transform.FindBelow(name)!)];
        // From the joint down to the sole.
        float length = Resources.Load<SceneObject>("Models/tansy")!.Transform.FindBelow("hoof.L")!.Position.Y;
        _animator.SetFloat("RunSpeed", 1);
        var before = new Vector3[hooves.Length];
        float slideSpeeds = 0;
        int sampleCount = 0;
        for (int frame = 0; frame < 360; frame++)
        {
            _animator.Transform.Position += new Vector3(0, 0, speed / 60);
            _play.Step();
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
