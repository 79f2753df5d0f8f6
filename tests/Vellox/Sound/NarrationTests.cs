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
    private static readonly Vector2 s_pointWithoutEffect = new(400, 10);
    private readonly Play _play = new();
    private readonly List<string> _heard = [];
    private AudioClip? _currentClip;

    public void Dispose() => _play.Dispose();

    /// <summary>Steps one frame and records the voiceover that has started, if any.</summary>
    /// <remarks>Returns whether the narrator is silent.</remarks>
    private bool Listen()
    {
        _play.Step(delta: 1 / 30f);
        var narrator = AudioManager.Instance.NarratorAudioSource!;
        var clip = narrator.IsPlaying ? narrator.Clip : null;
        if (clip is not null && clip != _currentClip && !IsGreeting(clip.Name)) _heard.Add(clip.Name);
        _currentClip = clip;
        return clip is null;
    }

    /// <summary>True for what townsfolk say when a character passes them.</summary>
    /// <remarks>Some locations have greetings of their own, such as "VO_GARDEN_STAL_02".</remarks>
    private static bool IsGreeting(string voiceover) => voiceover.Contains("_MARE_") || voiceover.Contains("_STAL_");

    /// <summary>Expects these voiceovers next, with at most this many seconds of silence in all.</summary>
    /// <remarks>Greetings of the townsfolk in between are ignored.</remarks>
    private void Expect(float seconds, params string[] voiceovers)
    {
        _heard.Clear();
        for (int silentFrames = 0; silentFrames < seconds * 30 && _heard.Count < voiceovers.Length;)
            if (Listen()) silentFrames++;
        Assert.Equal(voiceovers, _heard);
    }

    private void ExpectSilence(float seconds)
    {
        _heard.Clear();
        for (double end = Clock.UnscaledTime + seconds; Clock.UnscaledTime < end;) Listen();
        Assert.Empty(_heard);
    }

    [Fact]
    public void Each_view_and_location_plays_its_welcome_and_reminders_once()
    {
        _play.Start();
        Expect(3, "VO_WELCOME");
        Expect(10, "VO_LANDING");
        ExpectSilence(40);

        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_SALTMEREBAY", "VO_FRIEND_CHOOSE");
        ExpectSilence(20);                                  // reminders only make the character buttons hop
        _play.Tap("Garrow");
        Expect(5, "VO_FRIEND_GARROW");

        _play.OpenMap();
        Expect(5, "VO_MAP");
        Expect(12, "VO_MAP_REMINDER");
        _play.TapOnMap("CrystalLumenhall");
        Expect(8, "VO_PLACE_ROOM");
    }

    [Fact]
    public void Player_who_stops_playing_is_neither_greeted_nor_invited_again()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.OpenMap();
        _play.Tap("Stop");
        _play.StepUntil(static () => Objects.Find("Leave") is not null);
        _play.Tap("Leave");
        _play.AwaitView("LandingPage");
        ExpectSilence(60);
    }

    [Fact]
    public void Touches_without_effect_do_not_delay_the_reminders()
    {
        _play.Start();
        Expect(3, "VO_WELCOME");
        Assert.Equal(["VO_LANDING"], HeardWhileTapping());
        _play.StartIn("Beach");
        _play.OpenMap();
        Expect(1, "VO_MAP");
        Assert.Equal(["VO_MAP_REMINDER", "VO_MAP", "VO_MAP"], HeardWhileTapping());

        string[] HeardWhileTapping()
        {
            _heard.Clear();
            for (int i = 0; i < 1400; i++)
            {
                if (i % 30 == 0) _play.Hand.Tap(s_pointWithoutEffect);
                Listen();
            }
            return [.. _heard];
        }
    }

    [Theory, InlineData("LandingPage"), InlineData("WorldMap"), InlineData("SaltmereBay"), InlineData("LandingPage", true)]
    public void All_voices_are_silent_after_three_reminders_until_the_next_touch(string view, bool onlyPoints = false)
    {
        if (view == "LandingPage") _play.Start();
        else
        {
            _play.StartIn("SaltmereBay");
            _play.Tap("Tansy");
            if (view == "WorldMap") _play.OpenMap();
        }
        List<string> voices = [];
        VoiceoverManager.VoiceoverStarted += started => voices.Add(started.Resource.Name);
        _play.StepFor(150, delta: 1 / 20f);
        Assert.Equal(4, voices.Count(static voice => !IsGreeting(voice)));        // a welcome and three reminders
        voices.Clear();
        _play.StepFor(200, delta: 1 / 20f);
        Assert.Empty(voices);
        if (onlyPoints) _play.Hand.Mouse(new(600, 300));     // a child who doesn't know yet that she has to click
        else _play.Hand.Tap(s_pointWithoutEffect);
        _play.StepFor(20);
        Assert.NotEmpty(voices);
    }

    [Fact]
    public void Map_is_not_explained_again_after_the_player_has_chosen_a_location()
    {
        _play.StartIn("Beach");
        _play.OpenMap();
        Expect(1, "VO_MAP");
        _play.TapOnMap("Garden");
        _play.Arrive("Garden");
        Expect(8, "VO_PLACE_GARDEN", "VO_FRIEND_CHOOSE");
        _play.OpenMap();
        ExpectSilence(4);
    }

    [Fact]
    public void Interrupted_map_explanation_is_repeated_on_the_next_visit()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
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
            _play.OpenMap();
            _heard.Clear();
        }

        void CloseMap()
        {
            _play.Tap("Back");
            _play.AwaitView("SaltmereBay_Stage");
            _play.StepFor(1);                               // until the map button has appeared
        }
    }

    /// <summary>For ten seconds, the explanation can't be repeated.</summary>
    /// <remarks>If the map is closed and opened again in that time, the explanation is ignored.</remarks>
    [Theory, InlineData("ignored"), InlineData("interrupted"), InlineData("muted")]
    public void Map_explanation_that_was_not_heard_is_repeated(string reason)
    {
        var explanation = Resources.Load<VoiceoverResource>("Voices/VO_MAP")!;
        explanation.DisableDuration = 10;
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(3);
        if (reason == "muted") UserPreferences.VoiceoversEnabled = false;
        _play.OpenMap();
        if (reason == "ignored")
        {
            Expect(1, "VO_MAP");
            CloseMap();
            _play.OpenMap();
        }
        else if (reason == "interrupted")
        {
            Expect(1, "VO_MAP");
            var other = Resources.Load<VoiceoverResource>("Voices/VO_WELCOME")!;
            other.IsForced = true;
            VoiceoverManager.Instance.Play(other);
        }
        _play.StepFor(2);
        CloseMap();
        UserPreferences.VoiceoversEnabled = true;
        _play.StepFor(20);
        _play.OpenMap();
        Expect(1, "VO_MAP");

        void CloseMap()
        {
            _play.Tap("Back");
            _play.AwaitView("SaltmereBay_Stage");
            _play.StepFor(1);
        }
    }

    [Theory, InlineData("de-AT", "de"), InlineData("pt", "pt-BR"), InlineData("la", "en")]
    public void Voiceovers_use_the_system_language_until_the_player_chooses_another(
        string systemLanguage, string voiceoverLanguage)
    {
        var paths = new List<string>();
        VoiceoverManager.VoiceoverStarted += started =>
            paths.Add(((AddressableVoiceover)started.Resource).AudioClipPath);
        Phone.Current.LocaleId = systemLanguage;
        _play.Start();
        Expect(3, "VO_WELCOME");
        LanguageSection.SetLocale(Locale.Parse("fr")!);
        Expect(10, "VO_LANDING");
        Assert.Equal([$"Audio/VO/{voiceoverLanguage}/VO_WELCOME", "Audio/VO/fr/VO_LANDING"], paths);
    }

    [Fact]
    public void Button_wobbles_after_each_tap_beside_it_even_while_a_hand_rests_on_the_screen()
    {
        _play.Start();
        var button = Objects.Find("Play")!.Transform;
        Input.Devices.Touches[1] = new(4, 300);
        _play.StepFor(2);
        Assert.Equal(button.Rotation, button.VisualRotation);
        Input.Devices.Touches[2] = s_pointWithoutEffect;
        _play.Step();
        Input.Devices.EndTouch(2);
        _play.StepFor(0.2f);
        Assert.NotEqual(button.Rotation, button.VisualRotation);
    }

    [Fact]
    public void Narrator_explains_each_step_of_the_flight_show_and_is_silent_on_return()
    {
        _play.StartIn("Beach");
        _play.OpenMap();
        _play.TapOnMap("FlightShow");
        _play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_FLIGHTSHOW", "VO_FRIEND_CHOOSE");
        _play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        _play.EnterFlightShow();
        Expect(8, "VO_SHOW_CHOOSE");
        _play.StepFor(1);                                   // until the buttons have appeared
        _play.Hand.Press(Display.Main.RenderingSize / 2);   // touching something else does not delay the reminder
        Expect(10, "VO_SHOW_CHOOSE");
        _play.Hand.Lift();
        _play.Tap("Upper1");
        Expect(10, "VO_SHOW_MORE");
        Expect(20, "VO_SHOW_MORE");
        foreach (var figure in (string[])["Upper2", "Upper3"]) _play.Tap(figure);
        Expect(3, "VO_SHOW_YES");
        _play.Hand.Press(Display.Main.RenderingSize / 2);   // not on the green button
        Expect(10, "VO_SHOW_YES");
        _play.Hand.Lift();
        _play.PressQuit();
        Expect(2, "VO_QUIT");
        Expect(40, "VO_QUIT", "VO_QUIT");                    // the narration of the show behind the dialog must be silent now
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");
        ExpectSilence(6);
    }

    [Fact]
    public void Narrator_names_the_flight_show_when_the_player_travels_there_from_the_town()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        _play.OpenMap();
        _play.TapOnMap("FlightShow");
        _play.Arrive("SaltmereBay");
        Expect(8, "VO_PLACE_FLIGHTSHOW");
    }

    [Fact]
    public void Idle_player_hears_suggestions_except_during_a_mission()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        var questGivers = Objects.FindActive<ActivityMissionNPCSpot>();
        var questGiver = questGivers.First(static spot => spot.Object.ActiveInHierarchy).NpcReference!;
        MoveTo(questGiver.Position + new Vector3(0, 0, -4));
        Objects.FindFirst<CharacterSelector>()!.Expand();
        ExpectSilence(15);                                   // no suggestions while the character tray is open
        _play.Hand.Tap(Display.Main.RenderingSize / 2);      // a tap beside the tray closes it
        Expect(10, "VO_IDEA_HELP");
        _play.StepFor(1);
        float size = TotalMarkerSize();
        Expect(1, "VO_IDEA_STAR");
        _play.StepFor(0.2f);
        Assert.InRange(TotalMarkerSize(), size * 1.2f, size * 2);
        Expect(20, "VO_IDEA_TOYS");
        Expect(35, "VO_IDEA_MAP");

        _play.Travel("Beach");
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
            _play.StepFor(1);
        }

        static float TotalMarkerSize() => Objects.FindActive<ActivityMissionNPCSpot>()
            .Sum(static spot => spot.Marker is { ActiveInHierarchy: true } marker ? marker.Transform.WorldScale.X : 0);
    }

    [Fact]
    public void First_suggestion_in_a_new_location_is_to_play_with_its_props()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        Expect(20, "VO_IDEA_TOYS");
        _play.Travel("Beach");
        Expect(8, "VO_PLACE_BEACH");
        Expect(20, "VO_IDEA_TOYS");
    }

    [Fact]
    public void Player_who_travels_often_hears_all_suggestions()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        Expect(30, "VO_IDEA_TOYS", "VO_IDEA_MAP");
        Travel("Beach");
        Expect(8, "VO_PLACE_BEACH");
        Expect(30, "VO_IDEA_TOYS", "VO_IDEA_SHIMMERS");
        Travel("Garden");
        Expect(8, "VO_PLACE_GARDEN");
        Expect(65, "VO_IDEA_TOYS", "VO_IDEA_HELLO", "VO_IDEA_FRIEND");
        _play.StepFor(0.2f);
        var faces = Objects.Find("Friends")!.Transform;
        // The button wobbles, because the narrator suggests tapping it.
        Assert.NotEqual(faces.Rotation, faces.VisualRotation);
        _play.Hand.Tap(s_pointWithoutEffect);
        Expect(20, "VO_IDEA_MAP");                           // all suggestions were made, so they start again

        void Travel(string location)
        {
            _play.Travel(location);
            // The narrator would mention a quest giver first. They stand at random positions, some of them in view.
            foreach (var spot in Objects.FindActive<ActivityMissionNPCSpot>()) spot.Object.SetActive(false);
        }
    }

    [Fact]
    public void Narrator_makes_no_suggestions_while_a_gift_is_waiting()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Expect(5, "VO_FRIEND_TANSY");
        ExpectSilence(5);
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        Expect(25, "VO_GIFT_ROOM");                          // the gift opens automatically
    }

    [Fact]
    public void Tapping_the_ground_without_a_character_repeats_the_request_to_choose_one()
    {
        _play.StartIn("SaltmereBay");
        Expect(8, "VO_PLACE_SALTMEREBAY", "VO_FRIEND_CHOOSE");
        ExpectSilence(5);
        var ground = Display.Main.RenderingSize / 2;
        _play.Hand.Tap(ground);
        Expect(0.5f, "VO_FRIEND_CHOOSE");
        for (int i = 0; i < 3; i++)
        {
            _play.Hand.Tap(ground);
            ExpectSilence(0.3f);
        }
        ExpectSilence(4);
        var prop = Objects.FindActive<Props.TouchableProp>()
            .Where(static candidate => candidate is not Props.TownsfolkTouch && IsHitAtMiddle(candidate.Object))
            .MinBy(candidate => Vector2.Distance(MiddleOf(candidate.Object), ground))!;
        bool wasTouched = false;
        prop.TouchBegan += _ => wasTouched = true;
        _play.Hand.Tap(MiddleOf(prop.Object));
        Assert.True(wasTouched);
        ExpectSilence(1);
        _play.Hand.Tap(ground);
        Expect(0.5f, "VO_FRIEND_CHOOSE");
        ExpectSilence(5);
        _play.Hand.Tap(ground);
        ExpectSilence(1);                                   // too soon: the minimum interval grows each time

        static Vector2 MiddleOf(SceneObject prop) => ScreenBounds.Of(prop)!.Value.Middle;
        static bool IsHitAtMiddle(SceneObject prop) =>
            ScreenBounds.Of(prop) is not null && TouchManager.Instance.FindFirst(MiddleOf(prop)) == prop;
    }

    [Fact]
    public void Character_buttons_hop_when_the_ground_is_tapped_without_a_character()
    {
        _play.StartIn("SaltmereBay");
        var button = Objects.Find("Brisa")!.Get<CharacterButton>()!.Transform;
        _play.StepFor(2.5f);
        float restingHeight = button.LocalPosition.Y;
        _play.Hand.Tap(Display.Main.RenderingSize / 2);
        float maxHeight = restingHeight;
        for (int i = 0; i < 60; i++)
        {
            _play.Step();
            maxHeight = Math.Max(maxHeight, button.Parent!.ToLocal(button.VisualPosition).Y);
        }
        Assert.InRange(maxHeight - restingHeight, 15, 40);
        _play.StepFor(0.5f);
        Assert.Equal(restingHeight, button.LocalPosition.Y, 0.01f);
    }
}
