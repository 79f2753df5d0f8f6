using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>How the player character reacts when the player touches it, or only watches.</summary>
[Trait("Process", "4")]
public sealed class PlayerCharacterTouchTests : IDisposable
{
    private readonly Play _play = new();

    public PlayerCharacterTouchTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.RemoveStrollers();
        Navigator.SetPosition(new(2, 0, -3));
        _play.StepFor(2.5f);
        _play.Hand.Tap(ToScreen(Position + new Vector3(0, 0, 3.2f)));
        _play.StepUntil(static () => Body.Forward.Z > 0.9f && !Navigator.Agent!.HasPath, seconds: 3);
        _play.StepFor(0.5f);
    }

    public void Dispose() => _play.Dispose();

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static ICharacterNavigator Navigator => Character.GetCachedComponent<ICharacterNavigator>()!;
    private static Animator BodyAnimator => Character.GetCachedComponent<ICharacterAnimator>()!.MainAnimator!;
    private static Transform Body => Character.SceneObject!.Transform;
    private static Vector3 Position => Body.Position;
    private static Vector2 ToScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector2 Head => ToScreen(Position + new Vector3(0, 0.9f, 0));

    [Theory, InlineData(0), InlineData(0.4f)]               // children may tap slowly
    public void Tapped_character_turns_to_the_camera_and_hops(float seconds)
    {
        var start = Position;
        _play.Hand.Press(Head);
        _play.StepFor(seconds);
        _play.Hand.Lift();
        _play.StepFor(0.6f);
        Assert.True(BodyAnimator.Current(0).Is("HappyDance"));
        Assert.InRange(Body.Forward.Z, -1, -0.95f);
        Assert.InRange(Vector3.Distance(Position, start), 0, 0.1f);
    }

    [Fact]
    public void Laughs_of_a_character_vary_in_pitch()
    {
        var pitches = new HashSet<float>();
        for (int i = 0; i < 3; i++)
        {
            _play.Hand.Tap(Head);
            var sources = Objects.FindActive<AudioSource>();
            var laugh = sources.Single(static source => source is { IsPlaying: true, Clip.Name: "LaughTansy" });
            pitches.Add(laugh.Pitch);
            _play.StepFor(3);
        }
        Assert.Equal(3, pitches.Count);
        Assert.All(pitches, static pitch => Assert.InRange(pitch, 0.95f, 1.05f));
    }

    [Fact]
    public void Touch_that_is_dragged_away_from_the_character_leads_it()
    {
        var start = Position;
        _play.Hand.Press(Head);
        _play.Hand.Move(ToScreen(Position + new Vector3(-3, 0, 0)));
        _play.StepFor(0.5f);
        Assert.True(Vector3.Distance(Position, start) > 0.4f);
        _play.Hand.Lift();
        _play.StepFor(0.3f);
        Assert.False(BodyAnimator.Current(0).Is("HappyDance"));
    }

    /// <summary>
    /// The view must not move to the character during the drag, or the finger would lead it somewhere else.
    /// </summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Character_that_waits_in_the_stage_can_be_dragged_to_another_place(bool isMouse)
    {
        var waiting = Body;
        _play.ChangeCharacter("Brisa");
        Navigator.SetPosition(new(-0.5f, 0, -3));
        _play.StepFor(3);
        var goal = waiting.Position + new Vector3(1.5f, 0, -1.5f);
        var (start, end) = (ToScreen(waiting.Position + new Vector3(0, 0.6f, 0)), ToScreen(goal));
        for (int frame = 0; frame < 120; frame++)
        {
            var point = Vector2.Lerp(start, end, Math.Min(1, frame / 20f));
            if (isMouse) _play.Hand.Mouse(point, held: true);
            else _play.Hand.Move(point);
        }
        if (isMouse) _play.Hand.Mouse(end);
        else _play.Hand.Lift();
        Assert.Same(waiting, Body);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.7f);
        _play.StepFor(2);
        Assert.InRange(Head.X, 560, 720);
    }

    /// <summary>The character used to run away from the finger, even through an exit.</summary>
    [Theory, InlineData(0), InlineData(0.07f)]
    public void Character_that_is_stroked_stays_and_hops_when_the_finger_is_lifted(float strokeLength)
    {
        var start = Position;
        _play.Hand.Press(Head);
        for (int frame = 0; frame < 180; frame++)
        {
            float distance = MathF.Abs(MathF.Sin(frame * 0.1f)) * strokeLength * Display.Main.RenderingSize.Y;
            _play.Hand.Move(Head - new Vector2(0, distance));
        }
        Assert.InRange(Vector3.Distance(Position, start), 0, 0.1f);
        _play.Hand.Lift();
        _play.StepFor(0.6f);
        Assert.True(BodyAnimator.Current(0).Is("HappyDance"));
    }

    [Fact]
    public void Idle_character_turns_and_waves_before_the_camera_moves_closer()
    {
        _play.StepUntil(static () => BodyAnimator.Current(3).Is("Wave"), seconds: 10);
        Assert.InRange(Body.Forward.Z, -1, -0.95f);

        // After a walk, the character first turns to the camera, and does not wave yet.
        Navigator.SetDestination(Position + new Vector3(0, 0, -2), overrideControlLock: false);
        _play.StepFor(0.5f);
        _play.StepUntil(static () => !Navigator.Agent!.HasPath);
        _play.StepFor(2.5f);
        Assert.False(BodyAnimator.Current(3).Is("Wave"));
    }

    [Fact]
    public void Head_turns_to_the_touched_point_before_the_body()
    {
        _play.StepFor(2);                                   // now the character faces the camera
        var goal = Position + new Vector3(-2.5f, 0, 0.5f);
        _play.Hand.Press(ToScreen(goal));
        _play.StepUntil(() => AngleToGoal(Body.FindBelow("head")!) < 15, seconds: 1);
        Assert.True(AngleToGoal(Body) > 30);

        float AngleToGoal(Transform part) => Maths.Angle(part.Forward.WithY(0), (goal - Position).WithY(0));
    }

    [Theory, InlineData(-2.5f, 0.5f), InlineData(2, 0.3f), InlineData(0.6f, 2.6f)]
    public void Head_looks_ahead_while_the_character_arrives(float x, float z)
    {
        Navigator.SetDestination(Position + new Vector3(x, 0, z), overrideControlLock: false);
        _play.StepUntil(static () => Navigator.Agent!.RemainingDistance < 0.6f, seconds: 3);
        for (int i = 0; i < 60; i++)
        {
            Assert.InRange(Maths.Angle(Body.FindBelow("head")!.Forward.WithY(0), Body.Forward), 0, 20);
            _play.Step();
        }
    }

    /// <param name="isControlLocked">
    /// When a new player touches the character for the first time, the controls are still locked.
    /// </param>
    /// <param name="isSeatTapped">The legs of the character are in front of the seat.</param>
    [Theory, InlineData(false, false), InlineData(true, false), InlineData(false, true)]
    public void Sitting_character_giggles_when_tapped_and_stays_seated(bool isControlLocked, bool isSeatTapped)
    {
        var seat = Objects.FindActive<CharacterAnchorHotspotProp>().First(static seat => seat.HasOpenSlot());
        Navigator.SetPosition(seat.Transform.Position - new Vector3(0, 0, 1));
        Assert.True(seat.TryAnchorPlayableCharacter(Navigator));
        _play.StepFor(4);
        CharacterUtilities.SetCharacterControlsLocked(isControlLocked, this, stopCharacter: false);
        _play.Hand.Tap(isSeatTapped ? Play.PointOf(seat.Object) : Head);
        _play.StepFor(0.3f);
        Assert.True(BodyAnimator.Current(3).Is("Giggle"));
        _play.StepFor(1);
        Assert.True(Navigator.IsOnAnchor);
    }

    [Theory, InlineData(-50), InlineData(50)]
    public void Sitting_character_looks_at_the_camera_after_a_tap(float angle)
    {
        var seat = Objects.FindActive<CharacterAnchorHotspotProp>().First(static seat => seat.HasOpenSlot());
        Navigator.SetPosition(seat.Transform.Position - new Vector3(0, 0, 1));
        Assert.True(seat.TryAnchorPlayableCharacter(Navigator));
        _play.StepFor(4);
        Body.LookAlong(Vector3.Transform(-Vector3.UnitZ, Maths.Rotation(angle, Vector3.UnitY)));
        _play.StepFor(0.5f);
        Assert.InRange(HeadAngleToCamera(), 35, 65);
        _play.Hand.Tap(Head);
        _play.StepFor(1.5f);
        Assert.InRange(HeadAngleToCamera(), 0, 15);
        _play.StepFor(5);
        Assert.InRange(HeadAngleToCamera(), 35, 65);

        _play.Hand.Tap(Head);
        _play.StepFor(0.5f);
        _play.Hand.Tap(ToScreen(Position + new Vector3(0, 0, 4)));
        _play.StepFor(2);
        Assert.False(Navigator.IsOnAnchor);
        Assert.InRange(HeadAngleTo(Navigator.Agent!.Destination), 0, 15);

        // Both return the angle in degrees between the direction of the head and the target.
        static float HeadAngleToCamera() => HeadAngleTo(Camera.Main!.Transform.Position);
        static float HeadAngleTo(Vector3 target) =>
            Maths.Angle(Body.FindBelow("head")!.Forward.WithY(0), (target - Position).WithY(0));
    }
}
