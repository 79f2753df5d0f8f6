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

/// <summary>
/// Important voiceovers play to their end, even in the language with the longest recordings, and none plays behind
/// another view.
/// </summary>
[Trait("Process", "2")]
public sealed class VoiceoverPriorityTests : IDisposable
{
    private const string Hunt = "TreasureHuntActivityManager", Gathering = "GatherActivityManager", Prints = "TansySkillActivityManager", Rescue = "CritterRescueActivityManager";
    private readonly Play _play = new Play().ExpectErrors();
    // Names of the voiceovers; "..." marks those that were interrupted.
    private readonly List<string> _heard = [];
    private AudioClip? _currentClip;
    private float _playedSeconds;                           // how long _currentClip has been playing

    /// <summary>Spanish has the longest recordings. They are a third longer than the English ones.</summary>
    public VoiceoverPriorityTests() => Phone.Current.LocaleId = "es";

    public void Dispose()
    {
        _play.Dispose();
        Assert.Empty(_play.LogErrors);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static ICharacterNavigator Navigator => Character!.GetCachedComponent<ICharacterNavigator>()!;
    private static Vector3 CharacterPosition => Character!.SceneObject!.Transform.Position;
    private static CharacterSelector CharacterTray => Objects.FindFirst<CharacterSelector>()!;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;

    private void StartIn(string location, string character)
    {
        _play.StartIn(location);
        if (Character is null) _play.Tap(character);
        _play.StepUntil(() => Character?.ID == character);
        UpdateRunner.LateUpdateCallback += Listen;
    }

    private void Listen()
    {
        var narrator = AudioManager.Instance.NarratorAudioSource!;
        var clip = narrator.IsPlaying ? narrator.Clip : null;
        if (_currentClip is { } previous && (clip != previous || narrator.Time < _playedSeconds))
        {
            _heard.Add(previous.Name + (_playedSeconds > previous.Length - 0.1f ? "" : "..."));
            _currentClip = null;
        }
        if (clip is not null) (_currentClip, _playedSeconds) = (clip, narrator.Time);
    }

    private static bool IsInterrupted(string voiceover) => voiceover.EndsWith("...", StringComparison.Ordinal);
    private bool IsPlaying(string voiceover) => _currentClip?.Name.Contains(voiceover) == true;

    private void MoveTo(Vector3 position)
    {
        Navigator.SetPosition(position);
        _play.Step(3);
    }

    private void Walk(Func<Vector3?> target, Func<bool> until) => _play.StepUntil(() =>
    {
        if (target() is { } position) Navigator.SetDestination(position, overrideControlLock: false);
        return until();
    }, seconds: 60, delta: 1 / 30f);

    // ---- Quests ----

    private Vector3 AwaitQuestGiver(string quest)
    {
        Vector3? position = null;
        _play.StepUntil(() => (position = Activities.GetActivity(quest) is SkillMission skill
            ? skill.CurrentStartPoint?.Spot?.Goal?.Position : FindQuestGiver(quest)) is not null, seconds: 15);
        return position!.Value + new Vector3(0, 0, -1.2f);
    }

    private static Vector3? FindQuestGiver(string quest)
    {
        var handlers = Objects.FindActive<ActivityMissionNPCSpotHandler>();
        var handler = handlers.FirstOrDefault(spot => quest == Hunt
            ? spot is TreasureHuntNpcSpotHandler
            : spot is GatherNpcSpotHandler { ThemeData.IsTimed: true });
        return handler?.NPCSpot?.NpcReference?.Position;
    }

    /// <summary>Where the player character has to go next in the current quest.</summary>
    /// <remarks>Null while there is nothing to go to.</remarks>
    private static Vector3? Goal() => Activities.ActiveMission switch
    {
        TreasureHuntActivityManager => FindLostItem()?.Transform.Position,
        GatherActivityManager => FindItemOnGround()?.Transform.Position,
        TansySkillActivityManager trail => FindNextPrint(trail)?.Transform.Position,
        CritterRescueActivityManager rescue => (FindHaystack() ?? rescue.NPC!.Transform).Position,
        _ => null
    };

    private static TreasureItemController? FindLostItem() =>
        Objects.FindActive<TreasureItemController>().FirstOrDefault(static item => item.Goal is not null);

    private static GatherItemController? FindItemOnGround() => Objects.FindActive<GatherItemController>()
        .FirstOrDefault(static item => item.Transform.FindBelow("Touch")!.Object.ActiveSelf);

    private static PathCheckpoint? FindNextPrint(TansySkillActivityManager trail)
    {
        var print = trail.FollowPath!.FirstShowingCheckpoint;
        return print is { Object.ActiveInHierarchy: true } ? print : null;
    }

    private static Transform? FindHaystack() => Objects.FindFirst<HaystackCheckpoint>()?.Transform;

    private void StartQuest(string quest)
    {
        MoveTo(AwaitQuestGiver(quest));
        _play.StepUntil(static () => Activities.IsMissionActive, seconds: 2);
        AwaitControls();
    }

    private void AwaitControls() =>
        _play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 12, delta: 1 / 30f);

