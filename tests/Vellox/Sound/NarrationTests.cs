using Kestry.Audio;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;
using Kestry.Rewards;
using Kestry.Settings;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>A child who cannot read is led by the narrator.</summary>
[Trait("Length", "Medium")]
public sealed class NarrationTests : IDisposable
{
    private readonly Play play = new();
    private readonly List<string> heard = [];
    private AudioClip? speaking;

    public void Dispose() => play.Dispose();

    /// <summary>Says whether it is quiet.</summary>
    private bool Listen()
    {
        play.Step(delta: 1 / 30f);
        var narrator = AudioManager.Instance.NarratorAudioSource!;
        var now = narrator.IsPlaying ? narrator.Clip : null;
        if (now is not null && now != speaking && !now.Name.StartsWith("VO_GREETING", StringComparison.Ordinal)) heard.Add(now.Name);
        speaking = now;
        return now is null;
    }

    /// <summary>The next ones, after so many seconds of silence at most; townsfolk may have a word in between.</summary>
    private void Expect(float seconds, params string[] lines)
    {
        heard.Clear();
        for (int quiet = 0; quiet < seconds * 30 && heard.Count < lines.Length;)
            if (Listen()) quiet++;
        Assert.Equal(lines, heard);
    }

    private void ExpectSilence(float seconds)
    {
        heard.Clear();
        for (double end = Clock.UnscaledTime + seconds; Clock.UnscaledTime < end;) Listen();
        Assert.Empty(heard);
    }

    [Fact]
    public void Every_screen_and_place_has_a_line_and_a_reminder_and_none_comes_twice()
    {
        play.Start();
        Expect(3, "VO_WELCOME");
        Expect(10, "VO_LANDING");
        ExpectSilence(40);

        play.Tap("Play");
        play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_SALTMEREBAY", "VO_FRIEND_CHOOSE");
        ExpectSilence(20);                                  // the faces hop
        play.Tap("Garrow");
        Expect(5, "VO_FRIEND_GARROW");

        play.OpenMap();
        Expect(5, "VO_MAP");
        Expect(12, "VO_MAP_REMINDER");
        play.TapOnMap("CrystalLumenhall");
        Expect(8, "VO_PLACE_ROOM");
    }

    [Fact]
    public void Whoever_touches_in_vain_is_reminded_however_busy_the_finger_is()
    {
        play.Start();
        Expect(3, "VO_WELCOME");
        Assert.Equal(["VO_LANDING"], HeardMeanwhile());
        play.StartIn("Beach");
        play.OpenMap();
        Expect(1, "VO_MAP");
        Assert.Equal(["VO_MAP_REMINDER", "VO_MAP", "VO_MAP"], HeardMeanwhile());

        string[] HeardMeanwhile()
        {
            heard.Clear();
            for (int i = 0; i < 1400; i++)
            {
                if (i % 30 == 0) play.Hand.Tap(new(1270, 10));
                Listen();
            }
            return [.. heard];
        }
    }

    [Fact]
    public void Whoever_has_chosen_a_place_needs_no_explanation_of_the_map()
    {
        play.StartIn("Beach");
        play.OpenMap();
        Expect(1, "VO_MAP");
        play.TapOnMap("Garden");
        play.Arrive("Garden");
        Expect(8, "VO_PLACE_GARDEN", "VO_FRIEND_CHOOSE");
        play.OpenMap();
        ExpectSilence(4);
    }

    [Fact]
    public void The_map_is_explained_to_the_end_once_and_then_only_to_whoever_waits()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(3);
        Look();
        Expect(1, "VO_MAP");
        Leave();                                            // in the middle of it
        Look();
        Expect(1, "VO_MAP");
        ExpectSilence(4);
        Leave();
        Look();
        ExpectSilence(4);
        Leave();
        Look();
        ExpectSilence(4);
        Expect(1.5f, "VO_MAP");

        void Look()
        {
            play.OpenMap();
            heard.Clear();
        }

