using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>At the end of the pier stands a machine that blows bubbles.</summary>
[Trait("Length", "Long")]
public sealed class BubbleMachineTests : IDisposable
{
    private const float Length = 15, Rest = 20;

    private static readonly Vector3 beforeThePier = new(13.6f, 0, -4.4f);

    private readonly Play play = new();
    private DateTime now = new(2026, 5, 1, 10, 0, 0, DateTimeKind.Utc);

    public BubbleMachineTests() => Visit();

    public void Dispose() => play.Dispose();

    private void Visit()
    {
        var start = Clock.UnscaledTime;
        Clock.CalendarSource = () => now.AddSeconds(Clock.UnscaledTime - start);
        play.StartIn("SaltmereBay");
        if (Friend is null) play.Tap("Tansy");
        play.StepUntil(() => Friend is not null);
        GoTo(beforeThePier);
        play.StepUntil(() => Objects.FindActive<BubbleMakerMachine>().Length == 1);
        play.StepFor(2);                                    // and the picture stands
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static BubbleMakerMachine Machine => Objects.FindActive<BubbleMakerMachine>().Single();
    private static bool IsOpen => Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.FindBelow("Ring")!.Object.ActiveInHierarchy;
    private static bool IsHeard(string sound) => Objects.FindActive<AudioSource>().Any(source => source is { IsPlaying: true, Volume: > 0, Clip: { } clip } && clip.Name == sound);
    private static int Shimmers => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    private void AskToLeave()
    {
        play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object));
        play.StepUntil(static () => Objects.Find("Leave") is not null);
        play.StepFor(0.5f);
    }

    private void StepOnSpot()
    {
        GoTo(beforeThePier);
        GoTo(Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.Position + new Vector3(-0.5f, 0, -0.2f));
        Assert.True(Machine.IsActive);
    }

    /// <summary>At least so many; those behind each other burst together.</summary>
    private int Pop(int count)
    {
        int popped = 0;
        while (popped < count)
        {
            play.StepUntil(() => Objects.FindActive<BubbleDisk>().Length > 0, seconds: 2);
            play.StepFor(0.3f);
            foreach (var bubble in Objects.FindActive<BubbleDisk>())
            {
                bubble.Tapped -= Count;
                bubble.Tapped += Count;
            }
            play.Hand.Tap(Play.PointOf(Objects.FindActive<BubbleDisk>()[0].Object));
        }
        return popped;

        void Count() => popped++;
    }

    [Fact]
    public void Each_tenth_bubble_holds_a_shimmer_and_then_the_machine_rests_also_over_a_restart()
    {
        Assert.True(IsOpen);
        var before = CoreServices.Get<ICameraService>()!.GetActiveVirtualCamera();
        int shimmers = Shimmers;
        StepOnSpot();
        Assert.True(IsHeard("BubbleStart"));
        Assert.False(IsOpen);
        Assert.True(CharacterUtilities.IsControlsLocked);
        int popped = Pop(6);
        play.StepFor(1.5f);
        AskToLeave();
        var behind = Objects.FindActive<BubbleDisk>();
        foreach (float height in behind.Select(static bubble => Play.PointOf(bubble.Object).Y).ToArray()) play.Hand.Drag(new(20, height), new(1260, height));
        play.Hand.Lift();
        Assert.NotEmpty(behind);
        Assert.Equal(behind, Objects.FindActive<BubbleDisk>());
        play.StepFor(20, 0.1f);                             // under the question nothing flies
        play.Tap("Stay");
        play.StepFor(0.5f);
        Assert.True(Machine.IsActive);
        popped += Pop(6);
        play.StepUntil(() => !Machine.IsActive, seconds: Length);
        Assert.True(IsHeard("BubbleEnd"));
        play.StepFor(2);
        Assert.Equal(popped / 10, Shimmers - shimmers);
        Assert.Empty(Objects.FindActive<BubbleDisk>());
        Assert.Equal((false, before), (CharacterUtilities.IsControlsLocked, CoreServices.Get<ICameraService>()!.GetActiveVirtualCamera()));

        now = Clock.UtcNow.AddSeconds(8);
        play.Restart();
        Visit();
        Assert.False(IsOpen);
        play.StepFor(Rest, 0.2f);
        Assert.True(IsOpen);
    }

    [Fact]
    public void A_hand_that_sweeps_or_taps_beside_them_bursts_the_bubbles_and_finds_no_button()
    {
        StepOnSpot();
        play.StepFor(3);
        var bubbles = Objects.FindActive<BubbleDisk>();
        var (left, right) = (new Vector2(100, 500), new Vector2(1240, 500));
        foreach (var bubble in bubbles)
        {
            if (bubble == null) continue;                   // the sweep before took it along
            float height = Play.PointOf(bubble.Object).Y;
            play.Hand.Drag(left with { Y = height }, right with { Y = height }, frames: 4);
            play.Hand.Lift();
            if (bubble != null) Assert.Fail("a bubble was swept over, and is still there");
        }
        play.StepUntil(static () => Objects.FindActive<BubbleDisk>().Length > 0);
        play.StepFor(1);
        var near = Objects.FindActive<BubbleDisk>()[0];
        play.Hand.Tap(Play.PointOf(near.Object) + new Vector2(0, 70));
        Assert.True(near == null);

        play.Hand.Tap(new(1198, 638));                      // where the map was
        play.StepFor(1);
        Assert.True(Machine.IsActive && Objects.Find("WorldMap") is null);
    }

    [Fact]
    public void Whoever_is_chosen_while_standing_in_the_ring_is_seen_with_the_bubbles()
    {
        var cameras = CoreServices.Get<ICameraService>()!;
        var (first, before) = (Friend!, cameras.GetActiveVirtualCamera());
        new Vellox.Characters.CharacterActivator().ActivateCharacter("Garrow");
        play.StepUntil(() => Friend != first);
        play.StepFor(2);
        first.GetCachedComponent<ICharacterNavigator>()!.SetPosition(Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.Position + new Vector3(-0.5f, 0, -0.2f));
        play.StepFor(1);
        Assert.False(Machine.IsActive);
        CoreServices.Get<ICharactersService>()!.ActiveCharacter = first;
        play.StepFor(3);
        Assert.True(Machine.IsActive && cameras.GetActiveVirtualCamera()!.Transform.IsChildOf(Machine.Transform));
        play.StepUntil(() => !Machine.IsActive, seconds: Length);
        play.StepFor(2);
        Assert.Equal(before, cameras.GetActiveVirtualCamera());
    }

    [Fact]
    public void A_tap_leads_there_and_wakes_nobody_who_sleeps()
    {
        play.Hand.Tap(Play.PointOf(Machine.Transform.FindBelow("Body")!.Object));
        play.StepUntil(static () => Machine.IsActive, seconds: 5);
        play.StepUntil(static () => !Machine.IsActive, seconds: Length + 1);
        play.StepFor(2);
        Assert.True(Sleeps());
        int shimmers = Shimmers;
        for (int i = 0; i < 12; i++)
        {
            Tap("Body");
            Assert.Single(Objects.FindActive<BubbleDisk>());
            play.StepFor(0.3f);
            Tap("Bubble(Clone)");
            Assert.Empty(Objects.FindActive<BubbleDisk>());
        }
        play.StepFor(1);
        Assert.Equal(shimmers, Shimmers);

        // She stands in the ring when it comes back.
        play.StepUntil(static () => IsOpen, seconds: Rest);
        Assert.False(Sleeps());
        play.StepFor(3);
        Assert.False(Machine.IsActive);
        Tap("Body");
        play.StepUntil(static () => Machine.IsActive, seconds: 2);

        static bool Sleeps() => Machine.Transform.FindBelow("Sleep")!.Object.ActiveSelf;

        void Tap(string part)
        {
            play.Hand.Tap(Play.PointOf(Machine.Transform.FindBelow(part)!.Object));
            play.Step(2);
        }
    }

    [Fact]
    public void Who_leaves_in_the_middle_finds_it_open_again()
    {
        StepOnSpot();
        play.StepFor(1);
        AskToLeave();
        play.Tap("Leave");
        play.StepFor(2);
        Assert.False(Machine.IsActive);
        Assert.Empty(Objects.FindActive<BubbleDisk>());
        play.Travel("Garden");
        Assert.False(CharacterUtilities.IsControlsLocked);
        play.Travel("SaltmereBay");
        GoTo(beforeThePier);
        play.StepUntil(() => Objects.FindActive<BubbleMakerMachine>().Length == 1 && IsOpen, seconds: 3);
    }

    /// <summary>Whose rest ends while something else is going on, and whoever comes back into view then.</summary>
    [Fact]
    public void In_a_quest_it_stays_closed_and_afterwards_it_need_not_rest()
    {
        StepOnSpot();
        play.StepUntil(() => !Machine.IsActive, seconds: Length + 1);
        var quest = new Quest();
        Activities.StartMission(quest);
        play.StepFor(Rest + 1, 0.2f);
        Assert.False(IsOpen);
        Machine.Object.SetActive(false);
        Objects.Find("BubbleMachine")!.Transform.Child(0).Object.SetActive(true);
        Assert.False(IsOpen);
        Activities.EndMission(quest);
        Assert.True(IsOpen);

        StepOnSpot();
        play.StepUntil(() => !Machine.IsActive, seconds: Length + 1);
        Activities.StartMission(quest);
        Activities.EndMission(quest);
        Assert.True(IsOpen);

        var second = Objects.Copy(Machine);
        play.Step();
        Activities.StartMission(quest);
        Assert.False(second.Transform.FindBelow("Ring")!.Object.ActiveInHierarchy);
    }

    [Fact]
    public void A_clock_that_was_wrong_once_does_not_close_it_for_years()
    {
        now = now.AddYears(10);
        play.Restart();
        Visit();
        StepOnSpot();
        play.StepUntil(() => !Machine.IsActive, seconds: Length + 1);
        now = now.AddYears(-10);
        play.Restart();
        Visit();
        Assert.False(IsOpen);
        play.StepFor(Rest + 1, 0.2f);
        Assert.True(IsOpen);
    }

    [Fact]
    public void A_sky_full_of_bubbles_leaves_no_garbage()
    {
        StepOnSpot();
        play.StepFor(3.6f);
        Machine.StopDemoBubbling();
        Assert.InRange(Objects.FindActive<BubbleDisk>().Length, 8, 13);
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(2)));
    }

    private sealed class Quest : IActivityPassive
    {
        public bool IsActive { get; set; }
        public void CleanupActivity() { }
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void PauseActivity() { }
        public void ResumeActivity() { }
    }

    [Fact]
    public void Who_calls_it_off_as_it_begins_leaves_the_friend_to_the_child()
    {
        Activities.MissionStarted += Machine.CancelActivity;
        Machine.StartActivity();
        Assert.False(Machine.IsActive || CharacterUtilities.IsControlsLocked);
    }
}