    // ---- Behind another view ----

    [Theory]
    [InlineData("SaltmereBay", "Brisa", Hunt, "GO_TO_WORLD_MAP", "VO_MAP")]
    [InlineData("NimbrelHeights", "Brisa", Gathering, "GO_TO_AGE_GATE", null)]
    [InlineData("SaltmereBay", "Tansy", Prints, "GO_TO_QUIT_PROMPT", "VO_QUIT_GAME")]
    [InlineData("Beach", "Garrow", Rescue, "GO_TO_SETTINGS", null)]
    public void Stage_is_silent_and_paused_behind_another_view(
        string location, string character, string quest, string action, string? viewVoiceover)
    {
        StartIn(location, character);
        var start = AwaitQuestGiver(quest);
        Navigator.SetPosition(start);
        Navigator.SetDestination(start + new Vector3(0, 0, -6), overrideControlLock: false);
        OpenView(seconds: 10);
        Assert.Equal(viewVoiceover, _heard.FirstOrDefault());
        Assert.InRange(Vector3.Distance(start, CharacterPosition), 0, 0.5f);
        Assert.False(Activities.IsMissionActive);
        CloseView();

        // The character is still beside the quest giver.
        _play.StepUntil(static () => Activities.IsMissionActive, seconds: 2);
        _play.StepFor(2);
        OpenView(seconds: 10);
        CloseView();
        AwaitControls();
        // The interrupted introduction was played again in full.
        Assert.DoesNotContain(_heard, IsInterrupted);

        OpenView(seconds: 60);
        Assert.True(Activities.IsMissionActive);

        void OpenView(float seconds)
        {
            FlowManager.Instance.TriggerAction(action);
            _play.Step(3);
            _heard.Clear();
            _play.StepFor(seconds, 1 / 15f);
            Assert.All(_heard, voiceover => Assert.StartsWith(viewVoiceover ?? "no voiceover", voiceover));
        }

        void CloseView()
        {
            FlowManager.Instance.TriggerAction("CLOSE");
            _play.AwaitView(location + "_Stage");
            _play.Step();
            _heard.Clear();
        }
    }

    /// <summary>The map opens just before the character reaches the item.</summary>
    [Theory, InlineData(1.5f), InlineData(1.6f)]
    public void Opening_the_map_cancels_the_voiceover_for_a_found_item(float distance)
    {
        StartIn("SaltmereBay", "Brisa");
        StartQuest(Hunt);
        var item = Goal()!.Value;
        Walk(() => item, until: () => Vector3.Distance(item, CharacterPosition) < distance);
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        _play.Step();
        _heard.Clear();
        _play.StepFor(5, 1 / 30f);
        Assert.Equal(["VO_MAP"], _heard);
    }

    // ---- While another voiceover is playing ----

