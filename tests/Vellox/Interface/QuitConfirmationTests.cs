using Kestry.Audio;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Rewards;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

public sealed class QuitConfirmationTests
{
    [Theory, InlineData("Stay", false), InlineData("Leave", true)]
    public void Back_button_asks_for_confirmation_before_it_quits_the_game(string answer, bool isQuitting)
    {
        using var play = new Play();
        play.Start();
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        play.StepFor(1);
        play.Tap(answer);
        play.AwaitView("LandingPage");
        play.StepFor(1);
        Assert.Equal(isQuitting, App.IsQuitting);
    }

    /// <summary>
    /// A child can hit the close button by mistake: in a maximised window, it is just above the map button.
    /// </summary>
    [Theory, InlineData("LandingPage"), InlineData("SaltmereBay"), InlineData("WorldMap"), InlineData("AgeGate"), InlineData("Furniture")]
    public void Close_button_of_the_window_asks_everywhere_and_then_quits_the_game(string place)
    {
        using var play = new Play();
        play.Start();
        if (place == "Furniture") play.EnterDirectly("CrystalLumenhall");
        else if (place is "SaltmereBay" or "WorldMap") play.EnterDirectly("SaltmereBay");
        if (place == "WorldMap") play.OpenMap();
        else if (place == "AgeGate") play.Tap("Gear");
        else if (place == "Furniture") play.Tap("Furniture");
        play.StepFor(1);
        var before = FlowManager.Instance.CurrentView;
        foreach (var answer in (string[])["Stay", "Leave"])
        {
            App.Close();
            play.StepFor(0.3f);
            App.Close();                                     // a double click counts once
            play.AwaitView("QuitPrompt");
            play.StepFor(3);
            Assert.False(App.IsQuitting);
            play.Tap(answer);
            play.StepUntil(() => FlowManager.Instance.CurrentView == before);
            play.StepFor(1);
        }
        Assert.True(App.IsQuitting);
    }

    [Theory, InlineData("start"), InlineData("question"), InlineData("loading screen"), InlineData("broken dialog"), InlineData("minimised window")]
    public void Close_button_of_the_window_quits_if_the_question_is_open_or_cannot_be_shown(string moment)
    {
        using var play = new Play();
        if (moment == "start") play.Begin();
        else play.Start();
        if (moment == "question")
        {
            play.Hand.PressKey(Key.Escape);
            play.AwaitView("QuitPrompt");
            play.StepFor(1);
        }
        else if (moment == "loading screen")
        {
            play.Tap("Play");
            play.StepUntil(static () => Game.IsCovered);
        }
        else if (moment == "broken dialog")
        {
            play.ExpectErrors();
            FlowManager.Instance.Views.Remove("QUIT_PROMPT");
        }
        else if (moment == "minimised window") App.SetWindowState(isVisible: false, isFocused: false);
        App.Close();
        play.StepFor(moment == "broken dialog" ? 3 : 0.1f);
        Assert.True(App.IsQuitting);
    }

    /// <summary>
    /// Players without a keyboard can stop, too, and the question is neutral: both answers are equally large.
    /// </summary>
    [Fact]
    public void Touch_players_can_leave_the_location_and_then_the_game()
    {
        using var play = new Play();
        List<string> voices = [];
        VoiceoverManager.VoiceoverStarted += started => voices.Add(started.Resource.Name);
        play.StartIn("Beach");
        play.OpenMap();
        LeaveFrom("WorldMap");
        play.AwaitView("LandingPage");
        play.StepUntil(static () => !Game.IsCovered);
        play.StepFor(1);
        LeaveFrom("LandingPage");
        play.StepUntil(static () => App.IsQuitting);

        void LeaveFrom(string view)
        {
            play.Tap(Objects.Find(view)!.Transform.FindBelow("Stop")!.Object);
            play.AwaitView("QuitPrompt");
            play.StepFor(1);
            Assert.Equal("VO_QUIT_GAME", voices[^1]);      // this voiceover says "Tap the door", which is the icon of "Leave"
            Assert.Equal(ScreenBounds.Of(Objects.Find("Stay")!)!.Value.Size, ScreenBounds.Of(Objects.Find("Leave")!)!.Value.Size);
            play.Tap("Leave");
        }
    }

    [Fact]
    public void Quitting_a_stage_leads_to_the_landing_page_and_keeps_the_character()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Garrow");
        play.StepFor(1);
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        // Not a house, because that leads back to the town in the flight show.
        Assert.Equal("Door", IconName());
        play.StepFor(1);
        play.Tap("Leave");
        play.AwaitView("LandingPage");
        play.StepUntil(static () => !Game.IsCovered);
        play.StepFor(1);
        Assert.False(App.IsQuitting);

