using Kestry.Animations;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Animation;

namespace Kestry.Vellox.Tests;

/// <summary>What moves by itself, and more when a child taps it.</summary>
public sealed class AnsweringPropsTests
{
    [Theory]
    [InlineData("Props/Heights/Whirl", "wheel")]
    [InlineData("Props/Heights/WhirlSmall", "wheel")]
    [InlineData("Props/Heights/FeltSun", "sun")]
    public void A_tap_turns_it_fast_and_then_it_goes_on_as_before(string path, string part)
    {
        using var play = new Play();
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.FieldOfView) = (true, 30);
        camera.Transform.Place(new(0, 9.4f, -13), Quaternion.Identity);
        camera.Transform.LookAlong(new(0, -0.72f, 1));
        _ = TouchManager.Instance;
        TouchManager.Instance.AddCamera(camera);
        var prop = Objects.Copy(Resources.Load<SceneObject>(path)!);
        prop.SetActive(true);
        play.StepFor(0.5f);
        var turning = prop.AllInChildren<Transform>().Single(child => child.Name == part);

        float before = Turned();
        play.Hand.Tap(camera.WorldToScreen(turning.Position).XY());
        play.StepFor(0.6f);
        float after = Turned();
        Assert.True(after > before * 3, $"{after} degrees after the tap, {before} before");
        play.StepFor(5);
        Assert.InRange(Turned(), 0.01f, 8);

