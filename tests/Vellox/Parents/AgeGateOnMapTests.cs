using Kestry.AgeGates;
using Kestry.Cameras;
using Kestry.Flow;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests.Parents;

public sealed class AgeGateOnMapTests
{
    [Fact]
    public void Age_gate_in_world_space_covers_the_map_and_receives_the_touches()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        int mapSortingOrder = Objects.Find("WorldMap")!.InChildren<Canvas>()!.SortingOrder;
        var result = AgeGateChallengeResult.Cancelled;
        var gate = new AgeGateBuilder { FlowAction = "GO_TO_SEQUENCE_AGE_GATE" };
        gate.Closed += closed => result = closed;
        gate.ShowAgeGate();
        play.AwaitView("SequenceGate");
        Assert.All(Objects.Find("SequenceGate")!.AllInChildren<Renderer>(), part =>
            Assert.True(part.SortingOrder > mapSortingOrder, $"{part.Name} is drawn below the map"));
        play.StepFor(TapSeries.ReactionTime);
        foreach (char digit in ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer)
        {
            var key = Objects.Find("Key" + digit)!.Transform;
            play.Hand.Tap(CameraManager.Instance.GUICamera!.WorldToScreen(key.Position).XY());
        }
        play.AwaitView("WorldMap");
        play.StepFor(0.5f);
        Assert.Equal((AgeGateChallengeResult.Success, "WorldMap"), (result, FlowManager.Instance.CurrentView?.Name));
    }

    [Fact]
    public void Game_continues_however_the_player_leaves_the_age_gate()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        Action[] waysToLeave =
        [
            AnswerWrongTwice,
            () => play.Tap("Close"),
            () => play.Hand.PressKey(Key.Escape),
            () => play.Hand.Tap(new(15, 15))
        ];
        foreach (var leave in waysToLeave)
        {
            OpenAgeGate();
            leave();
            play.AwaitView("WorldMap");
            Assert.True(Input.MultiTouch);
        }
        play.TapOnMap("Beach");
        play.Arrive("Beach");

        play.OpenMap();
        OpenAgeGate();
        Assert.True(Journey.Begin("GO_TO_SALTMEREBAY_STAGE", null));          // as after a tap on a character's marker
        play.Arrive("SaltmereBay");
        Assert.Empty(Objects.FindActive<AgeGate>());
        Assert.True(Input.MultiTouch);
        play.Travel("Beach");

        void OpenAgeGate()
        {
            play.Tap("Gear");
            play.AwaitView("AgeGate");
            // A new age gate ignores taps beside it for a moment; later, such a tap closes it.
            play.StepFor(1);
        }

        void AnswerWrongTwice()
        {
            for (int i = 0; i < 2; i++)
            {
                var answer = ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer;
                var wrong = answer.StartsWith("12", StringComparison.Ordinal) ? "34" : "12";
                for (int k = 0; k < answer.Length; k++) play.Tap("Key" + wrong[k % 2]);
                play.StepFor(1.1f);
            }
        }
    }
}
