using Kestry.Animations;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Animation;

namespace Kestry.Vellox.Tests;

/// <summary>Tests props that react to taps, collisions, or characters nearby.</summary>
public sealed class PropReactionTests
{
    [Theory]
    [InlineData("Props/Heights/Whirl", "wheel")]
    [InlineData("Props/Heights/WhirlSmall", "wheel")]
    [InlineData("Props/Heights/FeltSun", "sun")]
    public void Tapped_prop_rotates_faster_for_a_while(string path, string part)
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
        var rotatingPart = prop.AllInChildren<Transform>().Single(child => child.Name == part);

        float before = MeasureRotation();
        play.Hand.Tap(camera.WorldToScreen(rotatingPart.Position).XY());
        play.StepFor(0.6f);
        float after = MeasureRotation();
        Assert.True(after > before * 3, $"{after} degrees after the tap, {before} before");
        play.StepFor(5);
        Assert.InRange(MeasureRotation(), 0.01f, 8);

        float MeasureRotation()
        {
            var from = rotatingPart.LocalRotation;
            play.StepFor(0.1f);
            float dot = MathF.Abs(Quaternion.Dot(from, rotatingPart.LocalRotation));
            return 2 * MathF.Acos(Math.Min(1, dot)) * 180 / MathF.PI;
        }
    }

    /// <summary>Creates two copies of each prop, far from each other.</summary>
    /// <remarks>Taps one of them, which then has to move differently from the other one.</remarks>
    /// <param name="later">
    /// If not null, both copies of each prop are tapped first, which starts an animation. The tap that is tested
    /// follows this many seconds after the end of the animation.
    /// </param>
    [Theory, InlineData(null), InlineData(0.1f), InlineData(0.5f)]
    public void Prop_with_a_tap_animation_moves_at_each_tap(float? later)
    {
        using var play = new Play();
        var templates = Files.Below("Props")
            .Where(static file => file.Kind == ".template.json")
            .Select(static file => Resources.Load<SceneObject>(file.Path)!)
            .Where(static prop => prop.Get<TapPropAnimation>() is not null);
        var props = templates
            .Select(static (prop, i) => (
                prop.Name,
                Touched: Objects.Copy(prop, CreateAnchor(i, 0)),
                Other: Objects.Copy(prop, CreateAnchor(i, 20))))
            .Where(static pair => pair.Touched.InChildren<Renderer>(inactive: true) is not null)
            .ToList();
        foreach (var (_, touched, other) in props)
        {
            touched.SetActive(true);
            other.SetActive(true);
        }
        play.StepFor(0.2f);
        if (later is not null)
            foreach (var (_, touched, other) in props)
            {
                Tap(touched);
                Tap(other);
            }
        var tapFrames = props.ConvertAll(prop => FindTapFrame(prop.Touched));
        var motionless = props.Select(static prop => prop.Name).ToHashSet();
        Assert.NotEmpty(motionless);
        for (int frame = 0; frame < tapFrames.Max() + 40; frame++, play.Step())
            for (int i = 0; i < props.Count; i++)
            {
                var (name, touched, other) = props[i];
                if (frame == tapFrames[i]) Tap(touched);
                if (frame <= tapFrames[i] || frame >= tapFrames[i] + 40) continue;
                var parts = touched.AllInChildren<Transform>().Zip(other.AllInChildren<Transform>());
                if (parts.Any(static pair => DiffersFrom(pair.First, pair.Second))) motionless.Remove(name);
            }
        Assert.Empty(motionless);

        static void Tap(SceneObject prop) => prop.Get<Prop>()!.OnTouchBegan(default);
        static float LengthOf(KestryAnimator animator) => animator.GetAnimationClipLength(animator.CurrentAnimation);

        int FindTapFrame(SceneObject prop)
        {
            if (later is not { } seconds) return 0;
            return (int)(60 * (LengthOf(prop.InChildren<KestryAnimator>()!) + seconds));
        }

        static Transform CreateAnchor(int i, float z)
        {
            var anchor = Objects.New("Spot").Transform;
            anchor.Position = new(i * 20, 0, z);
            return anchor;
        }

        static bool DiffersFrom(Transform one, Transform other)
        {
            if (Vector3.Distance(one.LocalPosition, other.LocalPosition) > 0.01f) return true;
            if (Vector3.Distance(one.LocalScale, other.LocalScale) > 0.01f) return true;
            return MathF.Abs(Quaternion.Dot(one.LocalRotation, other.LocalRotation)) < 0.9999f;
        }
    }

    [Fact]
    public void Collision_adds_its_clip_to_the_animator_and_plays_it()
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

    /// <summary>The end of a quest stops all looping sounds.</summary>
    [Theory, InlineData("tap"), InlineData("quest"), InlineData("leave")]
    public void Music_box_turns_and_sparkles_instead_of_the_music_until_it_stops(string end)
    {
        using var play = new Play();
        using var audio = new AudioService();
        CoreServices.Set<IAudioService>(audio);
        _ = AudioManager.Instance;
        var musicBox = Objects.Copy(Resources.Load<SceneObject>("Props/SaltmereBay/MusicBox")!);
        musicBox.SetActive(true);
        for (int time = 0; time < 2; time++)                 // it starts again after a single tap
        {
            Tap();
            for (int i = 0; i < 4; i++)                      // longer in total than the animation
            {
                play.StepFor(2.5f);
                AssertPlays(true);
            }
            if (end == "tap") Tap();
            else if (end == "quest") audio.StopLoopingAudio(fadeOut: true);
            else musicBox.SetActive(false);
            play.StepFor(0.5f);
            musicBox.SetActive(true);
            play.StepFor(0.5f);
            AssertPlays(false);
        }

        void Tap() => musicBox.Get<Prop>()!.OnTouchBegan(new());

        void AssertPlays(bool isExpected)
        {
            bool isTurning = musicBox.Get<KestryAnimator>()!.IsPlaying("Play");
            bool isSparkling = musicBox.InChildren<ParticleSystem>()!.IsEmitting;
            bool isSounding = AudioManager.Instance.LoopingSFXs.Count > 0;
            bool isMusicPaused = AudioPause.IsPaused(Sounds.Music);
            var expected = (isExpected, isExpected, isExpected, isExpected);
            Assert.Equal(expected, (isTurning, isSparkling, isSounding, isMusicPaused));
        }
    }

    [Fact]
    public void Inaudible_music_box_does_not_pause_the_music()
    {
        using var play = new Play();
        using var audio = new AudioService();
        CoreServices.Set<IAudioService>(audio);
        AudioManager.Instance.IsSFXMuted = true;
        var musicBox = Objects.Copy(Resources.Load<SceneObject>("Props/SaltmereBay/MusicBox")!);
        musicBox.SetActive(true);
        musicBox.Get<Prop>()!.OnTouchBegan(new());
        play.StepFor(0.5f);
        Assert.True(musicBox.Get<KestryAnimator>()!.IsPlaying("Play"));
        Assert.False(AudioPause.IsPaused(Sounds.Music));
    }

    [Fact]
    public void Push_sound_loops_until_the_last_pushing_object_is_destroyed()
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
        foreach (var stick in (SceneObject[])[CreateStick(0.749f), CreateStick(-0.749f)])
        {
            play.StepFor(1);
            Assert.Single(AudioManager.Instance.LoopingSFXs);
            Objects.Destroy(stick);
        }
        play.StepFor(1);
        Assert.Empty(AudioManager.Instance.LoopingSFXs);

        static SceneObject CreateStick(float x)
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
    public void Sunflower_nods_to_a_character_and_then_sways_as_before()
    {
        using var play = new Play();
        var flower = Objects.Copy(Resources.Load<SceneObject>("Props/Garden/NodHoney")!);
        flower.SetActive(true);
        var head = flower.AllInChildren<Transform>().Single(child => child.Name == "head");
        var character = Objects.New("Friend");
        character.Transform.Position = new(5, 0, 0);
        character.Add<GameObjectTags>().Add(Stages.StageTags.PlayerCharacter);

        float tiltAlone = MeasureMaxTilt();
        character.Transform.Position = new(1, 0, 0);
        Assert.True(MeasureMaxTilt() > tiltAlone + 10);
        character.Transform.Position = new(5, 0, 0);
        play.StepFor(3);
        Assert.InRange(MeasureMaxTilt(), tiltAlone * 0.5f, tiltAlone * 1.5f);

        float MeasureMaxTilt()
        {
            float maxTilt = 0;
            var upright = Quaternion.Identity;
            for (int i = 0; i < 180; i++, play.Step())
            {
                float dot = MathF.Abs(Quaternion.Dot(upright, head.LocalRotation));
                maxTilt = Math.Max(maxTilt, 2 * MathF.Acos(Math.Min(1, dot)) * Maths.ToDegrees);
            }
            return maxTilt;
        }
    }
}
