using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Tests;

/// <summary>The player leads the player character through the town.</summary>
[Trait("Process", "3")]
public sealed class WalkingTests : IDisposable
{
    private readonly Play _play = new();
    private readonly ICharacter _tansy;

    public WalkingTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.RemoveStrollers();
        _tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        Navigator.SetPosition(new(-0.5f, 0, -1.9f));         // nothing is in the way here, up to 3 m to either side
        _play.StepFor(1.5f);
    }

    public void Dispose() => _play.Dispose();

    private Vector3 Position => _tansy.SceneObject!.Transform.Position;
    private ICharacterNavigator Navigator => _tansy.GetCachedComponent<ICharacterNavigator>()!;
    private static Vector2 ToScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private float Speed => Navigator.Agent!.Velocity.Length();

    [Fact]
    public void Character_starts_immediately_and_walks_to_the_tapped_position()
    {
        Navigator.SetPosition(new(-0.5f, 0, -1.4f));         // so that the tap does not hit a quest item
        _play.StepFor(1.5f);
        var (start, goal) = (Position, Position + new Vector3(2.5f, 0, -1));
        _play.Hand.Press(ToScreen(goal));
        _play.Step();
        Assert.NotEqual(start, Position);
        _play.Hand.Lift();
        _play.StepFor(0.6f);
        Assert.Equal(Navigator.Agent!.Speed, Speed, 0.1f);
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.25f);
        Assert.Equal(0, Speed);
    }

    /// <summary>The narrator says that Brisa is as fast as the wind.</summary>
    [Fact]
    public void Brisa_needs_less_time_for_a_walk_than_the_other_characters()
    {
        float tansysTime = TimeToWalk();
        _play.ChangeCharacter("Brisa");
        Assert.InRange(TimeToWalk(), 0.5f, tansysTime * 0.85f);

        float TimeToWalk()
        {
            var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
            var navigator = character.GetCachedComponent<ICharacterNavigator>()!;
            navigator.SetPosition(new(-3, 0, -1.9f));
            _play.StepFor(1.5f);
            double start = Clock.Time;
            navigator.SetDestination(new(2.5f, 0, -1.9f), overrideControlLock: true);
            _play.StepUntil(() => !navigator.Agent!.HasPath, seconds: 8);
            return (float)(Clock.Time - start);
        }
    }

    [Fact]
    public void Tapping_an_object_sends_the_character_in_front_of_it()
    {
        Objects.Find("ByThePost")!.SetActive(false);        // the character would stop in front of these NPCs
        var house = Objects.Find("Post")!.Transform.Position;
        _play.Hand.Tap(ToScreen(house + new Vector3(0.5f, 0, 0)));
        _play.StepFor(4);
        Assert.InRange(Vector3.Distance(Position, house), 1.5f, 4);
        Assert.True(Position.Z < house.Z);
    }

    [Fact]
    public void Tapping_a_roof_sends_the_character_to_the_front_of_the_house()
    {
        var house = Objects.Find("CottageHoney")!.Transform.Position;
        Navigator.SetPosition(house + new Vector3(0.5f, 0, -5));
        _play.StepFor(3);
        _play.Hand.Tap(ToScreen(house + new Vector3(0.8f, 2.6f, -0.4f)));
        _play.StepFor(4);
        Assert.InRange(Vector3.Distance(Position, house), 1.2f, 3.5f);
        Assert.True(Position.Z < house.Z);
    }

    [Fact]
    public void Teleported_character_can_be_sent_to_the_same_position_again()
    {
        Vector3 corner = new(-22.3f, 0, 16.6f);             // in this corner, the destination is always the same point
        for (int i = 0; i < 2; i++)
        {
            Navigator.SetPosition(corner + new Vector3(3, 0, 0));
            _play.StepFor(3);
            _play.Hand.Tap(ToScreen(corner));
            _play.StepFor(3);
            Assert.InRange(Vector3.Distance(Position, corner), 0, 1);
        }
    }

    [Fact]
    public void Character_follows_a_held_touch_and_stops_when_it_ends()
    {
        var start = Position;
        _play.Hand.Press(ToScreen(start + new Vector3(3, 0, -1)));
        _play.StepFor(0.5f);
        _play.Hand.Move(ToScreen(Position + new Vector3(-3, 0, -1)));
        _play.StepFor(1);
        Assert.True(Position.X < start.X);
        _play.Hand.Lift();
        _play.StepFor(0.4f);
        Assert.Equal(0, Speed);
    }

    [Fact]
    public void Character_goes_where_the_player_taps_while_a_palm_rests_on_the_ground()
    {
        Input.Devices.Touches[1] = ToScreen(Position + new Vector3(-2, 0, -1));
        _play.StepFor(0.6f);
        var goal = Position + new Vector3(2.5f, 0, 0);
        Input.Devices.Touches[2] = ToScreen(goal);
        _play.Step(5);
        Input.Devices.EndTouch(2);
        _play.StepFor(3);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.4f);
        Input.Devices.EndTouch(1);
        _play.StepFor(1);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.4f);
    }

    [Fact]
    public void Character_stays_near_a_prop_that_is_touched_while_a_palm_rests_on_the_ground()
    {
        var lamp = Objects.Copy(Resources.Load<SceneObject>("Props/SaltmereBay/lantern")!);
        lamp.SetActive(true);
        lamp.Transform.Position = Position + new Vector3(2, 0, -1);
        Input.Devices.Touches[1] = ToScreen(Position + new Vector3(-3, 0, -1));
        _play.StepFor(0.6f);
        Input.Devices.Touches[2] = ToScreen(lamp.Transform.Position + new Vector3(0, 0.5f, 0));
        _play.Step(5);
        Input.Devices.EndTouch(2);
        var stop = Position;
        _play.StepFor(1);
        Assert.InRange(Vector3.Distance(Position, stop), 0, 0.4f);
    }

    [Fact]
    public void Finger_that_leads_the_character_is_followed_until_another_one_moves()
    {
        var touches = Input.Devices.Touches;
        touches[1] = ToScreen(Position + new Vector3(-2, 0, -1));
        _play.StepFor(0.6f);
        touches[1] -= new Vector2(100, 0);
        _play.StepFor(0.3f);
        touches[2] = ToScreen(Position + new Vector3(3, 0, -1));               // a palm
        float x = Position.X;
        _play.StepFor(0.6f);
        Assert.True(Position.X < x - 0.5f);
        Input.Devices.EndTouch(1);
        _play.StepFor(0.6f);
        Assert.Equal(0, Speed);
        touches[2] += new Vector2(0, 50);
        x = Position.X;
        _play.StepFor(0.6f);
        Assert.True(Position.X > x + 0.5f);
    }

    /// <summary>A dry finger leaves the screen for a moment now and then.</summary>
    /// <remarks>Small children hold a tablet with a thumb at its edge.</remarks>
    [Fact]
    public void Skipping_finger_and_thumb_at_the_edge_lead_the_character_like_a_quiet_finger()
    {
        var point = new Vector2(1000, 250);
        var expected = Lead(static _ => { });
        AssertSame(Lead(frame =>
        {
            if (frame % 50 == 45) Input.Devices.EndTouch(0);
            else if (frame % 50 is < 45 or > 48) Input.Devices.Touches[0] = point;
        }));
        AssertSame(Lead(static frame =>
        {
            if (frame == 60) Input.Devices.Touches[1] = new(12, 360);
            if (frame == 72) Input.Devices.EndTouch(1);      // the thumb has only brushed the screen
            if (frame == 90) Input.Devices.Touches[1] = new(12, 400);
        }));

        void AssertSame(Vector3 end) => Assert.True(Vector3.Distance(expected, end) < 0.3f, $"{end} instead of {expected}");

        Vector3 Lead(Action<int> disturb)
        {
            Navigator.SetPosition(new(-0.5f, 0, -1.9f));
            _play.StepFor(1.5f);
            _play.Hand.Press(point);
            for (int frame = 0; frame < 150; frame++)
            {
                disturb(frame);
                _play.Step();
            }
            _play.Hand.Lift();
            _play.StepFor(1);
            return Position;
        }
    }

    /// <summary>
    /// The index finger of a small hand points, while its thumb and the curled fingers touch the screen, too.
    /// </summary>
    [Theory, InlineData(-3), InlineData(3)]
    public void Character_goes_to_the_pointing_finger_of_a_hand(int delay)
    {
        Vector2[] hand = [new(0, 0), new(-170, -140), new(105, -160), new(175, -190)];
        var goal = Position + new Vector3(2.5f, 0, 0);
        var point = ToScreen(goal);
        for (int frame = 0; frame < 25; frame++)
        {
            for (int finger = 0; finger < hand.Length; finger++)
                if (frame == 4 + Math.Sign(finger) * delay) Input.Devices.Touches[finger] = point + hand[finger];
                else if (frame == 20 + Math.Sign(finger) * delay) Input.Devices.EndTouch(finger);
            _play.Step();
        }
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.3f);
    }

    [Fact]
    public void Destination_marker_disappears_when_the_touch_is_cancelled()
    {
        var holdEffect = Objects.Find("CharacterNavigationMarker")!.Transform.FindBelow("Hold")!.Object.Need<ParticleSystem>();
        _play.Hand.Press(ToScreen(Position + new Vector3(3, 0, -1)));
        _play.StepFor(1);
        Assert.True(holdEffect.IsAlive);
        _play.Hand.CancelTouch();
        _play.StepFor(1);
        Assert.False(holdEffect.IsAlive);
    }

    [Fact]
    public void Touch_held_on_a_prop_leads_the_character_there()
    {
        var lamp = Objects.New("Lamp");
        lamp.Add<BoxCollider>().Size = new(0.5f, 3, 0.5f);
        lamp.Add<Props.TouchableProp>();
        lamp.Transform.Position = Position + new Vector3(4, 0, -1);
        var start = Position;
        _play.Hand.Press(ToScreen(lamp.Transform.Position + new Vector3(0, 0.5f, 0)));
        _play.StepFor(0.3f);
        Assert.Equal(start, Position);
        _play.StepFor(1);
        Assert.InRange(Position.X - start.X, 0.8f, 3);
        _play.Hand.Lift();
        _play.StepFor(0.4f);
        Assert.Equal(0, Speed);
    }

    [Theory, InlineData(0.38f), InlineData(0.36f)]
    public void Touch_held_at_the_screen_edge_of_the_beach_leads_to_the_town(float height)
    {
        _play.Travel("Beach");
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, new(0, 0, -4.6f));
        _play.StepFor(2);
        _play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.05f, height));
        _play.StepUntil(() => Game.ActiveStage?.Name != "Beach", seconds: 20, delta: 0.1f);
        _play.Hand.Lift();
        _play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Step_sounds_match_the_ground_and_vary_in_pitch()
    {
        _play.Hand.Tap(ToScreen(Position + new Vector3(3, 0, -1)));
        var (clipNames, pitches) = (new HashSet<string>(), new HashSet<float>());
        for (int i = 0; i < 90; i++)
        {
            _play.Step();
            foreach (var source in Objects.FindActive<AudioSource>())
                if (source.IsPlaying && source.Clip is { } clip && clip.Name.StartsWith("Hoof", StringComparison.Ordinal))
                {
                    clipNames.Add(clip.Name);
                    pitches.Add(source.Pitch);
                }
        }
        Assert.All(clipNames, name => Assert.StartsWith("HoofStone", name));
        Assert.InRange(pitches.Count, 3, 100);
        Assert.All(pitches, static pitch => Assert.InRange(pitch, 0.95f, 1.05f));
    }

    [Fact]
    public void Walking_allocates_nothing()
    {
        // NPCs greet the character, and kick balls into other objects, which allocates memory.
        foreach (var npc in Objects.FindActive<Trotlings.NonPlayableTrotling>()) npc.Object.SetActive(false);
        _play.StepUntil(static () => !Voiceovers.VoiceoverManager.Instance.IsPlaying);
        _play.Hand.Press(ToScreen(Position + new Vector3(3, 0, -1)));
        _play.StepFor(0.5f);
        Assert.True(Speed > 1);
        Assert.InRange(Play.AllocatedBytes(() => _play.Step(2)), 0, 0);
    }

    /// <summary>The friend would otherwise hide what lies there, such as a hoofprint.</summary>
    [Fact]
    public void Friend_steps_aside_if_the_player_holds_a_touch_on_the_ground_beside_it()
    {
        _play.ChangeCharacter("Garrow");
        _play.ChangeCharacter("Tansy");
        var characters = CoreServices.Get<ICharactersService>()!.AllCharacters;
        var friend = characters.First(character => character != _tansy).GetCachedComponent<ICharacterNavigator>()!;
        var point = new Vector3(2.1f, 0, -2.3f);
        for (int touch = 0; touch < 2; touch++)
        {
            Navigator.SetPosition(new(-0.5f, 0, -1.9f));
            friend.SetPosition(new(2.5f, 0, -1.9f));
            for (int i = 0; i < 180; i++)
            {
                _play.Hand.Press(ToScreen(point));           // the camera moves
                _play.Step();
            }
            _play.Hand.Lift();
            Assert.InRange(Vector3.Distance(Position, point), 0, 0.3f);
            _play.StepFor(0.5f);
        }
    }

    /// <summary>The friend used to run away again and again.</summary>
    [Fact]
    public void Friend_steps_aside_only_once_while_the_player_leads_the_character_to_it()
    {
        _play.ChangeCharacter("Garrow");
        _play.ChangeCharacter("Tansy");
        var characters = CoreServices.Get<ICharactersService>()!.AllCharacters;
        var friend = characters.First(character => character != _tansy).GetCachedComponent<ICharacterNavigator>()!;
        Navigator.SetPosition(new(-1.2f, 0, -2.5f));
        friend.SetPosition(new(1.6f, 0, -2.5f));
        _play.StepFor(3);
        float distance = 0;
        for (int i = 0; i < 480; i++)
        {
            var before = friend.SceneObject!.Transform.Position;
            var aboveFriend = before + new Vector3(0, 0.35f, 0);
            _play.Hand.Press(ToScreen(Vector3.Lerp(new(-0.3f, 0, -2.9f), aboveFriend, Math.Min(1, i / 60f))));
            distance += Vector3.Distance(before, friend.SceneObject.Transform.Position);
        }
        _play.Hand.Lift();
        Assert.InRange(distance, 0, 2);
        Assert.InRange(Vector3.Distance(Position, friend.SceneObject!.Transform.Position), 0, 1.8f);
    }

    /// <summary>Children who press a touch pad hard need half a second for a click.</summary>
    /// <param name="drift">How far the finger moves meanwhile, as a fraction of the screen's height.</param>
    [Theory, InlineData(0.5f, 0), InlineData(0.6f, 0), InlineData(0.6f, 0.03f)]
    public void Slow_tap_sends_the_character_all_the_way(float seconds, float drift)
    {
        var goal = Position + new Vector3(3, 0, -1);
        var point = ToScreen(goal);
        var end = point + new Vector2(drift * Display.Main.RenderingSize.Y, 0);
        _play.Hand.Drag(point, end, frames: (int)(seconds * 60));
        _play.Hand.Lift();
        _play.StepFor(3);
        Assert.InRange(Vector3.Distance(Position, goal), 0, 0.3f);      // although the view has moved during the tap
    }

    [Fact]
    public void Tap_on_the_ground_moves_only_the_active_character()
    {
        int destinationCount = 0;
        Navigator.DestinationUpdated += (_, _) => destinationCount++;
        Navigator.Deanchor += static _ => { };              // as if the character were sitting on a bench
        new Characters.CharacterActivator().ActivateCharacter("Garrow");
        _play.StepUntil(() => CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID == "Garrow");
        _play.StepFor(1.5f);
        destinationCount = 0;
        _play.Hand.Tap(ToScreen(Position + new Vector3(3, 0, -1)));
        _play.StepFor(0.5f);
        Assert.Equal(0, destinationCount);
    }

    [Fact]
    public void Controls_stay_locked_for_all_characters_until_the_last_lock_is_released()
    {
        var start = Position;
        object cutscene = new(), bubbles = new();
        CharacterUtilities.SetCharacterControlsLocked(true, cutscene, true);
        _play.Hand.Tap(ToScreen(start + new Vector3(2, 0, -1)));
        _play.StepFor(0.5f);
        Assert.Equal(start, Position);

        // The lock also applies to characters that are loaded later.
        CharacterUtilities.SetCharacterControlsLocked(true, bubbles, true);
        CoreServices.Get<ICharactersService>()!.Load("Garrow");
        _play.StepUntil(() => CoreServices.Get<ICharactersService>()!.GetCharacter("Garrow") is not null);
        var garrow = CoreServices.Get<ICharactersService>()!.GetCharacter("Garrow")!;
        garrow.SceneObject!.Transform.Position = start + new Vector3(2, 0, 0);
        _play.Step(2);
        _play.Hand.Tap(ToScreen(garrow.SceneObject.Transform.Position + new Vector3(0, 0.6f, 0)));
        Assert.Same(_tansy, CoreServices.Get<ICharactersService>()!.ActiveCharacter);

        CharacterUtilities.SetCharacterControlsLocked(false, bubbles, false);
        _play.Hand.Tap(ToScreen(start + new Vector3(-2, 0, -1)));
        _play.StepFor(0.5f);
        Assert.Equal(start, Position);
        CharacterUtilities.SetCharacterControlsLocked(false, cutscene, false);
        _play.Hand.Tap(ToScreen(garrow.SceneObject.Transform.Position + new Vector3(0, 0.6f, 0)));
        Assert.Same(garrow, CoreServices.Get<ICharactersService>()!.ActiveCharacter);
        _play.StepFor(1.5f);
        Assert.InRange(Vector3.Distance(Position, start), 0, 0.01f);
    }

    [Fact]
    public void Ending_a_held_touch_does_not_stop_a_character_moved_by_a_cutscene()
    {
        var destination = Position + new Vector3(1.5f, 0, -0.5f);
        _play.Hand.Press(ToScreen(Position + new Vector3(3, 0, -1)));
        _play.StepFor(0.5f);
        CharacterUtilities.SetCharacterControlsLocked(true, this, true);
        _tansy.GetCachedComponent<ICharacterNavigator>()!.SetDestination(destination, overrideControlLock: true);
        _play.Step();
        _play.Hand.Lift();
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Position, destination), 0, 0.3f);
    }
}
