using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Tests;

/// <summary>The first thing that a child does, played in the town.</summary>
[Trait("Length", "Medium")]
public sealed class WalkingTests : IDisposable
{
    private readonly Play play = new();
    private readonly ICharacter tansy;

    public WalkingTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    }

    public void Dispose() => play.Dispose();

    private Vector3 Place => tansy.SceneObject!.Transform.Position;
    private ICharacterNavigator Navigator => tansy.GetCachedComponent<ICharacterNavigator>()!;
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private float Speed => Navigator.Agent!.Velocity.Length();

    [Fact]
    public void A_tap_on_the_ground_is_answered_at_once_and_leads_there()
    {
        var (start, goal) = (Place, Place + new Vector3(2.5f, 0, -1));
        play.Hand.Press(OnScreen(goal));
        play.Step();
        Assert.NotEqual(start, Place);
        play.Hand.Lift();
        play.StepFor(0.6f);
        Assert.Equal(Navigator.Agent!.Speed, Speed, 0.1f);
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(Place, goal), 0, 0.25f);
        Assert.Equal(0, Speed);
    }

    [Fact]
    public void A_touch_on_a_thing_means_the_ground_before_it()
    {
        Objects.Find("ByThePost")!.SetActive(false);        // she would come to a halt before them
        var house = Objects.Find("Post")!.Transform.Position;
        play.Hand.Tap(OnScreen(house + new Vector3(0.5f, 0, 0)));
        play.StepFor(4);
        Assert.InRange(Vector3.Distance(Place, house), 1.5f, 4);
        Assert.True(Place.Z < house.Z);
    }

    [Fact]
    public void A_touch_on_a_roof_means_the_house_and_not_what_lies_behind_it()
    {
        var house = Objects.Find("CottageHoney")!.Transform.Position;
        Navigator.SetPosition(house + new Vector3(0.5f, 0, -5));
        play.StepFor(3);
        play.Hand.Tap(OnScreen(house + new Vector3(0.8f, 2.6f, -0.4f)));
        play.StepFor(4);
        Assert.InRange(Vector3.Distance(Place, house), 1.2f, 3.5f);
        Assert.True(Place.Z < house.Z);
    }

    [Fact]
    public void Whoever_was_taken_elsewhere_can_be_sent_to_the_same_place_again()
    {
        Vector3 corner = new(-22.3f, 0, 16.6f);              // one who is sent there always comes to the same point
        for (int i = 0; i < 2; i++)
        {
            Navigator.SetPosition(corner + new Vector3(3, 0, 0));
            play.StepFor(3);
            play.Hand.Tap(OnScreen(corner));
            play.StepFor(3);
            Assert.InRange(Vector3.Distance(Place, corner), 0, 1);
        }
    }

    [Fact]
    public void She_follows_a_finger_that_is_held_and_stops_when_it_is_lifted()
    {
        var start = Place;
        play.Hand.Press(OnScreen(start + new Vector3(3, 0, -1)));
        play.StepFor(0.5f);
        play.Hand.Move(OnScreen(Place + new Vector3(-3, 0, -1)));
        play.StepFor(1);
        Assert.True(Place.X < start.X);
        play.Hand.Lift();
        play.StepFor(0.4f);
        Assert.Equal(0, Speed);
    }

    [Fact]
    public void No_mark_stays_on_the_ground_when_the_window_goes_away_under_the_finger()
    {
        var mark = Objects.Find("CharacterNavigationMarker")!.Transform.FindBelow("Hold")!.Object.Need<ParticleSystem>();
        play.Hand.Press(OnScreen(Place + new Vector3(3, 0, -1)));
        play.StepFor(1);
        Assert.True(mark.IsAlive);
        play.Hand.CancelTouch();
        play.StepFor(1);
        Assert.False(mark.IsAlive);
    }

    [Fact]
    public void A_finger_held_on_a_lamp_leads_her_there()
    {
        var lamp = Objects.New("Lamp");
        lamp.Add<BoxCollider>().Size = new(0.5f, 3, 0.5f);
        lamp.Add<Props.TouchableProp>();
        lamp.Transform.Position = Place + new Vector3(4, 0, -1);
        var start = Place;
        play.Hand.Press(OnScreen(lamp.Transform.Position + new Vector3(0, 0.5f, 0)));
        play.StepFor(0.3f);
        Assert.Equal(start, Place);
        play.StepFor(1);
        Assert.InRange(Place.X - start.X, 0.8f, 3);
        play.Hand.Lift();
        play.StepFor(0.4f);
        Assert.Equal(0, Speed);
    }

    [Theory, InlineData(0.38f), InlineData(0.36f)]
    public void A_finger_held_to_the_edge_of_the_beach_leads_home(float height)
    {
        play.Travel("Beach");
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, new(0, 0, -4.6f));
        play.StepFor(2);
        play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.05f, height));
        play.StepUntil(() => Game.Place?.Name != "Beach", seconds: 20, delta: 0.1f);
        play.Hand.Lift();
        play.Arrive("SaltmereBay");
    }

    [Fact]
    public void Her_steps_sound_like_the_ground_that_they_fall_on()
    {
        play.Hand.Tap(OnScreen(Place + new Vector3(3, 0, -1)));
        var heard = new HashSet<string>();
        for (int i = 0; i < 90; i++)
        {
            play.Step();
            foreach (var source in Objects.FindActive<AudioSource>())
                if (source.IsPlaying && source.Clip is { } clip && clip.Name.StartsWith("Hoof", StringComparison.Ordinal)) heard.Add(clip.Name);
        }
        Assert.NotEmpty(heard);
        Assert.All(heard, name => Assert.StartsWith("HoofStone", name));
    }

    [Fact]
    public void A_steady_walk_leaves_no_garbage()
    {
        foreach (var somebody in Objects.FindActive<Trotlings.NonPlayableTrotling>()) somebody.Object.SetActive(false);          // they say hello, and kick balls about, which meet things for the first time
        play.StepUntil(static () => !Voiceovers.VoiceoverManager.Instance.IsPlaying);
        play.Hand.Press(OnScreen(Place + new Vector3(3, 0, -1)));
        play.StepFor(0.5f);
        Assert.True(Speed > 1);
        Assert.InRange(Play.AllocatedBytes(() => play.Step(2)), 0, 0);
    }

    [Fact]
    public void The_finger_means_only_whom_the_child_plays()
    {
        int sent = 0;
        Navigator.DestinationUpdated += (_, _) => sent++;
        Navigator.Deanchor += static _ => { };               // she sits on a bench
        new Characters.CharacterActivator().ActivateCharacter("Garrow");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID == "Garrow");
        play.StepFor(1.5f);
        sent = 0;
        play.Hand.Tap(OnScreen(Place + new Vector3(3, 0, -1)));
        play.StepFor(0.5f);
        Assert.Equal(0, sent);
    }

    [Fact]
    public void Whoever_holds_a_lock_keeps_everybody_where_they_are()
    {
        var start = Place;
        object cutscene = new(), bubbles = new();
        CharacterUtilities.SetCharacterControlsLocked(true, cutscene, true);
        play.Hand.Tap(OnScreen(start + new Vector3(2, 0, -1)));
        play.StepFor(0.5f);
        Assert.Equal(start, Place);

        // Those who come meanwhile are held, too.
        CharacterUtilities.SetCharacterControlsLocked(true, bubbles, true);
        CoreServices.Get<ICharactersService>()!.Load("Garrow");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()!.GetCharacter("Garrow") is not null);
        var garrow = CoreServices.Get<ICharactersService>()!.GetCharacter("Garrow")!;
        garrow.SceneObject!.Transform.Position = start + new Vector3(2, 0, 0);
        play.Step(2);
        play.Hand.Tap(OnScreen(garrow.SceneObject.Transform.Position + new Vector3(0, 0.6f, 0)));
        Assert.Same(tansy, CoreServices.Get<ICharactersService>()!.ActiveCharacter);

        CharacterUtilities.SetCharacterControlsLocked(false, bubbles, false);
        play.Hand.Tap(OnScreen(start + new Vector3(-2, 0, -1)));
        play.StepFor(0.5f);
        Assert.Equal(start, Place);
        CharacterUtilities.SetCharacterControlsLocked(false, cutscene, false);
        play.Hand.Tap(OnScreen(garrow.SceneObject.Transform.Position + new Vector3(0, 0.6f, 0)));
        Assert.Same(garrow, CoreServices.Get<ICharactersService>()!.ActiveCharacter);
        play.StepFor(1.5f);
        Assert.InRange(Vector3.Distance(Place, start), 0, 0.01f);
    }

    [Fact]
    public void A_story_leads_on_when_a_finger_that_was_held_is_lifted()
    {
        var aside = Place + new Vector3(1.5f, 0, -0.5f);
        play.Hand.Press(OnScreen(Place + new Vector3(3, 0, -1)));
        play.StepFor(0.5f);
        CharacterUtilities.SetCharacterControlsLocked(true, this, true);
        tansy.GetCachedComponent<ICharacterNavigator>()!.SetDestination(aside, overrideControlLock: true);
        play.Step();
        play.Hand.Lift();
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(Place, aside), 0, 0.3f);
    }
}
