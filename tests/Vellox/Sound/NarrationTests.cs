using Kestry.Audio;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Platforms;
using Kestry.Rewards;
using Kestry.Settings;
using Kestry.Settings.Configurations;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>The narrator tells players who cannot read yet what to do.</summary>
[Trait("Process", "3")]
public sealed class NarrationTests : IDisposable
{
    private readonly Play play = new();
    private readonly List<string> heard = [];
    private AudioClip? currentClip;

    private static readonly Vector2 PointWithoutEffect = new(400, 10);

    public void Dispose() => play.Dispose();

    /// <summary>Steps one frame and records the voiceover that has started, if any.</summary>
    /// <remarks>Returns whether the narrator is silent.</remarks>
    private bool Listen()
    {
        play.Step(delta: 1 / 30f);
        var narrator = AudioManager.Instance.NarratorAudioSource!;
        var clip = narrator.IsPlaying ? narrator.Clip : null;
        if (clip is not null && clip != currentClip && !IsGreeting(clip.Name)) heard.Add(clip.Name);
        currentClip = clip;
        return clip is null;
    }

    /// <summary>True for what townsfolk say when a character passes them.</summary>
    /// <remarks>Some locations have greetings of their own, such as "VO_GARDEN_STAL_02".</remarks>
    private static bool IsGreeting(string voiceover) => voiceover.Contains("_MARE_") || voiceover.Contains("_STAL_");

    /// <summary>Expects these voiceovers next, with at most this many seconds of silence in all.</summary>
    /// <remarks>Greetings of the townsfolk in between are ignored.</remarks>
    private void Expect(float seconds, params string[] voiceovers)
    {
        heard.Clear();
        for (int silentFrames = 0; silentFrames < seconds * 30 && heard.Count < voiceovers.Length;)
            if (Listen()) silentFrames++;
        Assert.Equal(voiceovers, heard);
    }

    private void ExpectSilence(float seconds)
    {
        heard.Clear();
        for (double end = Clock.UnscaledTime + seconds; Clock.UnscaledTime < end;) Listen();
        Assert.Empty(heard);
    }

    [Fact]
    public void Each_view_and_location_plays_its_welcome_and_reminders_once()
    {
        play.Start();
        Expect(3, "VO_WELCOME");
        Expect(10, "VO_LANDING");
        ExpectSilence(40);

        play.Tap("Play");
        play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_SALTMEREBAY", "VO_FRIEND_CHOOSE");
        ExpectSilence(20);                                  // reminders only make the character buttons hop
        play.Tap("Garrow");
        Expect(5, "VO_FRIEND_GARROW");

        play.OpenMap();
        Expect(5, "VO_MAP");
        Expect(12, "VO_MAP_REMINDER");
        play.TapOnMap("CrystalLumenhall");
        Expect(8, "VO_PLACE_ROOM");
    }

    [Fact]
    public void Player_who_stops_playing_is_neither_greeted_nor_invited_again()
    {
        play.StartIn("SaltmereBay", "Tansy");
        play.OpenMap();
        play.Tap("Stop");
        play.StepUntil(static () => Objects.Find("Leave") is not null);
        play.Tap("Leave");
        play.AwaitView("LandingPage");
        ExpectSilence(60);
    }

    [Fact]
    public void Touches_without_effect_do_not_delay_the_reminders()
    {
        play.Start();
        Expect(3, "VO_WELCOME");
        Assert.Equal(["VO_LANDING"], HeardWhileTapping());
        play.StartIn("Beach");
        play.OpenMap();
        Expect(1, "VO_MAP");
        Assert.Equal(["VO_MAP_REMINDER", "VO_MAP", "VO_MAP"], HeardWhileTapping());

        string[] HeardWhileTapping()
        {
            heard.Clear();
            for (int i = 0; i < 1400; i++)
            {
                if (i % 30 == 0) play.Hand.Tap(PointWithoutEffect);
                Listen();
            }
            return [.. heard];
        }
    }

    [Theory, InlineData("LandingPage"), InlineData("WorldMap"), InlineData("SaltmereBay"), InlineData("LandingPage", true)]
    public void All_voices_are_silent_after_three_reminders_until_the_next_touch(string view, bool onlyPoints = false)
    {
        if (view == "LandingPage") play.Start();
        else
        {
            play.StartIn("SaltmereBay");
            play.Tap("Tansy");
            if (view == "WorldMap") play.OpenMap();
        }
        List<string> voices = [];
        VoiceoverManager.VoiceoverStarted += started => voices.Add(started.Resource.Name);
        play.StepFor(150, delta: 1 / 20f);
        Assert.Equal(4, voices.Count(static voice => !IsGreeting(voice)));        // a welcome and three reminders
        voices.Clear();
        play.StepFor(200, delta: 1 / 20f);
        Assert.Empty(voices);
        if (onlyPoints) play.Hand.Mouse(new(600, 300));      // a child who doesn't know yet that she has to click
        else play.Hand.Tap(PointWithoutEffect);
        play.StepFor(20);
        Assert.NotEmpty(voices);
    }