        play.Hand.PressKey(Key.Escape);
        play.AwaitView("QuitPrompt");
        play.StepFor(1);
        play.Tap("Stay");
        play.AwaitView("LandingPage");
        play.StepFor(1);
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.ID == "Garrow");

        static string IconName() => Objects.Find("Leave")!.Transform.FindBelow("Icon")!.Object.Get<Image>()!.Sprite!.Name;
    }

    /// <summary>
    /// The close button of the window can open the question at any moment, and also over views that use the back button
    /// themselves.
    /// </summary>
    [Theory, InlineData("film"), InlineData("town"), InlineData("gift"), InlineData("flight show"), InlineData("map")]
    public void Everything_behind_the_question_is_paused_until_the_back_button_closes_it(string place)
    {
        using var play = new Play();
        if (place == "film")
        {
            play.Begin();
            play.AwaitView("VideoPlayer");
        }
        else play.StartIn("SaltmereBay", "Tansy");
        if (place == "gift")
        {
            var shimmers = CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
            shimmers.Value = shimmers.Threshold;
            play.StepFor(4);
        }
        else if (place == "flight show")
        {
            play.EnterFlightShow();
            play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
            play.StepFor(1);
            foreach (var figure in (string[])["Upper1", "Upper3", "Upper4"])
            {
                play.Tap(figure);
                play.StepFor(0.6f);
            }
            play.Tap("Button");
            play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any(), seconds: 20);
        }
        else if (place == "map") play.OpenMap();
        play.StepFor(1);
        var view = FlowManager.Instance.CurrentView!;
        bool wasSilent = AudioPause.IsPaused(Sounds.Others);
        App.Close();
        play.AwaitView("QuitPrompt");
        List<string> voices = [];
        VoiceoverManager.VoiceoverStarted += started => voices.Add(started.Resource.Name);
        var before = GetState();
        play.StepFor(30);
        Assert.Equal(before, GetState());
        Assert.Equal(["VO_QUIT_GAME"], voices.Distinct());
        play.Hand.PressKey(Key.Escape);
        play.StepUntil(() => FlowManager.Instance.CurrentView == view);
        play.StepFor(3);
        Assert.Equal(view, FlowManager.Instance.CurrentView);
        Assert.Null(Objects.Find("Leave"));                  // the view below has not used the back button, too
        Assert.NotEqual(before, GetState());
        Assert.Equal(wasSilent, AudioPause.IsPaused(Sounds.Others));

        static string GetState()
        {
            var film = Objects.Find("VideoPlayer")?.Get<VideoPlayer>();
            var meter = Objects.FindActive<TimerMeter>().FirstOrDefault();
            var objects = Objects.FindActive<Transform>().Where(static part => part.Object.Scene?.Name != "QuitPrompt");
            var poses = objects.Select(static part => $"{part.Name} {part.LocalPosition} {part.LocalRotation}");
            return $"{film?.Time} {meter?.FillRatio} {string.Join("\n", poses)}";
        }
    }

    [Fact]
    public void Character_and_voiceover_continue_if_the_player_stays()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.StepUntil(static () => VoiceoverManager.Instance.IsPlaying, seconds: 20);
        List<string> ended = [];
        VoiceoverManager.VoiceoverEnded += voiceover => ended.Add(voiceover.Resource.Name);
        var navigator = Characters.CharacterUtilities.ActiveNavigator!;
        var destination = navigator.Agent!.Transform.Position + new Vector3(-4, 0, 0);
        navigator.SetDestination(destination, overrideControlLock: false);
        play.StepFor(0.3f);
        App.Close();
        play.AwaitView("QuitPrompt");
        play.StepFor(10);
        Assert.DoesNotContain(ended, static name => name != "VO_QUIT_GAME");
        play.Tap("Stay");
        play.StepUntil(() => ended.Exists(static name => name != "VO_QUIT_GAME"), seconds: 10);
        play.StepUntil(() => Vector3.Distance(navigator.Agent.Transform.Position, destination) < 0.6f, seconds: 10);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Player_who_has_stopped_is_neither_invited_nor_asked_again_until_the_next_touch(bool isTouched)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        play.Tap(Objects.Find("WorldMap")!.Transform.FindBelow("Stop")!.Object);
        play.AwaitView("QuitPrompt");
        play.StepFor(1);
        play.Tap("Leave");
        play.AwaitView("LandingPage");
        List<string> voices = [];
        VoiceoverManager.VoiceoverStarted += started => voices.Add(started.Resource.Name);
        play.StepFor(60);
        Assert.Empty(voices);
        if (isTouched)
        {
            play.Tap(Objects.Find("Garrow")!.Transform.FindBelow("Touch")!.Object);
            play.StepUntil(() => voices.Contains("VO_LANDING"), seconds: 30);
        }
        App.Close();
        play.StepFor(1);
        Assert.Equal(!isTouched, App.IsQuitting);
    }
}
