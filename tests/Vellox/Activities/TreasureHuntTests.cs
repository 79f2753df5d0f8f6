using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Tests treasure hunts in the real town.</summary>
/// <remarks>The character is moved directly to where a player would walk.</remarks>
[Trait("Process", "3")]
public sealed class TreasureHuntTests : IDisposable
{
    private readonly Play _play = new Play().ExpectErrors();

    public TreasureHuntTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        AwaitHunts();
    }

    public void Dispose()
    {
        _play.Dispose();
        Assert.Empty(_play.LogErrors);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static TreasureHuntNpcSpotHandler[] QuestGivers => Objects.FindActive<TreasureHuntNpcSpotHandler>();

    private static int EarnedShimmer => CoreServices.Get<TelemetryService>()!.GetIntValue("TOTAL_TOKENS_EARNED");

    private void AwaitHunts() => _play.StepUntil(
        () => Activities.GetActivities("TreasureHuntActivityManager").Count == 2 && QuestGivers.Length == 2,
        seconds: 15);

    private void GoTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(3);
    }

    private void GoTo(ActivityMissionNPCSpotHandler questGiver)
    {
        var npc = questGiver.NPCSpot!.NpcReference!;
        GoTo(npc.Position + npc.Forward * 1.3f);
    }

    /// <summary>Meets a quest giver, and waits until the player can search for the item.</summary>
    private TreasureItemController Ask(TreasureHuntNpcSpotHandler questGiver)
    {
        GoTo(questGiver);
        Assert.True(Activities.IsMissionActive);
        Assert.True(CharacterUtilities.IsControlsLocked);
        _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        _play.Step(2);
        return questGiver.AssociatedItem!;
    }

    private void FetchItem(TreasureItemController item)
    {
        GoTo(item.Transform.Position + new Vector3(0.5f, 0, 0));
        _play.StepUntil(() => item.Transform.IsChildOf(Character!.SceneObject!.Transform), seconds: 1.5f);
    }

    /// <summary>
    /// Takes the item back to its owner, and checks that it stays visible, although it is between the owner and the
    /// camera. The light of the item must not cover the owner.
    /// </summary>
    private void BringBack(TreasureHuntNpcSpotHandler questGiver)
    {
        var item = questGiver.AssociatedItem!;
        var body = item.Object.AllInChildren<MeshRenderer>();
        GoTo(questGiver);
        Assert.True(CharacterUtilities.IsControlsLocked);
        _play.StepUntil(() =>
        {
            var sight = Camera.Main!.Get<KeepInSight>()!;
            Assert.All(body, part => Assert.Equal(1, sight.VisibilityOf(part).Opacity));
            bool isCarried = item.Transform.IsChildOf(Character!.SceneObject!.Transform);
            Assert.Equal(isCarried, item.Object.InChildren<SpriteRenderer>() is not null);
            return !Activities.IsMissionActive;
        }, seconds: 6);
    }

    [Fact]
    public void Quest_giver_is_sad_until_it_gets_its_item_back()
    {
        var questGiver = QuestGivers[0];
        var npc = questGiver.NPCSpot!.NpcReference!;
        bool IsSad() => npc.Object.InChildren<Animator>() is { } body && body.Current(body.LayerCount - 1).Is("Sad");
        _play.StepUntil(IsSad, seconds: 1);
        CoreServices.Get<ITreasureHuntService>()!.SetActivityVisibility(false);   // unloads the NPC
        _play.StepFor(0.5f);
        CoreServices.Get<ITreasureHuntService>()!.SetActivityVisibility(true);
        _play.StepUntil(IsSad, seconds: 2);

        FetchItem(Ask(questGiver));
        Assert.True(IsSad());
        GoTo(questGiver);
        _play.StepUntil(() => !IsSad(), seconds: 1);
        Assert.True(Activities.IsMissionActive);            // still says thanks
    }

    [Fact]
    public void Next_hunt_has_another_item_at_another_position()
    {
        var questGiver = QuestGivers[0];
        var (oldPosition, other) = (questGiver.NPCSpot!.NpcReference!.Position, QuestGivers[1]);
        var item = Ask(questGiver);
        FetchItem(item);
        BringBack(questGiver);
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.False(item.IsActiveAndEnabled);
        // One quest earns enough shimmer for a new player's first gift.
        WaitForGift();

        _play.StepFor(12, 0.1f);
        // The next hunt does not replace the old quest giver while the player can see it.
        Assert.Single(QuestGivers);
        GoTo(FarFrom(oldPosition));
        AwaitHunts();
        var next = QuestGivers.Single(questGiver => questGiver != other);
        Assert.NotEqual(oldPosition, next.NPCSpot!.NpcReference!.Position);
        Assert.False(item.IsActiveAndEnabled);
        Assert.Equal(3, new[] { item, other.AssociatedItem, next.AssociatedItem }.Distinct().Count());

        // Another NPC can lose the first item again. If the player finds it then, this quest giver must not say thanks
        // for it.
        item.PutDown(null, Character!.SceneObject!.Transform.Position + new Vector3(1, 0, 0), 0);
        item.MakeActivate(true);
        FetchItem(item);
        Assert.False(next.IsActivityStarted);
        item.SetEnable(false);

        FetchItem(Ask(next));
        BringBack(next);
    }

    [Fact]
    public void Every_item_is_lost_once_before_any_is_lost_again()
    {
        int free = Resources.Load<TreasureHuntData>("Quests/Hunts/SaltmereBay")!.TreasureHuntItemDatas!.Count - QuestGivers.Length;
        // With fewer items, children soon hear the same request again.
        Assert.InRange(free, 3, 20);
        var service = CoreServices.Get<ITreasureHuntService>()!;
        var next = Enumerable.Range(0, 3 * free).Select(_ => service.GetAvailableItem()).ToList();
        Assert.All(next.Chunk(free), round => Assert.Equal(free, round.Distinct().Count()));
    }

    [Fact]
    public void Player_is_asked_for_other_items_after_a_restart()
    {
        var requested = AskForAll();
        _play.Restart();
        _play.StartIn("SaltmereBay", "Tansy");
        AwaitHunts();
        requested.AddRange(AskForAll());
        Assert.Equal(4, requested.Distinct().Count());

        List<string> AskForAll() => [.. QuestGivers.Select(questGiver =>
        {
            var item = Ask(questGiver).Name;
            Activities.CancelMission();
            CoreServices.Get<ITreasureHuntService>()!.SaveReturn();    // otherwise, the last item would be lost again
            _play.Step(3);
            return item;
        })];
    }

    /// <summary>
    /// A child who had to leave can continue the search at the next visit. A child who doesn't want to search for the
    /// item is only asked once more.
    /// </summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Item_is_lost_once_more_unless_it_was_brought_back(bool isBroughtBack)
    {
        var item = Ask(QuestGivers[0]);
        var name = item.Name;
        if (isBroughtBack)
        {
            FetchItem(item);
            BringBack(QuestGivers[0]);
            WaitForGift();
            _play.StepFor(5);                               // the contents of the gift fly to the map button
        }
        LeaveAndReturn();
        Assert.Equal(!isBroughtBack, FindOwner() is not null);
        if (FindOwner() is not { } owner) return;
        Ask(owner);
        LeaveAndReturn();
        Assert.Null(FindOwner());

        void LeaveAndReturn()
        {
            _play.Travel("Beach");
            AwaitHunts();
            Ask(QuestGivers[0]);                            // a request in another location must not matter
            _play.Travel("SaltmereBay");
            AwaitHunts();
        }

        TreasureHuntNpcSpotHandler? FindOwner() =>
            Array.Find(QuestGivers, questGiver => questGiver.AssociatedItem!.Name == name);
    }

    /// <summary>
    /// Returns the spawn point that is farthest from the position. Spawn points have no quest giver and no exit nearby
    /// that would react to the character.
    /// </summary>
    private static Vector3 FarFrom(Vector3 position)
    {
        var spawnPoints = from tags in Objects.FindActive<GameObjectTags>()
                          where tags.Name.EndsWith("AccessSpawnPoint")
                          select tags.Transform.Position;
        return spawnPoints.MaxBy(spawnPoint => Vector3.Distance(spawnPoint, position));
    }

    [Fact]
    public void Holding_a_touch_leads_the_character_to_all_items_and_quest_givers()
    {
        // With Tansy, the hoofprint trail could start instead of a hunt.
        _play.ChangeCharacter("Brisa");
        var questGiver = StartHunt();
        FollowTouchToItem(questGiver);
        FollowTouchBack(questGiver);

        questGiver = StartHunt();
        _play.OpenMap();
        _play.Tap("Back");
        _play.AwaitView("SaltmereBay_Stage");
        _play.ChangeCharacter("Coralie");
        FollowTouchToItem(questGiver);
        FollowTouchBack(questGiver);

        FollowTouchToItem(StartHunt());
        _play.Travel("Beach");                              // without returning the item
        _play.Travel("SaltmereBay");
        AwaitHunts();

        TreasureHuntNpcSpotHandler StartHunt()
        {
            _play.LeadCharacter(
                static () => QuestGivers is [var first, ..] ? first.NPCSpot!.Transform.Position : null,
                until: () => Activities.IsMissionActive);
            _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
            return QuestGivers.Single(static questGiver => questGiver.AssociatedItem!.Goal is not null);
        }

        void FollowTouchToItem(TreasureHuntNpcSpotHandler questGiver) => _play.LeadCharacter(
            () => questGiver.AssociatedItem!.Transform.Position,
            until: () => questGiver.AssociatedItem!.Transform.IsChildOf(Character!.SceneObject!.Transform));

        void FollowTouchBack(TreasureHuntNpcSpotHandler questGiver) => _play.LeadCharacter(
            () => questGiver.NPCSpot!.Transform.Position,
            until: () => !Activities.IsMissionActive);
    }

    /// <summary>The gift opens by itself if the player does not tap it.</summary>
    private void WaitForGift()
    {
        _play.StepUntil(() => IsGiftShown, seconds: 10);
        _play.StepUntil(() => !IsGiftShown, seconds: 25);
    }

    private static bool IsGiftShown => Objects.FindFirst<GiftAnimationComponent>() is not null;

    [Theory, InlineData("the stage"), InlineData("the game")]
    public void Leaving_while_the_quest_giver_says_thanks_still_grants_the_reward(string what)
    {
        var questGiver = QuestGivers[0];
        FetchItem(Ask(questGiver));
        GoTo(questGiver);
        _play.StepFor(1);
        Assert.True(Activities.IsMissionActive);
        int reward = CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, earnedBefore = EarnedShimmer;
        var counter = CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!;
        counter.Value = counter.Threshold - reward;
        if (what == "the stage")
        {
            Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
            _play.AwaitView("WorldMap");
            _play.TapOnMap("Beach");
            _play.StepUntil(() => EarnedShimmer > earnedBefore);
            // The last shimmer is still missing: it would earn a gift, which must not cover the map.
            Assert.Equal(reward - 1, EarnedShimmer - earnedBefore);
            _play.Arrive("Beach");
            Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
        }
        else
        {
            _play.Restart();
            _play.Start();
        }
        Assert.Equal(reward, EarnedShimmer - earnedBefore);
    }

    /// <summary>
    /// The game is killed before the shimmer appears, while the shimmer jumps out, and while it is on the ground.
    /// </summary>
    [Theory, InlineData(0.1f), InlineData(1.2f), InlineData(3)]
    public void Reward_is_granted_at_the_next_launch_if_the_game_is_killed_after_a_hunt(float seconds)
    {
        int earnedBefore = EarnedShimmer;
        FetchItem(Ask(QuestGivers[0]));
        BringBack(QuestGivers[0]);
        _play.StepFor(seconds);
        _play.Crash();
        _play.StartIn("SaltmereBay");
        _play.StepFor(1);
        Assert.Equal(CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, EarnedShimmer - earnedBefore);
        WaitForGift();
        _play.StepFor(5);                                   // the contents of the gift fly to the map button
        _play.Travel("Beach");
        _play.StepFor(1);
        Assert.Equal(CoreServices.Get<ITreasureHuntService>()!.ShimmerEarned, EarnedShimmer - earnedBefore);
    }

    /// <summary>
    /// The parameters are the position from which the character approaches, relative to the quest giver.
    /// </summary>
    [Theory, InlineData(0, -1.3f), InlineData(0.2f, 1.3f), InlineData(-1, 0.4f)]
    public void Character_and_quest_giver_stand_side_by_side_and_face_the_camera(float x, float z)
    {
        var speaker = QuestGivers[0].NPCSpot!.NpcReference!;
        GoTo(speaker.Position + new Vector3(x, 0, z));
        _play.StepFor(3, 0.12f);                            // also at a low frame rate
        var character = Character!.SceneObject!.Transform;
        var offset = speaker.Position - character.Position;
        Assert.InRange(Math.Abs(offset.X), 1.4f, 2);        // any closer, and the muzzles would overlap
        Assert.InRange(offset.Z, 0, 1);                     // the camera looks along z
        Assert.True(Vector3.Dot(character.Forward, Vector3.Normalize(offset)) > 0.6f);
        Assert.True(character.Forward.Z < -0.1f);
    }

    [Fact]
    public void Character_cannot_overlap_a_lost_item()
    {
        var item = QuestGivers[0].AssociatedItem!.Transform;
        GoTo(item.Position + new Vector3(0, 0, -2));
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(item.Position, overrideControlLock: false);
        _play.StepFor(3, 0.05f);
        Assert.InRange(Vector3.Distance(Character.SceneObject!.Transform.Position, item.Position), 0.65f, 1.5f);
    }

    [Fact]
    public void Lost_item_reacts_to_taps_only_before_its_hunt()
    {
        var item = QuestGivers[0].AssociatedItem!;
        Assert.Equal(item.Object, Touched());
        Ask(QuestGivers[0]);
        Assert.NotEqual(item.Object, Touched());

        SceneObject? Touched()
        {
            GoBeside(item);
            return TouchManager.Instance.FindFirst(Play.PointOf(item.Object));
        }
    }

    /// <summary>Children who tap a few times want to help. Others drum on the item for fun.</summary>
    [Theory]
    [InlineData(1, 0.1f, true), InlineData(1, 0.6f, true), InlineData(5, 0.1f, true), InlineData(15, 0.1f, false)]
    public void Taps_on_a_lost_item_lead_to_its_owner_unless_the_player_drums(int taps, float seconds, bool leads)
    {
        var questGiver = QuestGivers[0];
        var start = GoBeside(questGiver.AssociatedItem!);
        for (int i = 0; i < taps; i++)
        {
            _play.Hand.Press(Play.PointOf(questGiver.AssociatedItem!.Object));
            _play.StepFor(seconds);
            _play.Hand.Lift();
            _play.StepFor(0.2f);
        }
        if (leads) _play.StepUntil(() => questGiver.AssociatedItem!.Goal is not null, seconds: 25);
        else AssertStays(start);
    }

    [Fact]
    public void Taps_on_a_lost_item_do_not_interrupt_what_the_player_does_next()
    {
        var (item, other) = (QuestGivers[0].AssociatedItem!, QuestGivers[1].AssociatedItem!);
        var start = GoBeside(item);
        _play.Hand.Tap(Play.PointOf(item.Object));
        _play.Hand.Tap(Play.PointOf(Character!.SceneObject!));
        AssertStays(start);

        GoTo(QuestGivers[0]);
        _play.StepUntil(() =>
        {
            if (item.Get<LostItemTouch>() is { Enabled: true } touchable) touchable.OnTouchBegan(default);
            return !CharacterUtilities.IsControlsLocked;
        });
        AssertStays(Character!.SceneObject!.Transform.Position);
        start = GoBeside(other);
        _play.Hand.Tap(Play.PointOf(other.Object));
        AssertStays(start);                                 // the other owner waits until the first hunt is over
    }

    /// <summary>Returns the new position of the character.</summary>
    private Vector3 GoBeside(TreasureItemController item)
    {
        GoTo(item.Transform.Position + new Vector3(-2, 0, 0));
        _play.StepFor(2);                                   // the camera follows
        return Character!.SceneObject!.Transform.Position;
    }

    private void AssertStays(Vector3 position)
    {
        _play.StepFor(3);
        Assert.InRange(Vector3.Distance(Character!.SceneObject!.Transform.Position, position), 0, 0.5f);
    }

    [Fact]
    public void Gift_that_is_earned_during_a_hunt_opens_after_the_hunt()
    {
        var item = Ask(QuestGivers[0]);
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        _play.StepFor(3);
        FetchItem(item);
        Assert.False(IsGiftShown);
        BringBack(QuestGivers[0]);
        WaitForGift();
    }

    [Fact]
    public void Hunt_ends_only_with_its_item_and_blocks_other_hunts_meanwhile()
    {
        var (questGiver, other) = (QuestGivers[0], QuestGivers[1]);
        var item = Ask(questGiver);
        Assert.False(other.NPCSpot!.Object.ActiveInHierarchy);
        GoTo(item.Transform.Position + new Vector3(4, 0, 0));
        GoTo(questGiver);
        _play.Step(5);
        Assert.False(CharacterUtilities.IsControlsLocked);
        FetchItem(item);
        BringBack(questGiver);
        Assert.True(other.NPCSpot.Object.ActiveInHierarchy);
    }

    [Fact]
    public void Delay_before_the_item_marker_appears_is_paused_by_the_map()
    {
        var item = Ask(QuestGivers[0]);
        _play.StepFor(20, 0.1f);
        _play.OpenMap();
        _play.StepFor(20, 0.1f);
        _play.Tap("Back");
        _play.AwaitView("SaltmereBay_Stage");
        Assert.Null(PointerTo(item));
        _play.StepFor(11, 0.1f);
        Assert.NotNull(PointerTo(item));
        FetchItem(item);
        Assert.Null(PointerTo(item));

        static MarkerTarget? PointerTo(TreasureItemController item)
        {
            var markers = Objects.FindActive<MarkerTarget>();
            return markers.FirstOrDefault(marker => marker.IsMarkersActive && IsAbove(marker, item));
        }

        static bool IsAbove(MarkerTarget marker, TreasureItemController item) =>
            (marker.Transform.Position - item.Transform.Position).WithY(0).Length() < 0.3f;
    }

    /// <summary>
    /// "Follow the little round picture!" must not have two meanings, and the picture must not cover the item.
    /// </summary>
    [Fact]
    public void Only_marker_during_a_hint_is_above_the_item()
    {
        var questGiver = QuestGivers[0];
        var item = Ask(questGiver);
        GoTo(item.Transform.Position + new Vector3(-2.5f, 0, 0));
        _play.StepFor(31, 0.1f);
        Assert.False(questGiver.NPCSpot!.Marker!.ActiveSelf);
        var markers = Objects.FindActive<MarkerTarget>();
        var pointer = markers.Single(static marker => marker is { IsMarkersActive: true, Name: "Pointer(Clone)" });
        Assert.True(pointer.Transform.Position.Y > item.Body!.WorldBounds.Max.Y);
        FetchItem(item);
        _play.StepFor(1);
        GoTo(questGiver.NPCSpot.NpcReference!.Position + new Vector3(-3, 0, 0));
        _play.StepFor(1);
        Assert.True(questGiver.NPCSpot.Marker.ActiveSelf);
    }

    [Fact]
    public void Hint_plays_when_the_character_is_idle_or_reaches_a_closed_exit()
    {
        FetchItem(Ask(QuestGivers[0]));
        _play.StepFor(3);
        var hintTimes = new List<double>();
        double startTime = Clock.Time;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.Name: "VO_TREASUREHUNT_HINT_RANDOM" }) hintTimes.Add(Clock.Time - startTime);
        };
        _play.StepFor(32, 0.05f);
        Assert.Equal(2, hintTimes.Count);                    // the delay gets longer each time

        var gate = Objects.Find("WaysOut")!.Transform.Find("Garden")!.Position;
        GoTo(gate - new Vector3(0, 0, 3));
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(gate, overrideControlLock: false);
        _play.StepFor(5);
        Assert.Equal(3, hintTimes.Count);
    }

    /// <summary>A child has forgotten what to do, or takes the item to the wrong quest giver.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Quest_giver_that_is_tapped_during_a_hunt_repeats_the_instruction(bool hasGivenHunt)
    {
        int instructionCount = 0;
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line is { IsPlaying: true, Resource.Name: "VO_TREASUREHUNT_IDLE_RANDOM" }) instructionCount++;
        };
        var questGivers = QuestGivers;
        GoTo(questGivers[0]);
        _play.StepFor(1);
        Tap(questGivers[0]);
        Assert.Equal(0, instructionCount);                   // the quest giver is speaking
        _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        _play.StepFor(1);

        var tapped = questGivers[hasGivenHunt ? 0 : 1];
        GoTo(tapped.NPCSpot!.NpcReference!.Position + new Vector3(-1.8f, 0, 0));
        _play.StepFor(2);
        Tap(tapped);
        Assert.Equal(1, instructionCount);

        void Tap(TreasureHuntNpcSpotHandler questGiver)
        {
            _play.Hand.Tap(Play.PointOf(questGiver.NPCSpot!.NpcReference!.FindBelow("Body")!.Object));
            _play.StepFor(0.5f);
        }
    }

    [Fact]
    public void Leaving_the_stage_with_the_item_starts_new_hunts_in_both_stages()
    {
        FetchItem(Ask(QuestGivers[0]));
        _play.Travel("Beach");
        AwaitHunts();
        Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
        Assert.Empty(Character!.SceneObject!.AllInChildren<TreasureItemController>(inactive: true));
        _play.Travel("SaltmereBay");
        AwaitHunts();
        FetchItem(Ask(QuestGivers[0]));
    }

    [Fact]
    public void Event_handlers_can_abort_a_hunt_at_its_start_and_at_its_end()
    {
        var questGiver = QuestGivers[0];
        int startCount = 0, endCount = 0;
        foreach (var hunt in Activities.GetActivities("TreasureHuntActivityManager").Cast<TreasureHuntActivityManager>())
        {
            hunt.StartPointActivated += mission =>
            {
                if (startCount++ == 0) mission.AbortActivity();
            };
            hunt.ActivityCompleted += () =>
            {
                if (endCount++ == 0) Activities.CancelMission();
            };
        }
        var item = Ask(questGiver);
        Assert.False(Activities.IsMissionActive);
        // After the aborted start, the player does not have to search for the item.
        Assert.Null(item.Goal);
        GoTo(FarFrom(questGiver.NPCSpot!.NpcReference!.Position));
        FetchItem(Ask(questGiver));
        BringBack(questGiver);
        WaitForGift();
        Assert.Equal((2, 1), (startCount, endCount));
    }
}