    [Fact]
    public void Map_is_not_explained_again_after_the_player_has_chosen_a_location()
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
    public void Interrupted_map_explanation_is_repeated_on_the_next_visit()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(3);
        OpenMap();
        Expect(1, "VO_MAP");
        CloseMap();                                         // interrupts the explanation
        OpenMap();
        Expect(1, "VO_MAP");
        ExpectSilence(4);
        CloseMap();
        OpenMap();
        ExpectSilence(4);
        CloseMap();
        OpenMap();
        ExpectSilence(4);
        Expect(1.5f, "VO_MAP_REMINDER");
        CloseMap();
        OpenMap();
        ExpectSilence(30);                                  // the places on the map still wobble

        void OpenMap()
        {
            play.OpenMap();
            heard.Clear();
        }

        void CloseMap()
        {
            play.Tap("Back");
            play.AwaitView("SaltmereBay_Stage");
            play.StepFor(1);                                // until the map button has appeared
        }
    }

    /// <summary>For ten seconds, the explanation can't be repeated.</summary>
    /// <remarks>If the map is closed and opened again in that time, the explanation is ignored.</remarks>
    [Theory, InlineData("ignored"), InlineData("interrupted"), InlineData("muted")]
    public void Map_explanation_that_was_not_heard_is_repeated(string reason)
    {
        var explanation = Resources.Load<VoiceoverResource>("Voices/VO_MAP")!;
        explanation.DisableDuration = 10;
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(3);
        if (reason == "muted") UserPreferences.VoiceoversEnabled = false;
        play.OpenMap();
        if (reason == "ignored")
        {
            Expect(1, "VO_MAP");
            CloseMap();
            play.OpenMap();
        }
        else if (reason == "interrupted")
        {
            Expect(1, "VO_MAP");
            var other = Resources.Load<VoiceoverResource>("Voices/VO_WELCOME")!;
            other.IsForced = true;
            VoiceoverManager.Instance.Play(other);
        }
        play.StepFor(2);
        CloseMap();
        UserPreferences.VoiceoversEnabled = true;
        play.StepFor(20);
        play.OpenMap();
        Expect(1, "VO_MAP");

        void CloseMap()
        {
            play.Tap("Back");
            play.AwaitView("SaltmereBay_Stage");
            play.StepFor(1);
        }
    }

    [Theory, InlineData("de-AT", "de"), InlineData("pt", "pt-BR"), InlineData("la", "en")]
    public void Voiceovers_use_the_system_language_until_the_player_chooses_another(string systemLanguage, string voiceoverLanguage)
    {
        var paths = new List<string>();
        VoiceoverManager.VoiceoverStarted += started => paths.Add(((AddressableVoiceover)started.Resource).AudioClipPath);
        Phone.Current.LocaleId = systemLanguage;
        play.Start();
        Expect(3, "VO_WELCOME");
        LanguageSection.SetLocale(Locale.Parse("fr")!);
        Expect(10, "VO_LANDING");
        Assert.Equal([$"Audio/VO/{voiceoverLanguage}/VO_WELCOME", "Audio/VO/fr/VO_LANDING"], paths);
    }

    [Fact]
    public void Button_wobbles_after_each_tap_beside_it_even_while_a_hand_rests_on_the_screen()
    {
        play.Start();
        var button = Objects.Find("Play")!.Transform;
        Input.Devices.Touches[1] = new(4, 300);
        play.StepFor(2);
        Assert.Equal(button.Rotation, button.VisualRotation);
        Input.Devices.Touches[2] = PointWithoutEffect;
        play.Step();
        Input.Devices.EndTouch(2);
        play.StepFor(0.2f);
        Assert.NotEqual(button.Rotation, button.VisualRotation);
    }

    [Fact]
    public void Narrator_explains_each_step_of_the_flight_show_and_is_silent_on_return()
    {
        play.StartIn("Beach");
        play.OpenMap();
        play.TapOnMap("FlightShow");
        play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_FLIGHTSHOW", "VO_FRIEND_CHOOSE");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        play.EnterFlightShow();
        Expect(8, "VO_SHOW_CHOOSE");
        play.StepFor(1);                                    // until the buttons have appeared
        play.Hand.Press(Display.Main.RenderingSize / 2);    // touching something else does not delay the reminder
        Expect(10, "VO_SHOW_CHOOSE");
        play.Hand.Lift();
        play.Tap("Upper1");
        Expect(10, "VO_SHOW_MORE");
        Expect(20, "VO_SHOW_MORE");
        foreach (var figure in (string[])["Upper2", "Upper3"]) play.Tap(figure);
        Expect(3, "VO_SHOW_YES");
        play.Hand.Press(Display.Main.RenderingSize / 2);    // not on the green button
        Expect(10, "VO_SHOW_YES");
        play.Hand.Lift();
        play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object));
        play.StepUntil(static () => Objects.Find("Leave") is not null);
        Expect(2, "VO_QUIT");
        Expect(40, "VO_QUIT", "VO_QUIT");                    // the narration of the show behind the dialog must be silent now
        play.Tap("Leave");
        play.Arrive("SaltmereBay");
        ExpectSilence(6);
    }

    [Fact]
    public void Narrator_names_the_flight_show_when_the_player_travels_there_from_the_town()
    {
        play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        play.OpenMap();
        play.TapOnMap("FlightShow");
        play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_FLIGHTSHOW");
    }

    [Fact]
    public void Idle_player_hears_suggestions_except_during_a_mission()
    {
        play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        MoveTo(Objects.FindActive<ActivityMissionNPCSpot>().First(static spot => spot.Object.ActiveInHierarchy).NpcReference!.Position + new Vector3(0, 0, -4));
        Objects.FindFirst<CharacterSelector>()!.Expand();
        ExpectSilence(15);                                   // no suggestions while the character tray is open
        play.Hand.Tap(Display.Main.RenderingSize / 2);       // a tap beside the tray closes it
        Expect(10, "VO_IDEA_HELP");
        play.StepFor(1);
        float size = TotalMarkerSize();
        Expect(1, "VO_IDEA_STAR");
        play.StepFor(0.2f);
        Assert.InRange(TotalMarkerSize(), size * 1.2f, size * 2);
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
        Expect(200, "VO_IDEA_TOYS", "VO_IDEA_SHIMMERS", "VO_IDEA_HELLO");

        void MoveTo(Vector3 position)
        {
            Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, position);
            play.StepFor(1);
        }

        static float TotalMarkerSize() => Objects.FindActive<ActivityMissionNPCSpot>()
            .Sum(static spot => spot.Marker is { ActiveInHierarchy: true } marker ? marker.Transform.WorldScale.X : 0);
    }

    [Fact]
    public void First_suggestion_in_a_new_location_is_to_play_with_its_props()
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
    public void Player_who_travels_often_hears_all_suggestions()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        Expect(30, "VO_IDEA_TOYS", "VO_IDEA_MAP");
        Travel("Beach");
        Expect(8, "VO_PLACE_BEACH");
        Expect(30, "VO_IDEA_TOYS", "VO_IDEA_SHIMMERS");
        Travel("Garden");
        Expect(8, "VO_PLACE_GARDEN");
        Expect(65, "VO_IDEA_TOYS", "VO_IDEA_HELLO", "VO_IDEA_FRIEND");
        play.StepFor(0.2f);
        var faces = Objects.Find("Friends")!.Transform;
        Assert.NotEqual(faces.Rotation, faces.VisualRotation);                // the button wobbles, because the narrator suggests tapping it
        play.Hand.Tap(PointWithoutEffect);
        Expect(20, "VO_IDEA_MAP");                           // all suggestions were made, so they start again

        void Travel(string location)
        {
            play.Travel(location);
            // The narrator would mention a quest giver first. They stand at random positions, some of them in view.
            foreach (var spot in Objects.FindActive<ActivityMissionNPCSpot>()) spot.Object.SetActive(false);
        }
    }

    [Fact]
    public void Narrator_makes_no_suggestions_while_a_gift_is_waiting()
    {
        play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(5);
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        Expect(25, "VO_GIFT_ROOM");                          // the gift opens automatically
    }

    [Fact]
    public void Tapping_the_ground_without_a_character_repeats_the_request_to_choose_one()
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
        var prop = Objects.FindActive<Props.TouchableProp>()
            .Where(static candidate => candidate is not Props.TownsfolkTouch && IsHitAtMiddle(candidate.Object))
            .MinBy(candidate => Vector2.Distance(MiddleOf(candidate.Object), ground))!;
        bool wasTouched = false;
        prop.TouchBegan += _ => wasTouched = true;
        play.Hand.Tap(MiddleOf(prop.Object));
        Assert.True(wasTouched);
        ExpectSilence(1);
        play.Hand.Tap(ground);
        Expect(0.5f, "VO_FRIEND_CHOOSE");
        ExpectSilence(5);
        play.Hand.Tap(ground);
        ExpectSilence(1);                                   // too soon: the minimum interval grows each time

        static Vector2 MiddleOf(SceneObject prop) => ScreenBounds.Of(prop)!.Value.Middle;
        static bool IsHitAtMiddle(SceneObject prop) =>
            ScreenBounds.Of(prop) is not null && TouchManager.Instance.FindFirst(MiddleOf(prop)) == prop;
    }

    [Fact]
    public void Character_buttons_hop_when_the_ground_is_tapped_without_a_character()
    {
        play.StartIn("SaltmereBay");
        var button = Objects.Find("Brisa")!.Get<CharacterButton>()!.Transform;
        play.StepFor(2.5f);
        float restingHeight = button.LocalPosition.Y;
        play.Hand.Tap(Display.Main.RenderingSize / 2);
        float maxHeight = restingHeight;
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            maxHeight = Math.Max(maxHeight, button.Parent!.ToLocal(button.VisualPosition).Y);
        }
        Assert.InRange(maxHeight - restingHeight, 15, 40);
        play.StepFor(0.5f);
        Assert.Equal(restingHeight, button.LocalPosition.Y, 0.01f);
    }
}
