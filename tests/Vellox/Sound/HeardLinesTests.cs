using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Platforms;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>What a child needs to know is said to the end, also in the language that takes longest for it, and nothing behind a screen.</summary>
[Trait("Length", "Long")]
public sealed class HeardLinesTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();
    private readonly List<string> heard = [];               // a line that was broken off ends in "..."
    private AudioClip? speaking;
    private float said;                                     // seconds of it

    /// <summary>In Spanish the lines take longest, a third longer than in English.</summary>
    public HeardLinesTests() => Phone.Current.LocaleId = "es";

    public void Dispose()
    {
        play.Dispose();
        Assert.DoesNotContain(play.Errors, static error => !error.Contains("prop reward mesh"));     // what a gift holds has no models yet
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static ICharacterNavigator Legs => Friend!.GetCachedComponent<ICharacterNavigator>()!;
    private static Vector3 Place => Friend!.SceneObject!.Transform.Position;
    private static CharacterSelector Tray => Objects.FindFirst<CharacterSelector>()!;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;

    private void Come(string place, string friend)
    {
        play.StartIn(place);
        if (Friend is null) play.Tap(friend);
        play.StepUntil(() => Friend?.ID == friend);
        UpdateRunner.LateUpdateCallback += Listen;
    }

    private void Listen()
    {
        var narrator = AudioManager.Instance.NarratorAudioSource!;
        var now = narrator.IsPlaying ? narrator.Clip : null;
        if (speaking is { } before && (now != before || narrator.Time < said))
        {
            heard.Add(before.Name + (said > before.Length - 0.1f ? "" : "..."));
            speaking = null;
        }
        if (now is not null) (speaking, said) = (now, narrator.Time);
    }

    private static bool IsBroken(string line) => line.EndsWith("...", StringComparison.Ordinal);
    private bool IsSaying(string line) => speaking?.Name.Contains(line) == true;

    private void GoTo(Vector3 place)
    {
        Legs.SetPosition(place);
        play.Step(3);
    }

    private void Walk(Func<Vector3?> to, Func<bool> until) => play.StepUntil(() =>
    {
        if (to() is { } place) Legs.SetDestination(place, overrideControlLock: false);
        return until();
    }, seconds: 60, delta: 1 / 30f);

    // ---- Who needs help, and what is wanted then ----

    private const string Hunt = "TreasureHuntActivityManager", Gathering = "GatherActivityManager", Prints = "TansySkillActivityManager", Rescue = "CritterRescueActivityManager";

    private Vector3 AwaitAsker(string quest)
    {
        Vector3? asker = null;
        play.StepUntil(() => (asker = Activities.GetActivity(quest) is SkillMission skill ? skill.CurrentStartPoint?.Spot?.Goal?.Position : FindAsker(quest)) is not null, seconds: 15);
        return asker!.Value + new Vector3(0, 0, -1.2f);
    }

    private static Vector3? FindAsker(string quest) => Objects.FindActive<ActivityMissionNPCSpotHandler>()
        .FirstOrDefault(asker => quest == Hunt ? asker is TreasureHuntNpcSpotHandler : asker is GatherNpcSpotHandler { ThemeData.IsTimed: true })?.NPCSpot?.NpcReference?.Position;

    private static Vector3? Goal() => Activities.ActiveMission switch
    {
        TreasureHuntActivityManager => Objects.FindActive<TreasureItemController>().FirstOrDefault(static thing => thing.Goal is not null)?.Transform.Position,
        GatherActivityManager => Objects.FindActive<GatherItemController>().FirstOrDefault(static thing => thing.Transform.FindBelow("Touch")!.Object.ActiveSelf)?.Transform.Position,
        TansySkillActivityManager prints => prints.FollowPath!.FirstShowingCheckpoint is { Object.ActiveInHierarchy: true } print ? print.Transform.Position : null,
        CritterRescueActivityManager rescue => Objects.FindFirst<HaystackCheckpoint>()?.Transform.Position ?? rescue.NPC!.Transform.Position,
        _ => null
    };

    private void Begin(string quest)
    {
        GoTo(AwaitAsker(quest));
        play.StepUntil(static () => Activities.IsMissionActive, seconds: 2);
        AwaitFreedom();
    }

    private void AwaitFreedom() => play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 12, delta: 1 / 30f);

    // ---- Behind a screen ----

    [Theory]
    [InlineData("SaltmereBay", "Brisa", Hunt, "GO_TO_WORLD_MAP", "VO_MAP")]
    [InlineData("NimbrelHeights", "Brisa", Gathering, "GO_TO_AGE_GATE", null)]
    [InlineData("SaltmereBay", "Tansy", Prints, "GO_TO_QUIT_PROMPT", "VO_QUIT")]
    [InlineData("Beach", "Garrow", Rescue, "GO_TO_SETTINGS", null)]
    public void Behind_a_screen_nobody_speaks_or_walks_and_no_time_passes(string place, string friend, string quest, string action, string? ownLine)
    {
        Come(place, friend);
        var there = AwaitAsker(quest);
        Legs.SetPosition(there);
        Legs.SetDestination(there + new Vector3(0, 0, -6), overrideControlLock: false);
        Cover(seconds: 10);
        Assert.Equal(ownLine, heard.FirstOrDefault());
        Assert.InRange(Vector3.Distance(there, Place), 0, 0.5f);
        Assert.False(Activities.IsMissionActive);
        Uncover();

        play.StepUntil(static () => Activities.IsMissionActive, seconds: 2);       // who stands there is spoken to now
        play.StepFor(2);
        Cover(seconds: 10);
        Uncover();
        AwaitFreedom();
        Assert.DoesNotContain(heard, IsBroken);                                    // it is told once more

        Cover(seconds: 60);
        Assert.True(Activities.IsMissionActive);

        void Cover(float seconds)
        {
            FlowManager.Instance.TriggerAction(action);
            play.Step(3);
            heard.Clear();
            play.StepFor(seconds, 1 / 15f);
            Assert.All(heard, line => Assert.StartsWith(ownLine ?? "nobody", line));
        }

        void Uncover()
        {
            FlowManager.Instance.TriggerAction("CLOSE");
            play.AwaitScreen(place + "_Stage");
            play.Step();
            heard.Clear();
        }
    }

    /// <summary>She was on her way to it, and would have come there a moment later.</summary>
    [Theory, InlineData(1.5f), InlineData(1.6f)]
    public void Nothing_is_found_behind_the_map(float metres)
    {
        Come("SaltmereBay", "Brisa");
        Begin(Hunt);
        var thing = Goal()!.Value;
        Walk(() => thing, until: () => Vector3.Distance(thing, Place) < metres);
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        play.Step();
        heard.Clear();
        play.StepFor(5, 1 / 30f);
        Assert.Equal(["VO_MAP"], heard);
    }

    // ---- While something else is being said ----

    [Theory]
    [InlineData("SaltmereBay", "Brisa", Hunt, "VO_TREASUREHUNT_HINT", "VO_TREASUREHUNT_PICKUP")]
    [InlineData("NimbrelHeights", "Brisa", Gathering, "VO_GATHER_START", "VO_GATHER_DONE")]
    [InlineData("SaltmereBay", "Tansy", Prints, "VO_TROTLINGSKILL_TANSY_HOOFSTEPS01", "VO_TROTLINGSKILL_TANSY_CHARACTERCHANGEWARNING")]
    public void What_matters_now_cuts_a_hint_short(string place, string friend, string quest, string hint, string line)
    {
        Come(place, friend);
        Begin(quest);
        play.StepUntil(() => IsSaying(hint), seconds: 35, delta: 1 / 30f);
        if (quest == Prints) Tray.Expand();
        else
            while (Goal() is { } thing) GoTo(thing);
        ExpectNext(line);
    }

    public static TheoryData<string, string, string, string, string> Trails => new()
    {
        { "SaltmereBay", "Tansy", Prints, "VO_TROTLINGSKILL_TANSY_HOOFSTEPS02", "VO_TROTLINGSKILL_TANSY_ENDOFPATH" },
        { "Beach", "Garrow", Rescue, "VO_TROTLINGSKILL_GARROW_FOLLOW_ALMOST", "VO_TROTLINGSKILL_GARROW_HAYFIND" }
    };

    [Theory, MemberData(nameof(Trails))]
    public void The_end_of_a_trail_is_announced_in_its_turn(string place, string friend, string quest, string hint, string line)
    {
        Come(place, friend);
        FollowToEnd(quest, hint);
        Legs.Stop();
        ExpectNext(line);
    }

    [Theory, MemberData(nameof(Trails))]
    public void Who_is_at_the_end_of_a_trail_already_is_not_sent_there(string place, string friend, string quest, string hint, string line)
    {
        Come(place, friend);
        FollowToEnd(quest, hint);
        play.StepUntil(() =>
        {
            if (Goal() is { } end) GoTo(end);
            return CharacterUtilities.IsControlsLocked;      // the last scene runs
        }, seconds: 2);
        bool isTooLate = IsSaying(line);                     // the hint may just have been over
        heard.Clear();
        play.StepFor(10, 1 / 30f);
        Assert.True(isTooLate || !heard.Contains(line));
    }

    /// <summary>As fast as Tansy can.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Garden")]
    public void Whoever_runs_hears_that_she_is_nearly_there_and_that_she_is(string place)
    {
        Come(place, "Tansy");
        Begin(Prints);
        FollowPrints();
    }

    /// <param name="areFew">Then nobody is told that she is nearly there: that would be with the first one.</param>
    private void FollowPrints(bool areFew = false)
    {
        AwaitFreedom();
        Walk(Goal, until: static () => Objects.FindFirst<TansySkillPayoffVisuals>() is not null);
        play.StepFor(2, 1 / 30f);
        string[] said = ["VO_TROTLINGSKILL_TANSY_STARTHOOFSTEPS", .. areFew ? (string[])[] : ["VO_TROTLINGSKILL_TANSY_HOOFSTEPS02"], "VO_TROTLINGSKILL_TANSY_ENDOFPATH"];
        Assert.Equal(said, heard[^said.Length..]);
    }

    /// <param name="hint">Is said all the way, so that it surely is when the end shows.</param>
    private void FollowToEnd(string quest, string hint)
    {
        var chatter = Resources.Load<VoiceoverResource>("Voices/" + hint)!;
        Begin(quest);
        Walk(Goal, until: () =>
        {
            if (speaking is null) VoiceoverManager.Instance.Play(chatter);
            return Objects.FindFirst<HaystackCheckpoint>() is not null || Objects.FindFirst<TansySkill.VaseCheckpoint>() is not null;
        });
    }

    private void ExpectNext(string line)
    {
        heard.Clear();
        play.StepUntil(() => heard.Exists(said => said.StartsWith(line)), seconds: 12, delta: 1 / 30f);
        Assert.False(IsBroken(heard[^1]));
    }

    /// <param name="friend">Only who stays away needs somebody who sends her there.</param>
    [Theory, InlineData("is there"), InlineData("goes there"), InlineData("stays away")]
    public void A_new_child_hears_that_somebody_waits_whole_or_not_at_all(string friend)
    {
        Preferences.Set("Intro_WasShown", 1);
        play.Begin();
        play.AwaitScreen("LandingPage");
        play.Tap("Play");
        play.Arrive("SaltmereBay");
        UpdateRunner.LateUpdateCallback += Listen;
        play.StepUntil(static () => Objects.FindFirst<FtuxNavigatableProp>()?.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1, seconds: 30, delta: 1 / 30f);
        play.StepFor(1.5f);
        var mat = Objects.FindFirst<FtuxNavigatableProp>()!.Transform.Position;
        GoTo(mat);
        play.StepUntil(static () => Shimmers.Length == 6, seconds: 12);
        Walk(static () => Shimmers.MaxBy(static shimmer => shimmer.Transform.Position.X)?.Transform.Position, until: static () => Shimmers.Length == 1);
        GoTo(Shimmers[0].Transform.Position);
        GoTo(friend == "is there" ? AwaitAsker(Prints) : mat);
        play.StepUntil(static () => Activities.GetActivity(Prints) is TansySkillActivityManager { IsEnabled: true });
        if (friend == "goes there")
        {
            play.StepFor(0.6f);
            GoTo(AwaitAsker(Prints));
        }
        play.StepFor(7, 1 / 30f);
        Assert.Equal(friend == "stays away", heard.Contains("VO_FTUX_HOTSPOT_REMINDER"));
        if (friend != "stays away") FollowPrints(areFew: true);
        Assert.DoesNotContain(heard, IsBroken);
    }

    private static Shimmer[] Shimmers => Objects.Find("FirstShimmer")!.AllInChildren<Shimmer>();

    [Fact]
    public void Whom_the_child_takes_is_named_at_once()
    {
        Come("SaltmereBay", "Brisa");
        foreach (var friend in (string[])["Garrow", "Coralie", "Brisa"]) Take(friend);
        play.StepFor(4, 1 / 30f);
        Assert.Equal(["VO_FRIEND_BRISA...", "VO_FRIEND_GARROW...", "VO_FRIEND_CORALIE...", "VO_FRIEND_BRISA"], heard);

        Take("Tansy");
        play.StepFor(0.5f);
        var coralie = CoreServices.Get<ICharactersService>()!.GetCharacter("Coralie")!;
        coralie.GetCachedComponent<ICharacterNavigator>()!.SetPosition(Friend!.SceneObject!.Transform.Position + new Vector3(2, 0, 1));        // she still stands there, and in the picture
        play.Step(2);
        play.Hand.Tap(Play.PointOf(coralie.SceneObject!));
        play.StepUntil(() => Friend!.ID == "Coralie");
        play.StepFor(4, 1 / 30f);
        Assert.Equal(["VO_FRIEND_TANSY...", "VO_FRIEND_CORALIE"], heard[^2..]);
    }

    /// <summary>The prints are gone with Tansy, and that is why. The next one can be named another time.</summary>
    [Fact]
    public void Who_takes_another_friend_from_the_prints_hears_to_the_end_that_only_Tansy_can_read_them()
    {
        Come("SaltmereBay", "Tansy");
        Begin(Prints);
        Take("Garrow");
        play.StepFor(5, 1 / 30f);
        Assert.Equal("VO_TROTLINGSKILL_TANSY_CHARACTERCHANGEWARNING", heard[^1]);
    }

    private void Take(string friend)
    {
        Tray.Expand();
        play.StepFor(0.8f);
        play.Hand.Tap(Play.PointOf(Objects.Find("FriendTray")!.Transform.FindBelow(friend)!.Object));
        play.StepUntil(() => Friend!.ID == friend);
    }
}