    [Theory]
    [InlineData("SaltmereBay", "Brisa", Hunt, "VO_TREASUREHUNT_HINT", "VO_TREASUREHUNT_PICKUP")]
    [InlineData("NimbrelHeights", "Brisa", Gathering, "VO_GATHER_START", "VO_GATHER_DONE")]
    [InlineData("SaltmereBay", "Tansy", Prints, "VO_TROTLINGSKILL_TANSY_HOOFSTEPS01", "VO_TROTLINGSKILL_TANSY_CHARACTERCHANGEWARNING")]
    public void Important_voiceover_interrupts_a_hint(
        string location, string character, string quest, string hint, string voiceover)
    {
        StartIn(location, character);
        StartQuest(quest);
        _play.StepUntil(() => IsPlaying(hint), seconds: 35, delta: 1 / 30f);
        if (quest == Prints) CharacterTray.Expand();
        else
            while (Goal() is { } item) MoveTo(item);
        ExpectNext(voiceover);
    }

    public static TheoryData<string, string, string, string, string> Trails => new()
    {
        { "SaltmereBay", "Tansy", Prints, "VO_TROTLINGSKILL_TANSY_HOOFSTEPS02", "VO_TROTLINGSKILL_TANSY_ENDOFPATH" },
        { "Beach", "Garrow", Rescue, "VO_TROTLINGSKILL_GARROW_FOLLOW_ALMOST", "VO_TROTLINGSKILL_GARROW_HAYFIND" }
    };

    [Theory, MemberData(nameof(Trails))]
    public void Voiceover_for_the_end_of_a_trail_waits_until_the_hint_has_ended(
        string location, string character, string quest, string hint, string voiceover)
    {
        StartIn(location, character);
        FollowToEnd(quest, hint);
        Navigator.Stop();
        ExpectNext(voiceover);
    }

    [Theory, MemberData(nameof(Trails))]
    public void Voiceover_for_the_end_of_a_trail_is_skipped_after_the_arrival(
        string location, string character, string quest, string hint, string voiceover)
    {
        StartIn(location, character);
        FollowToEnd(quest, hint);
        _play.StepUntil(() =>
        {
            if (Goal() is { } end) MoveTo(end);
            return CharacterUtilities.IsControlsLocked;      // the final cutscene is running
        }, seconds: 2);
        // The voiceover waits for the end of the hint: if the hint ended just before the arrival, the voiceover may
        // already be playing.
        bool hasStarted = IsPlaying(voiceover);
        _heard.Clear();
        _play.StepFor(10, 1 / 30f);
        Assert.True(hasStarted || !_heard.Contains(voiceover));
    }

    /// <summary>Follows the trail as fast as Tansy can run.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("Garden")]
    public void Running_along_the_trail_skips_none_of_its_voiceovers(string location)
    {
        StartIn(location, "Tansy");
        StartQuest(Prints);
        FollowHoofprints();
    }

    /// <param name="isShort">
    /// If true, the trail is so short that "You are nearly there" is left out: it would play at the first hoofprint.
    /// </param>
    private void FollowHoofprints(bool isShort = false)
    {
        AwaitControls();
        Walk(Goal, until: static () => Objects.FindFirst<TansySkillPayoffVisuals>() is not null);
        _play.StepFor(2, 1 / 30f);
        string[] expected = ["VO_TROTLINGSKILL_TANSY_STARTHOOFSTEPS", .. isShort ? (string[])[] : ["VO_TROTLINGSKILL_TANSY_HOOFSTEPS02"], "VO_TROTLINGSKILL_TANSY_ENDOFPATH"];
        Assert.Equal(expected, _heard[^expected.Length..]);
    }

    /// <param name="hint">
    /// A voiceover that is repeated all the way, so that it is certainly playing when the end of the trail appears.
    /// </param>
    private void FollowToEnd(string quest, string hint)
    {
        var hintVoiceover = Resources.Load<VoiceoverResource>("Voices/" + hint)!;
        StartQuest(quest);
        Walk(Goal, until: () =>
        {
            if (_currentClip is null) VoiceoverManager.Instance.Play(hintVoiceover);
            return Objects.FindFirst<HaystackCheckpoint>() is not null
                || Objects.FindFirst<TansySkill.VaseCheckpoint>() is not null;
        });
    }

    private void ExpectNext(string voiceover)
    {
        _heard.Clear();
        _play.StepUntil(() => _heard.Exists(name => name.StartsWith(voiceover)), seconds: 12, delta: 1 / 30f);
        Assert.False(IsInterrupted(_heard[^1]));
    }

