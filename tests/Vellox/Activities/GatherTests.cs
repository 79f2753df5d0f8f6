using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Tests gather missions in Nimbrel Heights.</summary>
/// <remarks>One of the two quest givers there always sets a time limit, and the other one never does.</remarks>
[Trait("Process", "4")]
public sealed class GatherTests : IDisposable
{
    private readonly Play _play = new Play().ExpectErrors();

    public GatherTests()
    {
        _play.StartIn("NimbrelHeights");
        if (Character is null) _play.Tap("Tansy");
        _play.StepUntil(() => Character is not null);
        _play.StepUntil(() => QuestGivers.Length == 2, seconds: 15);
    }

    public void Dispose()
    {
        _play.Dispose();
        Assert.Empty(_play.LogErrors);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static GatherNpcSpotHandler[] QuestGivers => Objects.FindActive<GatherNpcSpotHandler>();
    private static GatherItemController[] ItemsOnGround =>
        [.. Objects.FindActive<GatherItemController>().Where(IsOnGround)];
    private static GatherUI Counter => CoreServices.Get<IGatherService>()!.AssetHelper.GatherUI!;
    /// <summary>True if no gather mission is running.</summary>
    /// <remarks>A mission of another kind may already have started at the same position.</remarks>
    private static bool IsOver => Activities.ActiveMission is not GatherActivityManager;
    private static bool IsOnGround(GatherItemController item) => item.Transform.FindBelow("Touch")!.Object.ActiveSelf;
    private static GatherNpcSpotHandler GetQuestGiver(bool isTimed) =>
        QuestGivers.Single(questGiver => questGiver.ThemeData.IsTimed == isTimed);

    private void GoTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(3);
    }

    private void GoTo(GatherNpcSpotHandler questGiver)
    {
        var npc = questGiver.NPCSpot!.NpcReference!;
        GoTo(npc.Position + npc.Forward * 1.3f);
    }

    private GatherActivityManager Begin(GatherNpcSpotHandler questGiver)
    {
        GoTo(questGiver);
        _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        _play.Step(2);
        return Assert.IsType<GatherActivityManager>(Activities.ActiveMission);
    }

    private void Gather(GatherActivityManager mission, int count)
    {
        for (int before = mission.CollectedCount, i = before; i < before + count; i++)
        {
            GoTo(ItemsOnGround[0].Transform.Position);
            Assert.Equal(i + 1, mission.CollectedCount);
            _play.StepFor(1);
        }
    }

    private void BringBack(GatherNpcSpotHandler questGiver)
    {
        _play.StepUntil(() => questGiver.IsActivityStarted, seconds: 3);
        GoTo(questGiver);
        _play.StepUntil(() => !Activities.IsMissionActive, seconds: 9);
    }

    /// <summary>Waits 0.8 seconds, and returns how many shimmers have appeared as a reward in this time.</summary>
    private int CountNewShimmer()
    {
        var found = new List<SceneObject>();
        ShimmerTags.Shimmer.GetElements(found);
        int before = found.Count;
        _play.StepFor(0.8f);
        ShimmerTags.Shimmer.GetElements(found);
        return found.Count - before;
    }

    [Fact]
    public void Items_and_quest_givers_are_at_walkable_positions()
    {
        var questGivers = Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!;
        var positions = questGivers.SelectMany(static questGiver =>
            questGiver.ItemSpawnPositions.Append(questGiver.TrotlingSpawnPosition));
        Assert.DoesNotContain(positions, IsUnreachable);

        static bool IsUnreachable(Vector3 position)
        {
            if (!Navigation.Nearest(position, 5, Navigation.AllAreas, out var hit)) return true;
            return Vector3.Distance(hit.Point.WithY(0), position) > 0.4f;
        }
    }

    [Fact]
    public void Quest_givers_of_gather_missions_are_not_near_those_of_treasure_hunts()
    {
        var hunts = Resources.Load<TreasureHuntData>("Quests/Hunts/NimbrelHeights")!.TreasureHuntSpawnDatas!;
        var huntPositions = hunts.Select(static hunt => hunt.TrotlingSpawnPosition).ToArray();
        var questGivers = Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!;
        var positions = questGivers.Select(static questGiver => questGiver.TrotlingSpawnPosition);
        // Each quest giver detects characters within 1.6 m, and these areas must not overlap.
        Assert.DoesNotContain(positions, position =>
            huntPositions.Any(huntPosition => Vector3.Distance(huntPosition, position) < 3.2f));
    }

