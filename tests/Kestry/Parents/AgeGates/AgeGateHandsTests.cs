using Kestry.AgeGates;

namespace Kestry.Tests.Parents.AgeGates;

/// <summary>
/// A parent answers the age gate while the child has a hand on the screen, or the child tries to pass it with both
/// hands.
/// </summary>
public sealed class AgeGateHandsTests : IDisposable
{
    private readonly AgeGateFixture _fixture = new();

    public void Dispose() => _fixture.Dispose();

    private void Press(int finger, Vector2 position)
    {
        Input.Devices.Touches[finger] = position;
        _fixture.Play.Step(2);
    }

    private void Lift(int finger)
    {
        Input.Devices.EndTouch(finger);
        _fixture.Play.Step(2);
    }

    private static Vector2 KeyAt(char digit) => Play.PointOf(Objects.Find("Key" + digit)!);

    private void RestPalm(Vector2 position)
    {
        for (int i = 0; i < 3; i++) Press(5 + i, position + new Vector2(30 * i, 0));
        _fixture.Play.StepFor(1);
    }

    [Theory, InlineData(20, 20), InlineData(700, 470)]            // beside the age gate, and on its keys
    public void Each_digit_counts_once_while_two_hands_type_and_a_palm_rests_on_the_screen(float x, float y)
    {
        _fixture.OpenGate();
        RestPalm(new(x, y));
        var answer = ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
        for (int i = 0; i < answer.Length; i++)
        {
            Press(i % 2, KeyAt(answer[i]));                 // the other hand is still on the previous key
            if (i > 0) Lift((i + 1) % 2);
            _fixture.Play.StepFor(0.15f);
            Press(3, KeyAt(answer[i]) + new Vector2(15, 0));                        // a second finger on the same key
            Lift(3);
        }
        Input.Devices.Touches.Clear();
        _fixture.Play.StepFor(2);
        Assert.Equal("opened succeeded Success", string.Join(" ", _fixture.Results));
    }

    [Theory, InlineData(1, false), InlineData(1, true), InlineData(2, false), InlineData(4, false), InlineData(4, true)]
    public void Parent_can_answer_while_the_hand_of_a_child_shifts_beside_the_age_gate(int fingers, bool rolls)
    {
        _fixture.OpenGate();
        var hand = new RestingHand(_fixture.Play, new(50, 250), fingers, rolls).PutDown();
        hand.StepFor(2.5f);
        foreach (char digit in ((IAnswerableChallenge)AgeGateFixture.Gate!.Challenge!).Answer)
        {
            Input.Devices.Touches[8] = KeyAt(digit);
            hand.StepFor(0.1f);
            Input.Devices.EndTouch(8);
            hand.StepFor(0.8f);
        }
        hand.StepFor(2);
        Assert.Equal("opened succeeded Success", string.Join(" ", _fixture.Results));
    }

    [Theory, InlineData(1, false, 1), InlineData(1, false, 7), InlineData(1, true, 3), InlineData(3, false, 1), InlineData(3, false, 7)]
    public void Hand_that_only_rests_beside_the_age_gate_does_not_close_it(int fingers, bool rolls, float seconds)
    {
        _fixture.OpenGate();
        var hand = new RestingHand(_fixture.Play, new(50, 250), fingers, rolls).PutDown();
        hand.StepFor(seconds);
        hand.Lift();
        _fixture.Play.StepFor(1);
        Assert.Equal("opened", string.Join(" ", _fixture.Results));
    }

    [Fact]
    public void Hand_that_slides_onto_the_age_gate_after_a_rest_does_not_close_it()
    {
        _fixture.OpenGate();
        Press(0, new(50, 250));
        _fixture.Play.StepFor(1);
        for (int i = 0; i < 30; i++) Press(0, new(50 + 20 * i, 250));
        Lift(0);
        _fixture.Play.StepFor(1);
        Assert.Equal("opened", string.Join(" ", _fixture.Results));
    }

    [Fact]
    public void Exit_gate_accepts_a_finger_beside_a_resting_palm_but_no_hand()
    {
        _fixture.OpenGate(AgeGateChallengeType.ExitGate);
        var random = new Random(1);
        for (int i = 0; i < 100; i++)
        {
            var shirt = Play.PointOf(Objects.Find("Shirt" + random.Next(1, 10))!);
            int fingers = random.Next(2, 6);
            for (int finger = 0; finger < fingers; finger++)
                Press(finger, shirt + new Vector2(random.Next(-60, 60), random.Next(-60, 60)));
            _fixture.Play.Step(random.Next(60));
            for (int finger = 0; finger < fingers; finger++) Lift(finger);
        }
        Assert.DoesNotContain(_fixture.Events, static line => line.StartsWith("AttemptGate", StringComparison.Ordinal));

        RestPalm(new(20, 20));
        _fixture.Perform("right");
        Assert.Equal("opened succeeded Success", string.Join(" ", _fixture.Results));
    }
}