        void Leave()
        {
            play.Tap("Back");
            play.AwaitScreen("SaltmereBay_Stage");
            play.StepFor(1);                                // its button has come
        }
    }

    [Theory, InlineData("de-AT", "de"), InlineData("pt", "pt-BR"), InlineData("nl", "en")]
    public void She_speaks_the_computer_s_language_from_the_first_word_until_another_one_is_chosen(string computer, string spoken)
    {
        var sounds = new List<string>();
        VoiceoverManager.VoiceoverStarted += said => sounds.Add(((AddressableVoiceover)said.Resource).AudioClipPath);
        Phone.Current.LocaleId = computer;
        play.Start();
        Expect(3, "VO_WELCOME");
        LanguageSection.SetLocale(Locale.Parse("fr")!);
        Expect(10, "VO_LANDING");
        Assert.Equal([$"Audio/VO/{spoken}/VO_WELCOME", "Audio/VO/fr/VO_LANDING"], sounds);
    }

    [Fact]
    public void Who_comes_for_the_flight_show_is_told_where_it_begins_and_who_has_seen_it_is_not_greeted()
    {
        play.StartIn("Beach");
        play.OpenMap();
        play.TapOnMap("FlightShow");
        play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_FLIGHTSHOW", "VO_FRIEND_CHOOSE");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        play.AwaitScreen("FlightShow");
        Expect(8, "VO_SHOW_CHOOSE");
        play.StepFor(1);                                    // the buttons have come
        play.Hand.Press(Display.Main.RenderingSize / 2);    // whoever is busy with something else hears it again
        Expect(10, "VO_SHOW_CHOOSE");
        play.Hand.Lift();
        play.Tap("Upper1");
        Expect(10, "VO_SHOW_MORE");
        Expect(20, "VO_SHOW_MORE");
        foreach (var figure in (string[])["Upper2", "Upper3"]) play.Tap(figure);
        Expect(3, "VO_SHOW_YES");
        play.Hand.Press(Display.Main.RenderingSize / 2);    // that is not the green one
        Expect(10, "VO_SHOW_YES");
        play.Hand.Lift();
        play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object));
        play.StepUntil(static () => Objects.Find("Leave") is not null);
        Expect(2, "VO_QUIT");
        Expect(40, "VO_QUIT", "VO_QUIT");                    // and nothing of the show behind it
        play.Tap("Leave");
        play.Arrive("SaltmereBay");
        ExpectSilence(6);
    }

    [Fact]
    public void Who_does_nothing_hears_what_there_is_to_do_but_not_on_a_mission()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter() is not null);
        Expect(5, "VO_FRIEND_TANSY");
        GoTo(Objects.FindActive<ActivityMissionNPCSpot>().First(static spot => spot.Object.ActiveInHierarchy).NpcReference!.Position + new Vector3(0, 0, -4));
        Objects.FindFirst<CharacterSelector>()!.Expand();
        ExpectSilence(15);                                   // who chooses a friend is left in peace, too
        play.Hand.Tap(Display.Main.RenderingSize / 2);       // beside the faces: they close
        Expect(10, "VO_IDEA_HELP");
        play.StepFor(1);
        float size = SizeOfStars();
        Expect(1, "VO_IDEA_STAR");
        play.StepFor(0.2f);
        Assert.InRange(SizeOfStars(), size * 1.2f, size * 2);
        Expect(20, "VO_IDEA_TOYS");
        Expect(35, "VO_IDEA_MAP");

        play.Travel("Beach");
        Expect(8, "VO_PLACE_BEACH");
        var activities = CoreServices.Get<IActivitiesService>()!;
        var hunt = activities.GetActivities("").OfType<IActivityMission>().First();
        activities.StartMission(hunt);
        ExpectSilence(70);
        activities.EndMission(hunt);
        ExpectSilence(18);
        Expect(200, "VO_IDEA_TOYS", "VO_IDEA_MAP", "VO_IDEA_TOYS");          // none was said lately, and nobody is left alone for minutes

        void GoTo(Vector3 place)
        {
            Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, place);
            play.StepFor(1);
        }

        static float SizeOfStars() => Objects.FindActive<ActivityMissionNPCSpot>().Sum(static spot => spot.Marker is { ActiveInHierarchy: true } star ? star.Transform.WorldScale.X : 0);
    }

    [Fact]
    public void Who_has_just_come_hears_of_the_things_there_and_not_of_the_next_journey()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        Expect(20, "VO_IDEA_TOYS");
        play.Travel("Beach");
        Expect(8, "VO_PLACE_BEACH");
        Expect(20, "VO_IDEA_TOYS");
    }

    [Fact]
    public void Nobody_is_sent_for_a_walk_while_a_gift_waits()
    {
        play.ExpectErrors();                                // what a gift holds has no models yet
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter() is not null);
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(5);
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        Expect(25, "VO_GIFT_ROOM");                          // it opens by itself
    }

    [Fact]
    public void Without_a_friend_things_answer_and_the_ground_asks_for_one_but_not_all_the_time()
    {
        play.StartIn("SaltmereBay");
        Expect(8, "VO_PLACE_SALTMEREBAY", "VO_FRIEND_CHOOSE");
        ExpectSilence(5);
        var ground = Display.Main.RenderingSize / 2;
        play.Hand.Tap(ground);
        Expect(0.5f, "VO_FRIEND_CHOOSE");
        for (int i = 0; i < 3; i++)
        {
            play.Hand.Tap(ground);
            ExpectSilence(0.3f);
        }
        ExpectSilence(4);
        var thing = Objects.FindActive<Props.TouchableProp>().Where(static prop => Sight.Of(prop.Object) is { } seen && TouchManager.Instance.FindFirst(seen.Middle) == prop.Object).MinBy(prop => Vector2.Distance(Play.PointOf(prop.Object), ground))!;
        bool hasAnswered = false;
        thing.TouchBegan += _ => hasAnswered = true;
        play.Hand.Tap(Play.PointOf(thing.Object));
        Assert.True(hasAnswered);
        ExpectSilence(1);
        play.Hand.Tap(ground);
        Expect(0.5f, "VO_FRIEND_CHOOSE");
        ExpectSilence(5);
        play.Hand.Tap(ground);
        ExpectSilence(1);                                   // less and less often
    }

    [Fact]
    public void The_faces_hop_when_somebody_touches_the_place_before_choosing()
    {
        play.StartIn("SaltmereBay");
        var face = Objects.Find("Brisa")!.Get<CharacterButton>()!.Transform;
        play.StepFor(2.5f);
        float rest = face.LocalPosition.Y;
        play.Hand.Tap(Display.Main.RenderingSize / 2);
        float highest = rest;
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            highest = Math.Max(highest, face.Parent!.ToLocal(face.SeenPosition).Y);
        }
        Assert.InRange(highest - rest, 15, 40);
        play.StepFor(0.5f);
        Assert.Equal(rest, face.LocalPosition.Y, 0.01f);
    }
}
