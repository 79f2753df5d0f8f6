using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Tests;

/// <summary>How the legs, ears and tail of a character react when its body turns.</summary>
public sealed class FollowThroughTests : IDisposable
{
    private const float SoleHeight = 0.01f;                 // metres; a hoof below this height stands on the ground

    private readonly Play _play = new();
    private readonly Transform _body;
    private readonly Transform[] _hooves;

    public FollowThroughTests()
    {
        var camera = Objects.New("Camera").Add<Camera>();   // characters that it does not show are not moved
        (camera.IsMain, camera.Transform.Position) = (true, new(0, 0.5f, -4));
        _body = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!).Transform;
        _hooves = [.. ((string[])["hoof.L", "hoof.R", "heel.L", "heel.R"]).Select(name => _body.FindBelow(name)!)];
        _play.StepFor(0.5f);
    }

    public void Dispose() => _play.Dispose();

    // The hoof bone of Tansy is this high above the ground.
    private static Vector3 SoleOf(Transform hoof) => hoof.ToWorld(new(0, -0.158f, 0));

    [Theory, InlineData(90, 0.1f), InlineData(160, 0.12f), InlineData(400, 0.5f)]
    public void Hooves_stand_still_or_step_while_the_body_turns(float degreesPerSecond, float maxSlideSpeed)
    {
        var before = _hooves.Select(SoleOf).ToArray();
        float distance = 0;
        int standing = 0, lifted = 0;
        for (int frame = 0; frame < 60; frame++)
        {
            _body.Rotate(Vector3.UnitY, degreesPerSecond / 60);
            _play.Step();
            for (int i = 0; i < _hooves.Length; i++)
            {
                var sole = SoleOf(_hooves[i]);
                if (sole.Y > SoleHeight || before[i].Y > SoleHeight) lifted++;
                else
                {
                    standing++;
                    distance += (sole - before[i]).WithY(0).Length();
                }
                before[i] = sole;
            }
        }
        Assert.InRange(distance * 60 / standing, 0, maxSlideSpeed);
        Assert.InRange(lifted, 10, standing * 3);
        _play.StepFor(1);
        foreach (var hoof in _hooves) Assert.InRange((SoleOf(hoof) - _body.Position).Length(), 0.2f, 0.32f);
    }

    /// <summary>Otherwise a gardener would lift its hoof while it digs, and stamp after each gesture.</summary>
    [Theory, InlineData("Townsfolk/GardeningMare", null), InlineData("Friends/Garrow", IdleGesture.Wave), InlineData("Friends/Garrow", IdleGesture.Giggle)]
    public void Standing_character_moves_its_hooves_as_animated(string template, IdleGesture? gesture)
    {
        var bodies = new Transform[2];
        for (int i = 0; i < bodies.Length; i++)
        {
            var character = Objects.Copy(Resources.Load<SceneObject>(template)!);
            character.Get<FollowThrough>()!.Enabled = i == 0;
            character.SetActive(true);
            bodies[i] = character.Transform;
        }
        _play.StepFor(0.5f);
        if (gesture is { } chosen)
            foreach (var character in bodies) character.Object.InChildren<Animator>()!.PlayGesture(chosen);
        for (int frame = 0; frame < 120; frame++)
        {
            _play.Step();
            var hoof = bodies[0].FindBelow("hoof.L")!.Position;
            var otherHoof = bodies[1].FindBelow("hoof.L")!.Position;
            Assert.InRange(Vector3.Distance(hoof, otherHoof), 0, 0.02f);
        }
    }

    [Fact]
    public void Ears_and_tail_swing_after_a_turn_and_come_to_rest()
    {
        Transform[] bones = [_body.FindBelow("ear.L")!, _body.FindBelow("ear.R")!, _body.FindBelow("tail")!];
        var rest = bones.Select(static bone => bone.LocalRotation).ToArray();
        var maxAngles = new float[bones.Length];
        for (int frame = 0; frame < 15; frame++)
        {
            _body.Rotate(Vector3.UnitY, 400 / 60f);
            _play.Step();
            for (int i = 0; i < bones.Length; i++)
            {
                float angle = Maths.Angle(rest[i], bones[i].LocalRotation);
                maxAngles[i] = Math.Max(maxAngles[i], angle);
            }
        }
        Assert.All(maxAngles, static angle => Assert.InRange(angle, 15, 60));
        _play.StepFor(2);
        for (int i = 0; i < bones.Length; i++) Assert.InRange(Maths.Angle(rest[i], bones[i].LocalRotation), 0, 15);
    }

    [Fact]
    public void Sitting_character_keeps_the_animated_pose_of_its_legs_when_its_seat_moves()
    {
        var animator = _body.Object.Get<ICharacterAnimator>()!.MainAnimator!;
        animator.SetTrigger("SitDownTrigger");
        _play.StepFor(2);
        var before = _hooves.Select(hoof => _body.ToLocal(SoleOf(hoof))).ToArray();
        for (int frame = 0; frame < 30; frame++)
        {
            _body.Rotate(Vector3.UnitY, 2);
            _body.Position += new Vector3(0, 0.005f, 0.02f);
            _play.Step();
            for (int i = 0; i < _hooves.Length; i++)
            {
                var sole = _body.ToLocal(SoleOf(_hooves[i]));
                Assert.InRange(Vector3.Distance(sole, before[i]), 0, 0.03f);
            }
        }
    }
}