    /// <param name="character">
    /// What the player character does when the first quest giver appears. The reminder to go to the quest giver is only
    /// needed if the character stays away.
    /// </param>
    [Theory, InlineData("is there"), InlineData("goes there"), InlineData("stays away")]
    public void Tutorial_reminder_is_played_completely_or_not_at_all(string character)
    {
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitView("LandingPage");
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        UpdateRunner.LateUpdateCallback += Listen;
        _play.StepUntil(
            static () => Objects.FindFirst<FtuxNavigatableProp>() is { } prop
                && prop.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1,
            seconds: 30,
            delta: 1 / 30f);
        _play.StepFor(1.5f);
        var mat = Objects.FindFirst<FtuxNavigatableProp>()!.Transform.Position;
        MoveTo(mat);
        _play.StepUntil(static () => Shimmers.Length == 6, seconds: 12);
        Walk(
            static () => Shimmers.MaxBy(static shimmer => shimmer.Transform.Position.X)?.Transform.Position,
            until: static () => Shimmers.Length == 1);
        MoveTo(Shimmers[0].Transform.Position);
        MoveTo(character == "is there" ? AwaitQuestGiver(Prints) : mat);
        _play.StepUntil(static () => Activities.GetActivity(Prints) is TansySkillActivityManager { IsEnabled: true });
        if (character == "goes there")
        {
            _play.StepFor(0.6f);
            MoveTo(AwaitQuestGiver(Prints));
        }
        _play.StepFor(7, 1 / 30f);
        Assert.Equal(character == "stays away", _heard.Contains("VO_FTUX_HOTSPOT_REMINDER"));
        if (character != "stays away") FollowHoofprints(isShort: true);
        Assert.DoesNotContain(_heard, IsInterrupted);
    }

    private static Shimmer[] Shimmers => Objects.Find("FirstShimmer")!.AllInChildren<Shimmer>();

    [Fact]
    public void Choosing_another_character_interrupts_the_previous_introduction()
    {
        StartIn("SaltmereBay", "Brisa");
        _play.RemoveStrollers();
        foreach (var character in (string[])["Garrow", "Coralie", "Brisa"]) SwitchTo(character);
        _play.StepFor(4, 1 / 30f);
        Assert.Equal(["VO_FRIEND_BRISA...", "VO_FRIEND_GARROW...", "VO_FRIEND_CORALIE...", "VO_FRIEND_BRISA"], _heard);

        SwitchTo("Tansy");
        _play.StepFor(0.5f);
        var coralie = CoreServices.Get<ICharactersService>()!.GetCharacter("Coralie")!;
        // Coralie is still in the stage. Move her into view.
        var besideCharacter = Character!.SceneObject!.Transform.Position + new Vector3(2, 0, 1);
        coralie.GetCachedComponent<ICharacterNavigator>()!.SetPosition(besideCharacter);
        _play.Step(2);
        _play.Hand.Tap(Play.PointOf(coralie.SceneObject!));
        _play.StepUntil(() => Character!.ID == "Coralie");
        _play.StepFor(4, 1 / 30f);
        Assert.Equal(["VO_FRIEND_TANSY...", "VO_FRIEND_CORALIE"], _heard[^2..]);
    }

    /// <summary>
    /// When the player chooses another character, Tansy's hoofprints disappear. The voiceover that explains this takes
    /// precedence over the one with the name of the new character.
    /// </summary>
    [Fact]
    public void Changing_the_character_explains_that_only_Tansy_can_follow_hoofprints()
    {
        StartIn("SaltmereBay", "Tansy");
        StartQuest(Prints);
        SwitchTo("Garrow");
        _play.StepFor(5, 1 / 30f);
        Assert.Equal("VO_TROTLINGSKILL_TANSY_CHARACTERCHANGEWARNING", _heard[^1]);
    }

    private void SwitchTo(string character)
    {
        CharacterTray.Expand();
        _play.StepFor(0.8f);
        _play.Hand.Tap(Play.PointOf(Objects.Find("FriendTray")!.Transform.FindBelow(character)!.Object));
        _play.StepUntil(() => Character!.ID == character);
    }
}
