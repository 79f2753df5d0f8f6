using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>The child touches the friend whom it plays, or only looks at her.</summary>
public sealed class PlayerCharacterTouchTests : IDisposable
{
    private readonly Play play = new();

    public PlayerCharacterTouchTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        Navigator.SetPosition(new(2, 0, -3));
        play.StepFor(2.5f);
        play.Hand.Tap(OnScreen(Place + new Vector3(0, 0, 3.2f)));
        play.StepUntil(static () => Body.Forward.Z > 0.9f && !Navigator.Agent!.HasPath, seconds: 3);
        play.StepFor(0.5f);
    }

    public void Dispose() => play.Dispose();

    private static ICharacter Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static ICharacterNavigator Navigator => Friend.GetCachedComponent<ICharacterNavigator>()!;
    private static Animator Moves => Friend.GetCachedComponent<ICharacterAnimator>()!.MainAnimator!;
    private static Transform Body => Friend.SceneObject!.Transform;
    private static Vector3 Place => Body.Position;
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector2 Head => OnScreen(Place + new Vector3(0, 0.9f, 0));

    [Theory, InlineData(0), InlineData(0.4f)]               // some fingers are slow
    public void Touched_she_turns_to_the_child_and_hops(float seconds)
    {
        var before = Place;
        play.Hand.Press(Head);
        play.StepFor(seconds);
        play.Hand.Lift();
        play.StepFor(0.6f);
        Assert.True(Moves.Current(0).Is("HappyDance"));
        Assert.InRange(Body.Forward.Z, -1, -0.95f);
        Assert.InRange(Vector3.Distance(Place, before), 0, 0.1f);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_finger_that_stays_on_her_or_moves_away_leads_her(bool moves)
    {
        var before = Place;
        play.Hand.Press(Head);
        if (moves) play.Hand.Move(OnScreen(Place + new Vector3(-3, 0, 0)));
        play.StepFor(moves ? 0.5f : 1.5f);
        Assert.True(Vector3.Distance(Place, before) > 0.4f);
        play.Hand.Lift();
        play.StepFor(0.3f);
        Assert.False(Moves.Current(0).Is("HappyDance"));
    }

    [Fact]
    public void Left_alone_she_turns_to_the_child_and_waves_before_the_view_comes_nearer()
    {
        play.StepUntil(static () => Moves.Current(3).Is("Wave"), seconds: 10);
        Assert.InRange(Body.Forward.Z, -1, -0.95f);

        // Wherever she comes to then, she looks first.
        Navigator.SetDestination(Place + new Vector3(0, 0, -2), overrideControlLock: false);
        play.StepFor(0.5f);
        play.StepUntil(static () => !Navigator.Agent!.HasPath);
        play.StepFor(2.5f);
        Assert.False(Moves.Current(3).Is("Wave"));
    }

    [Theory, InlineData(false), InlineData(true)]            // nobody may walk about yet when a new child first touches her
    public void Who_sits_laughs_and_stays(bool isHeldByStory)
    {
        var seat = Objects.FindActive<CharacterAnchorHotspotProp>().First(static seat => seat.HasOpenSlot());
        Navigator.SetPosition(seat.Transform.Position - new Vector3(0, 0, 1));
        Assert.True(seat.TryAnchorPlayableCharacter(Navigator));
        play.StepFor(4);
        CharacterUtilities.SetCharacterControlsLocked(isHeldByStory, this, stopCharacter: false);
        play.Hand.Tap(Head);
        play.StepFor(0.3f);
        Assert.True(Moves.Current(3).Is("Giggle"));
        play.StepFor(1);
        Assert.True(Navigator.IsOnAnchor);
    }

    [Theory, InlineData(-50), InlineData(50)]
    public void Who_sits_looks_round_to_the_child_until_she_gets_up(float aside)
    {
        var seat = Objects.FindActive<CharacterAnchorHotspotProp>().First(static seat => seat.HasOpenSlot());
        Navigator.SetPosition(seat.Transform.Position - new Vector3(0, 0, 1));
        Assert.True(seat.TryAnchorPlayableCharacter(Navigator));
        play.StepFor(4);
        Body.LookAlong(Vector3.Transform(-Vector3.UnitZ, Maths.Rotation(aside, Vector3.UnitY)));
        play.StepFor(0.5f);
        Assert.InRange(AwayFromChild(), 35, 65);
        play.Hand.Tap(Head);
        play.StepFor(1.5f);
        Assert.InRange(AwayFromChild(), 0, 15);
        play.StepFor(5);
        Assert.InRange(AwayFromChild(), 35, 65);

        play.Hand.Tap(Head);
        play.StepFor(0.5f);
        play.Hand.Tap(OnScreen(Place + new Vector3(0, 0, 4)));
        play.StepFor(2);
        Assert.False(Navigator.IsOnAnchor);
        Assert.InRange(Maths.Angle(Body.FindBelow("head")!.Forward.WithY(0), Body.Forward), 0, 15);

        // Degrees between her nose and the viewer.
        static float AwayFromChild() => Maths.Angle(Body.FindBelow("head")!.Forward.WithY(0), (Camera.Main!.Transform.Position - Place).WithY(0));
    }
}