        float Turned()
        {
            var from = turning.LocalRotation;
            play.StepFor(0.1f);
            return 2 * MathF.Acos(Math.Min(1, MathF.Abs(Quaternion.Dot(from, turning.LocalRotation)))) * 180 / MathF.PI;
        }
    }

    /// <summary>Of each thing two stand there, out of each other's reach. Both were tapped before, and one of them is once more.</summary>
    /// <param name="later">Seconds after the end of the first movement; none is the first tap.</param>
    [Theory, InlineData(null), InlineData(0.1f), InlineData(0.5f)]
    public void Whatever_is_to_move_at_a_tap_does_so_each_time(float? later)
    {
        using var play = new Play();
        var things = Files.Below("Props").Where(static file => file.Kind == ".template.json").Select(static file => Resources.Load<SceneObject>(file.Path)!).Where(static thing => thing.Get<TapPropAnimation>() is not null)
            .Select(static (thing, i) => (thing.Name, Touched: Objects.Copy(thing, Spot(i, 0)), Other: Objects.Copy(thing, Spot(i, 20)))).Where(static pair => pair.Touched.InChildren<Renderer>(inactive: true) is not null).ToList();
        foreach (var (_, touched, other) in things)
        {
            touched.SetActive(true);
            other.SetActive(true);
        }
        play.StepFor(0.2f);
        if (later is not null)
            foreach (var (_, touched, other) in things)
            {
                Tap(touched);
                Tap(other);
            }
        var due = things.ConvertAll(thing => later is { } seconds ? (int)(60 * (LengthOf(thing.Touched.InChildren<KestryAnimator>()!) + seconds)) : 0);
        var still = things.Select(static thing => thing.Name).ToHashSet();
        Assert.NotEmpty(still);
        for (int frame = 0; frame < due.Max() + 40; frame++, play.Step())
            for (int i = 0; i < things.Count; i++)
            {
                var (name, touched, other) = things[i];
                if (frame == due[i]) Tap(touched);
                if (frame > due[i] && frame < due[i] + 40 && touched.AllInChildren<Transform>().Zip(other.AllInChildren<Transform>()).Any(static pair => DiffersFrom(pair.First, pair.Second))) still.Remove(name);
            }
        Assert.Empty(still);

        static void Tap(SceneObject thing) => thing.Get<Prop>()!.OnTouchBegan(default);
        static float LengthOf(KestryAnimator moves) => moves.GetAnimationClipLength(moves.CurrentAnimation);

        static Transform Spot(int i, float z)
        {
            var spot = Objects.New("Spot").Transform;
            spot.Position = new(i * 20, 0, z);
            return spot;
        }

        static bool DiffersFrom(Transform one, Transform other) => Vector3.Distance(one.LocalPosition, other.LocalPosition) > 0.01f
            || Vector3.Distance(one.LocalScale, other.LocalScale) > 0.01f || MathF.Abs(Quaternion.Dot(one.LocalRotation, other.LocalRotation)) < 0.9999f;
    }

    [Fact]
    public void Who_bumps_into_a_thing_moves_it_also_in_a_way_that_its_animator_has_to_learn()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Drum.asset.json", """{"type": "Controller", "PlaysByName": true, "Placeholders": 1}""");
        content.Write("test/Drum.template.json", """
            {"name": "Drum", "active": false, "components": [{"type": "BoxCollider"}, {"type": "KestryAnimator"}, {"type": "CollisionReactionAnimation", "_animator": "#", "_clip": "Props/Moves/Shake"}],
             "children": [{"name": "Root", "components": [{"type": "Animator", "Controller": "Drum"}]}]}
            """);
        using var play = new Play();
        var drum = Objects.Copy(Resources.Load<SceneObject>("Drum")!);
        drum.SetActive(true);
        play.Step();
        var stick = Objects.New("Stick");
        stick.Transform.Position = new(0, 3, 0);
        stick.Add<SphereCollider>();
        stick.Add<Rigidbody>();
        play.StepUntil(() => drum.Get<KestryAnimator>()!.IsPlaying("Shake"), seconds: 2);
    }

    [Fact]
    public void A_drum_rumbles_until_the_last_one_who_pushes_it_is_gone()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Drum.template.json", """
            {"name": "Drum", "active": false, "components": [{"type": "BoxCollider"}, {"type": "CollisionReactivePropAudio", "_audioDataSettings": [
              {"_useTags": true, "_collisionTags": ["Wooden"], "_audioData": {"LoopClipWhilePushing": true, "LoopingAudioClip": "Audio/SFX/KnockWood"}}]}]}
            """);
        using var play = new Play();
        using var audio = new AudioService();
        CoreServices.Set<IAudioService>(audio);
        _ = AudioManager.Instance;
        Objects.Copy(Resources.Load<SceneObject>("Drum")!).SetActive(true);
        foreach (var stick in (SceneObject[])[Push(0.749f), Push(-0.749f)])
        {
            play.StepFor(1);
            Assert.Single(AudioManager.Instance.LoopingSFXs);
            Objects.Destroy(stick);
        }
        play.StepFor(1);
        Assert.Empty(AudioManager.Instance.LoopingSFXs);

        static SceneObject Push(float x)
        {
            var stick = Objects.New("Stick");
            stick.Transform.Position = new(x, 0, 0);
            stick.Add<GameObjectTags>().Add(PropTags.Wooden);
            stick.Add<BoxCollider>().Size = new(0.5f);
            stick.Add<Rigidbody>().Kinematic = true;
            return stick;
        }
    }

    [Fact]
    public void A_sunflower_nods_to_whoever_comes_by_and_sways_on_afterwards()
    {
        using var play = new Play();
        var flower = Objects.Copy(Resources.Load<SceneObject>("Props/Garden/NodHoney")!);
        flower.SetActive(true);
        var head = flower.AllInChildren<Transform>().Single(child => child.Name == "head");
        var friend = Objects.New("Friend");
        friend.Transform.Position = new(5, 0, 0);
        friend.Add<GameObjectTags>().Add(Stages.StageTags.PlayerCharacter);

        float alone = Bow();
        friend.Transform.Position = new(1, 0, 0);
        Assert.True(Bow() > alone + 10);
        friend.Transform.Position = new(5, 0, 0);
        play.StepFor(3);
        Assert.InRange(Bow(), alone * 0.5f, alone * 1.5f);

        float Bow()
        {
            float most = 0;
            var upright = Quaternion.Identity;
            for (int i = 0; i < 180; i++, play.Step()) most = Math.Max(most, 2 * MathF.Acos(Math.Min(1, MathF.Abs(Quaternion.Dot(upright, head.LocalRotation)))) * Maths.ToDegrees);
            return most;
        }
    }
}