    [Fact]
    public void Items_do_not_appear_where_the_character_meets_the_quest_giver()
    {
        foreach (var questGiver in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
        {
            // Quest givers face the camera, and the character steps to one side.
            foreach (var character in (Vector3[])[new(0, 0, -1.3f), new(1.7f, 0, -0.55f), new(-1.7f, 0, -0.55f)])
            {
                var characterPosition = questGiver.TrotlingSpawnPosition + character;
                Assert.DoesNotContain(questGiver.ItemSpawnPositions,
                    position => Vector3.Distance(position, characterPosition) < 1.4f);
            }
        }
    }

    /// <summary>Small children must be able to find three items in 90 seconds.</summary>
    [Fact]
    public void Items_are_near_their_quest_giver()
    {
        foreach (var questGiver in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
            Assert.All(questGiver.ItemSpawnPositions,
                position => Assert.InRange(Vector3.Distance(position, questGiver.TrotlingSpawnPosition), 1.9f, 14));
    }

    [Theory, InlineData(false, -2.4f, -1.4f), InlineData(true, 19.6f, -4.8f)]
    public void Holding_a_touch_leads_the_character_to_all_items_and_the_quest_giver(bool isTimed, float x, float z)
    {
        var questGiver = GetQuestGiver(isTimed);
        GoTo(new Vector3(x, 0, z));
        _play.LeadCharacter(() => questGiver.NPCSpot!.Transform.Position, until: () => Activities.IsMissionActive);
        Assert.IsType<GatherActivityManager>(Activities.ActiveMission);
        _play.LeadCharacter(
            () => ItemsOnGround is [var first, ..] ? first.Transform.Position : null,
            until: () => questGiver.IsActivityStarted || IsOver,
            seconds: 90);
        _play.LeadCharacter(() => questGiver.NPCSpot!.Transform.Position, until: () => IsOver);
    }

    [Fact]
    public void Untimed_gather_mission_is_completed_with_five_of_eight_items()
    {
        var questGiver = GetQuestGiver(isTimed: false);
        var mission = Begin(questGiver);
        Assert.Equal(8, ItemsOnGround.Length);
        Assert.False(Counter.IsHidden);
        Gather(mission, 4);
        Assert.Equal(4, Counter.CurrentAmount);
        Assert.False(questGiver.IsActivityStarted);
        int reminderCount = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.ResourceName: "VO_GATHER_START" }) reminderCount++;
        };
        _play.StepFor(35, 0.1f);
        Assert.Equal(2, reminderCount);                      // while the character is idle, reminders play
        Gather(mission, 1);
        Assert.Empty(ItemsOnGround);
        BringBack(questGiver);
        Assert.True(Counter.IsHidden);
        Assert.Equal(20, CountNewShimmer());
        _play.StepFor(12, 0.1f);
        // The completed quest is not offered again during this visit.
        Assert.Single(QuestGivers);
    }

    [Theory, InlineData("GO_TO_WORLD_MAP"), InlineData("GO_TO_QUIT_PROMPT")]
    public void Clock_is_silent_while_another_view_covers_the_stage(string action)
    {
        Begin(GetQuestGiver(isTimed: true));
        _play.StepFor(2);
        Assert.True(IsClockTicking());
        FlowManager.Instance.TriggerAction(action);
        _play.StepFor(2);
        Assert.False(IsClockTicking());
        FlowManager.Instance.TriggerAction("CLOSE");
        _play.AwaitView("NimbrelHeights_Stage");
        Assert.True(IsClockTicking());

        static bool IsClockTicking() => AudioManager.Instance.LoopingSFXs["GatherClockLoop"].LoopAudioSource is { IsPlaying: true };
    }

    [Fact]
    public void Timed_gather_mission_rewards_each_item_and_can_be_retried()
    {
        int nearlyDoneCount = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.ResourceName: "VO_GATHER_FOURLEFT" }) nearlyDoneCount++;
        };
        var questGiver = GetQuestGiver(isTimed: true);
        var mission = Begin(questGiver);
        _play.StepFor(89, 0.1f);
        Assert.True(mission.IsActive);
        _play.StepUntil(() => !mission.IsActive, seconds: 5);
        Assert.Equal(0, nearlyDoneCount);                    // nothing was found
        Assert.Empty(ItemsOnGround);
        Assert.True(Counter.IsHidden);

        _play.StepFor(5);
        Assert.False(mission.IsActive);                      // an idle character does not start the mission again
        var characterPosition = Character!.SceneObject!.Transform.Position;
        var npcPosition = questGiver.NPCSpot!.NpcReference!.Position;
        GoTo(Vector3.Lerp(characterPosition, npcPosition, 0.25f));
        Assert.True(mission.IsActive);
        _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        _play.Step(5);
        Assert.Equal(0, mission.CollectedCount);
        var timer = Assert.Single(Objects.FindActive<GatherTimerOnScreenMarkerVisuals>());
        var clock = timer.Object.InChildren<TextMesh>()!;
        Assert.Equal(("90", 1), (clock.Value, clock.Color.A));
        Gather(mission, 3);
        int left = ItemsOnGround.Length;                     // the character may have picked up another item on the way
        _play.OpenMap();
        _play.StepFor(60, 0.1f);                            // the time limit is paused
        _play.Tap("Back");
        _play.AwaitView("NimbrelHeights_Stage");
        Assert.Equal(left, ItemsOnGround.Length);
        int reminderCount = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.ResourceName: "VO_GATHER_BACK" }) reminderCount++;
        };
        _play.StepUntil(static () => ItemsOnGround.Length == 0, seconds: 91, delta: 0.1f);
        _play.StepFor(1);
        Assert.Equal(1, nearlyDoneCount);
        Assert.Equal(1, reminderCount);                      // further reminders play only while the character is idle
        _play.Hand.PressKey(Key.Space);                      // and only after a sign that somebody is still playing
        _play.StepFor(10);
        Assert.Equal(2, reminderCount);
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += line => voiceovers.Add(line.Resource.ResourceName);
        BringBack(questGiver);
        Assert.Equal(15, CountNewShimmer());
        // Only players who find all items in time are praised for their speed.
        Assert.Contains(voiceovers, name => name.StartsWith(questGiver.ThemeData.ItemOutroVoiceOver!.Name.Replace("_MARE", "")));
    }

    /// <param name="idleFrom">The seconds left when the character stops. A reminder is due ten seconds later.</param>
    [Theory, InlineData("20", true), InlineData("16", false), InlineData("12", false)]
    public void Idle_player_hears_either_a_reminder_or_that_the_time_is_nearly_up(string idleFrom, bool isReminded)
    {
        Gather(Begin(GetQuestGiver(isTimed: true)), 1);
        var timer = Assert.Single(Objects.FindActive<GatherTimerOnScreenMarkerVisuals>());
        var clock = timer.Object.InChildren<TextMesh>()!;
        var step = new Vector3(0.5f, 0, 0);
        while (clock.Value != idleFrom)
        {
            GoTo(Character!.SceneObject!.Transform.Position + step);
            _play.StepFor(0.8f, 0.1f);
            step = -step;
        }
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line.IsPlaying) voiceovers.Add(line.Resource.ResourceName);
        };
        _play.StepUntil(static () => ItemsOnGround.Length == 0, seconds: 25, delta: 0.1f);
        string[] ending = ["VO_GATHER_FOURLEFT", "VO_GATHER_BACK"];
        Assert.Equal(isReminded ? ["VO_GATHER_START", .. ending] : ending, voiceovers);
    }

    /// <summary>The map interrupts the last animation of the timer.</summary>
    [Fact]
    public void Opening_the_map_when_the_time_is_up_does_not_block_the_mission()
    {
        var questGiver = GetQuestGiver(isTimed: true);
        Gather(Begin(questGiver), 1);
        _play.StepUntil(() => ItemsOnGround.Length == 0, seconds: 91, delta: 0.1f);
        _play.OpenMap();
        _play.Tap("Back");
        _play.AwaitView("NimbrelHeights_Stage");
        BringBack(questGiver);
        Assert.Equal(10, CountNewShimmer());
    }
}
