using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>In Nimbrel Heights somebody always wants something against the clock, and somebody else without one.</summary>
[Trait("Length", "Medium")]
public sealed class GatherTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();

    public GatherTests()
    {
        play.StartIn("NimbrelHeights");
        if (Friend is null) play.Tap("Tansy");
        play.StepUntil(() => Friend is not null);
        play.StepUntil(() => Askers.Length == 2, seconds: 15);
    }

    public void Dispose()
    {
        play.Dispose();
        Assert.DoesNotContain(play.LogErrors, static error => !error.Contains("prop reward mesh"));     // what a gift holds has no models yet
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static GatherNpcSpotHandler[] Askers => Objects.FindActive<GatherNpcSpotHandler>();
    private static GatherItemController[] Lying => [.. Objects.FindActive<GatherItemController>().Where(static item => item.Transform.FindBelow("Touch")!.Object.ActiveSelf)];
    private static GatherUI Counter => CoreServices.Get<IGatherService>()!.AssetHelper.GatherUI!;
    /// <summary>Where it ends, another one may begin at once.</summary>
    private static bool IsOver => Activities.ActiveMission is not GatherActivityManager;
    private static GatherNpcSpotHandler Asker(bool isTimed) => Askers.Single(asker => asker.ThemeData.IsTimed == isTimed);

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    private void GoTo(GatherNpcSpotHandler asker)
    {
        var there = asker.NPCSpot!.NpcReference!;
        GoTo(there.Position + there.Forward * 1.3f);
    }

    private GatherActivityManager Begin(GatherNpcSpotHandler asker)
    {
        GoTo(asker);
        play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        play.Step(2);
        return Assert.IsType<GatherActivityManager>(Activities.ActiveMission);
    }

    private void Gather(GatherActivityManager mission, int count)
    {
        for (int before = mission.CollectedCount, i = before; i < before + count; i++)
        {
            GoTo(Lying[0].Transform.Position);
            Assert.Equal(i + 1, mission.CollectedCount);
            play.StepFor(1);
        }
    }

    private void BringBack(GatherNpcSpotHandler asker)
    {
        play.StepUntil(() => asker.IsActivityStarted, seconds: 3);
        GoTo(asker);
        play.StepUntil(() => !Activities.IsMissionActive, seconds: 9);
    }

    /// <summary>The shimmer that bursts out for it.</summary>
    private int Ring()
    {
        var found = new List<SceneObject>();
        ShimmerTags.Shimmer.GetElements(found);
        int before = found.Count;
        play.StepFor(0.8f);
        ShimmerTags.Shimmer.GetElements(found);
        return found.Count - before;
    }

    [Fact]
    public void All_that_is_wanted_lies_where_a_friend_can_walk()
    {
        var places = Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!.SelectMany(static asker => asker.ItemSpawnPositions.Append(asker.TrotlingSpawnPosition));
        Assert.DoesNotContain(places, static place => !Navigation.Nearest(place, 5, Navigation.AllAreas, out var hit) || Vector3.Distance(hit.Point.WithY(0), place) > 0.4f);
    }

    [Fact]
    public void Nobody_who_wants_something_stands_where_somebody_else_does()
    {
        var hunts = Resources.Load<TreasureHuntData>("Quests/Hunts/NimbrelHeights")!.TreasureHuntSpawnDatas!.Select(static giver => giver.TrotlingSpawnPosition).ToArray();
        var askers = Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!.Select(static asker => asker.TrotlingSpawnPosition);
        Assert.DoesNotContain(askers, asker => hunts.Any(giver => Vector3.Distance(giver, asker) < 3.2f));             // each of them hears who comes nearer than 1.6 m
    }

    [Fact]
    public void Nothing_appears_where_the_friend_stands_who_is_asked()
    {
        foreach (var asker in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
        {
            // All who ask look at the child, who steps to one side.
            foreach (var friend in (Vector3[])[new(0, 0, -1.3f), new(1.7f, 0, -0.55f), new(-1.7f, 0, -0.55f)])
                Assert.DoesNotContain(asker.ItemSpawnPositions, place => Vector3.Distance(place, asker.TrotlingSpawnPosition + friend) < 1.4f);
        }
    }

    /// <summary>Small children find three things in 45 seconds.</summary>
    [Fact]
    public void All_of_it_lies_near_whoever_wants_it()
    {
        foreach (var asker in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
            Assert.All(asker.ItemSpawnPositions, place => Assert.InRange(Vector3.Distance(place, asker.TrotlingSpawnPosition), 1.9f, 14));
    }

    [Theory, InlineData(false, -2.4f, -1.4f), InlineData(true, 19.6f, -4.8f)]
    public void A_finger_leads_to_all_of_it_and_back(bool isTimed, float x, float z)
    {
        var asker = Asker(isTimed);
        GoTo(new Vector3(x, 0, z));
        play.Lead(() => asker.NPCSpot!.Transform.Position, until: () => Activities.IsMissionActive);
        Assert.IsType<GatherActivityManager>(Activities.ActiveMission);
        play.Lead(() => Lying is [var first, ..] ? first.Transform.Position : null, until: () => asker.IsActivityStarted || IsOver, seconds: 90);
        play.Lead(() => asker.NPCSpot!.Transform.Position, until: () => IsOver);
    }

    [Fact]
    public void Without_a_clock_five_of_eight_are_enough()
    {
        var asker = Asker(isTimed: false);
        var mission = Begin(asker);
        Assert.Equal(8, Lying.Length);
        Assert.False(Counter.IsHidden);
        Gather(mission, 4);
        Assert.Equal(4, Counter.CurrentAmount);
        Assert.False(asker.IsActivityStarted);
        int said = 0;
        VoiceoverManager.VoiceoverStarted += line => said += line is { IsPlaying: true, Resource.ResourceName: "VO_GATHER_START" } ? 1 : 0;
        play.StepFor(35, 0.1f);
        Assert.Equal(2, said);                               // nobody who has forgotten it stands there in silence
        Gather(mission, 1);
        Assert.Empty(Lying);
        BringBack(asker);
        Assert.True(Counter.IsHidden);
        Assert.Equal(20, Ring());
        play.StepFor(12, 0.1f);
        Assert.Single(Askers);                               // once a visit
    }

    [Fact]
    public void Against_the_clock_every_one_counts_and_who_has_none_may_try_again()
    {
        var asker = Asker(isTimed: true);
        var mission = Begin(asker);
        play.StepFor(44, 0.1f);
        Assert.True(mission.IsActive);
        play.StepUntil(() => !mission.IsActive, seconds: 5);
        Assert.Empty(Lying);
        Assert.True(Counter.IsHidden);

        play.StepFor(5);
        Assert.False(mission.IsActive);                      // nobody is asked for standing about
        var (friend, there) = (Friend!.SceneObject!.Transform.Position, asker.NPCSpot!.NpcReference!.Position);
        GoTo(Vector3.Lerp(friend, there, 0.25f));
        Assert.True(mission.IsActive);
        play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 6);
        play.Step(5);
        Assert.Equal(0, mission.CollectedCount);
        var clock = Assert.Single(Objects.FindActive<GatherTimerOnScreenMarkerVisuals>()).Object.InChildren<TextMesh>()!;
        Assert.Equal(("45", 1), (clock.Value, clock.Color.A));
        Gather(mission, 3);
        int left = Lying.Length;                             // the friend may have taken one more in passing
        play.OpenMap();
        play.StepFor(60, 0.1f);                             // the clock stands still
        play.Tap("Back");
        play.AwaitScreen("NimbrelHeights_Stage");
        Assert.Equal(left, Lying.Length);
        int said = 0;
        VoiceoverManager.VoiceoverStarted += line => said += line is { IsPlaying: true, Resource.ResourceName: "VO_GATHER_BACK" } ? 1 : 0;
        play.StepUntil(static () => Lying.Length == 0, seconds: 46, delta: 0.1f);
        play.StepFor(1);
        Assert.Equal(1, said);                               // and again for whoever stands about
        play.StepFor(10);
        Assert.Equal(2, said);
        BringBack(asker);
        Assert.Equal(15, Ring());
    }

    [Fact]
    public void The_map_that_covers_the_last_movement_of_the_clock_holds_nothing_up()
    {
        var asker = Asker(isTimed: true);
        Gather(Begin(asker), 1);
        play.StepUntil(() => Lying.Length == 0, seconds: 46, delta: 0.1f);
        play.OpenMap();
        play.Tap("Back");
        play.AwaitScreen("NimbrelHeights_Stage");
        BringBack(asker);
        Assert.Equal(10, Ring());
    }
}
