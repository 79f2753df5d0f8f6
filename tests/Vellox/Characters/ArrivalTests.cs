using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Tests the rule for places that take the controls from the player, such as exits and minigames: they start when the
/// character arrives where the player has sent it, and at no other time.
/// </summary>
[Trait("Process", "3")]
public sealed class ArrivalTests
{
    /// <summary>
    /// The path leads through an exit, the star of the flight show, or the ring of the bubble machine. The middle is a
    /// position in it.
    /// </summary>
    [Theory]
    [InlineData(9, 14, 12.5f, 13.8f, 16.5f, 13), InlineData(-17.2f, -16.2f, -13.4f, -16.2f, -9.6f, -16.2f), InlineData(15.5f, 0.4f, 14.8f, -1.2f, 13.6f, -4.4f)]
    public void Place_starts_only_if_the_player_sends_the_character_there(
        float startX, float startZ, float middleX, float middleZ, float endX, float endZ)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        Vector3 start = new(startX, 0, startZ), middle = new(middleX, 0, middleZ), end = new(endX, 0, endZ);

        GoToStart();
        play.LeadCharacter(() => end, until: () => HasStarted() || DistanceTo(end) < 0.9f);
        Assert.False(HasStarted(), "it started when a held touch led the character past");

        GoToStart();
        navigator.SetDestination(end, overrideControlLock: false);
        play.StepUntil(() => DistanceTo(middle) < 0.8f);
        play.OpenMap();
        play.StepFor(3);
        Assert.False(HasStarted(), "it started under the map");
        play.TapOnMap("Back");
        play.AwaitView("SaltmereBay_Stage");
        play.StepFor(2);
        Assert.False(HasStarted(), "it started after the map was closed");

        GoToStart();
        navigator.SetDestination(middle, overrideControlLock: false);
        play.StepUntil(HasStarted, seconds: 5);

        void GoToStart()
        {
            navigator.SetPosition(start);
            play.StepFor(1);
        }

        float DistanceTo(Vector3 position) => Vector3.Distance(navigator.Agent!.Transform.Position, position);
    }

    private static bool HasStarted() =>
        Game.IsCovered || Objects.FindActive<BubbleMakerMachine>().Any(static machine => machine.IsActive);

    /// <summary>
    /// The view follows the character, so a finger that rests on an exit soon points at the ground behind it. The
    /// character used to run on.
    /// </summary>
    /// <param name="isLifted">True if the finger is lifted before the character arrives.</param>
    [Theory]
    [InlineData(-9.4f, -16.2f, -13.4f, -16.2f, false), InlineData(-9.4f, -16.2f, -13.4f, -16.2f, true)]
    [InlineData(15.2f, -9.1f, 18.6f, -11.2f, false)]
    [InlineData(13.9f, -5.5f, 14.8f, -1.2f, false)]          // the ring of the bubble machine
    public void Finger_that_rests_on_an_exit_leads_the_character_into_it(
        float startX, float startZ, float exitX, float exitZ, bool isLifted)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        navigator.SetPosition(new(startX, 0, startZ));
        play.StepFor(1.5f);
        var exit = new Vector3(exitX, 0, exitZ);
        play.Hand.Press(Camera.Main!.WorldToScreen(exit).XY());
        if (isLifted)
        {
            play.StepUntil(() => Vector3.Distance(navigator.Agent!.Transform.Position, exit) < 2.5f);
            play.Hand.Lift();
        }
        play.StepUntil(HasStarted, seconds: 2.5f);
    }

    /// <summary>The only ground in front of the spectators is close to the star that starts the show.</summary>
    [Fact]
    public void Tap_on_a_spectator_does_not_start_the_flight_show()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        CharacterUtilities.ActiveNavigator!.SetPosition(new(-10.6f, 0, -18.2f));
        play.StepFor(1.5f);
        var spectator = Objects.Find("WatchesRight")!.Transform.Child(0).Position;
        play.Hand.Tap(Camera.Main!.WorldToScreen(spectator + new Vector3(0, 0.5f, 0)).XY());
        for (int frame = 0; frame < 300; frame++)
        {
            play.Step();
            Assert.False(HasStarted());
        }
    }

    /// <summary>
    /// A quick child taps the stairs again and again, and the character walks under the finger. It used to stop there.
    /// </summary>
    [Fact]
    public void Repeated_tap_on_an_exit_does_not_stop_the_character_that_walks_under_the_finger()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        CharacterUtilities.ActiveNavigator!.SetPosition(new(12.8f, 0, 11.4f));
        play.StepFor(1.5f);
        var finger = Camera.Main!.WorldToScreen(new(12.5f, 0, 14)).XY();
        play.Hand.Tap(finger);
        play.StepUntil(
            () => TouchManager.Instance.FindFirst(finger)?.Get<PlayerCharacterTouch>() is not null,
            seconds: 0.5f);
        play.Hand.Tap(finger);
        play.StepUntil(HasStarted, seconds: 5);
    }

    /// <summary>A quick child taps the exit again and again. The last taps hit the character, which stops.</summary>
    [Fact]
    public void Tap_on_a_character_that_arrives_in_an_exit_does_not_keep_it_there()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var navigator = CharacterUtilities.ActiveNavigator!;
        Vector3 exit = new(18.6f, 0, -11.2f);
        navigator.SetPosition(exit + new Vector3(-3.4f, 0, 2.1f));
        play.StepFor(1.5f);
        navigator.SetDestination(exit, overrideControlLock: false);
        play.StepUntil(() => Vector3.Distance(navigator.Agent!.Transform.Position, exit) < 0.9f);
        play.Hand.Tap(Camera.Main!.WorldToScreen(navigator.Agent!.Transform.Position + new Vector3(0, 0.6f, 0)).XY());
        play.StepUntil(static () => Game.IsCovered, seconds: 3);
    }
}
