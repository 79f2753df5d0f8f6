using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the bubble machine at the end of the pier.</summary>
[Trait("Process", "2")]
public sealed class BubbleMachineTests : IDisposable
{
    private const float ActivityLength = 15, Cooldown = 20;

    private static readonly Vector3 s_nearMachine = new(13.6f, 0, -4.4f);

    private readonly Play _play = new();
    private DateTime _now = new(2026, 5, 1, 10, 0, 0, DateTimeKind.Utc);

    public BubbleMachineTests() => Visit();

    public void Dispose() => _play.Dispose();

    private void Visit()
    {
        var start = Clock.UnscaledTime;
        Clock.CalendarSource = () => _now.AddSeconds(Clock.UnscaledTime - start);
        _play.StartIn("SaltmereBay");
        if (Character is null) _play.Tap("Tansy");
        _play.StepUntil(() => Character is not null);
        GoTo(s_nearMachine);
        _play.StepUntil(() => Objects.FindActive<BubbleMakerMachine>().Length == 1);
        _play.StepFor(2);                                   // until the camera has stopped
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static BubbleMakerMachine Machine => Objects.FindActive<BubbleMakerMachine>().Single();
    private static BubbleMakerProximityHotspot Hotspot => Objects.FindActive<BubbleMakerProximityHotspot>().Single();
    private static bool IsOpen => Hotspot.Transform.FindBelow("Ring")!.Object.ActiveInHierarchy;
    private static int Shimmers => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;

    private static bool IsPlaying(string sound)
    {
        return Objects.FindActive<AudioSource>().Any(IsAudible);

        bool IsAudible(AudioSource source) =>
            source is { IsPlaying: true, Volume: > 0, Clip: { } clip } && clip.Name == sound;
    }

    private void GoTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(3);
    }

    private static void Send(Vector3 position) =>
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(position, overrideControlLock: false);

    private void OpenQuitMenu()
    {
        _play.PressQuit();
        _play.StepFor(0.5f);
    }

    private void StepOnSpot()
    {
        GoTo(s_nearMachine);
        var spot = Hotspot.Transform.Position;
        Send(spot + new Vector3(-0.5f, 0, -0.2f));
        _play.StepUntil(static () => Machine.IsActive, seconds: 4);
    }

    /// <summary>Pops at least this many bubbles. Bubbles that are behind each other burst together.</summary>
    private int Pop(int count)
    {
        int popped = 0;
        while (popped < count)
        {
            _play.StepUntil(() => Objects.FindActive<BubbleDisk>().Length > 0, seconds: 2);
            _play.StepFor(0.3f);
            foreach (var bubble in Objects.FindActive<BubbleDisk>())
            {
                bubble.Tapped -= CountPop;
                bubble.Tapped += CountPop;
            }
            _play.Hand.Tap(Play.PointOf(Objects.FindActive<BubbleDisk>()[0].Object));
        }
        return popped;

        void CountPop() => popped++;
    }

    [Fact]
    public void Popping_bubbles_grants_shimmer_and_starts_a_persistent_cooldown()
    {
        Assert.True(IsOpen);
        var before = CoreServices.Get<ICameraService>()!.GetActiveVirtualCamera();
        int shimmers = Shimmers;
        StepOnSpot();
        Assert.True(IsPlaying("BubbleStart"));
        Assert.False(IsOpen);
        Assert.True(CharacterUtilities.IsControlsLocked);
        int popped = Pop(6);
        _play.StepFor(1.5f);
        OpenQuitMenu();
        var bubbles = Objects.FindActive<BubbleDisk>();
        float[] heights = [.. bubbles.Select(static bubble => Play.PointOf(bubble.Object).Y)];
        foreach (float height in heights) _play.Hand.Drag(new(20, height), new(1260, height));
        _play.Hand.Lift();
        Assert.NotEmpty(bubbles);
        Assert.Equal(bubbles, Objects.FindActive<BubbleDisk>());
        // The bubbles and the timer are paused while the quit menu is open
        _play.StepFor(20, 0.1f);
        _play.Tap("Stay");
        _play.StepFor(0.5f);
        Assert.True(Machine.IsActive);
        popped += Pop(6);
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength);
        Assert.True(IsPlaying("BubbleEnd"));
        _play.StepFor(2);
        Assert.Equal(popped / 10, Shimmers - shimmers);
        Assert.Empty(Objects.FindActive<BubbleDisk>());
        var after = CoreServices.Get<ICameraService>()!.GetActiveVirtualCamera();
        Assert.Equal((false, before), (CharacterUtilities.IsControlsLocked, after));

        _now = Clock.UtcNow.AddSeconds(8);
        _play.Restart();
        Visit();
        Assert.False(IsOpen);
        _play.StepFor(Cooldown, 0.2f);
        Assert.True(IsOpen);
    }

    /// <summary>The activity ends suddenly, while the player is still tapping bubbles.</summary>
    [Fact]
    public void Taps_that_were_meant_for_bubbles_do_not_lead_the_character_away()
    {
        StepOnSpot();
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength + 1);
        for (int i = 0; i < 2; i++) Assert.False(IsLedByTap());
        _play.StepFor(1);
        Assert.True(IsLedByTap());

        bool IsLedByTap()
        {
            var start = Character!.SceneObject!.Transform.Position;
            _play.Hand.Tap(Camera.Main!.WorldToScreen(start + new Vector3(1.2f, 0, 0)).XY());
            _play.StepFor(0.3f);
            return Character.SceneObject.Transform.Position != start;
        }
    }

    [Fact]
    public void Swipes_and_taps_close_to_a_bubble_burst_it()
    {
        StepOnSpot();
        _play.StepFor(3);
        var bubbles = Objects.FindActive<BubbleDisk>();
        var (left, right) = (new Vector2(100, 500), new Vector2(1240, 500));
        foreach (var bubble in bubbles)
        {
            if (bubble == null) continue;                   // the previous swipe has already burst this bubble
            float height = Play.PointOf(bubble.Object).Y;
            _play.Hand.Drag(left with { Y = height }, right with { Y = height }, frames: 4);
            _play.Hand.Lift();
            if (bubble != null) Assert.Fail("A bubble has not burst, although a swipe has crossed it");
        }
        _play.StepUntil(static () => Objects.FindActive<BubbleDisk>().Length > 0);
        _play.StepFor(1);
        var near = Objects.FindActive<BubbleDisk>()[0];
        _play.Hand.Tap(Play.PointOf(near.Object) + new Vector2(0, 70));
        Assert.True(near == null);

        _play.Hand.Tap(new(1198, 638));                     // the position of the hidden map button
        _play.StepFor(1);
        Assert.True(Machine.IsActive && Objects.Find("WorldMap") is null);
    }

    /// <summary>Otherwise, half of a sad head would look into the game from below.</summary>
    [Theory, InlineData("SaltmereBay"), InlineData("NimbrelHeights")]
    public void Lower_edge_of_the_screen_cuts_no_quest_giver_during_the_activity(string location)
    {
        const float height = 1.4f;                          // of a quest giver with its mane, in metres
        if (location != "SaltmereBay") _play.Travel(location);
        GoTo(Objects.Find("BubbleMachine")!.Transform.Position - new Vector3(1.5f, 0, 1.2f));
        _play.StepUntil(static () => Objects.FindActive<BubbleMakerMachine>().Length == 1);
        Machine.StartActivity();
        foreach (var size in (Vector2[])[new(1280, 720), new(1024, 768)])
        {
            Display.Main.RenderingSize = size;
            _play.StepFor(3);                               // until the camera has stopped
            var camera = CoreServices.Get<ICameraService>()!.GetActiveVirtualCamera()!;
            Assert.True(camera.Transform.IsChildOf(Machine.Transform));
            foreach (var (name, spot) in QuestGivers.In(location))
            {
                var feet = Camera.Main!.WorldToViewport(spot);
                var head = Camera.Main.WorldToViewport(spot + new Vector3(0, height, 0));
                bool isInFront = feet.Z > 0 && feet.X is > 0 and < 1;
                Assert.False(isInFront && feet.Y < 0 && head.Y > 0, $"{name} at {spot:0.0} is cut at {size}");
            }
        }
    }

    [Fact]
    public void Bubble_machine_starts_when_the_player_sends_a_character_there_but_not_when_it_is_selected_there()
    {
        var cameras = CoreServices.Get<ICameraService>()!;
        var (first, before) = (Character!, cameras.GetActiveVirtualCamera());
        new Vellox.Characters.CharacterActivator().ActivateCharacter("Garrow");
        _play.StepUntil(() => Character != first);
        _play.StepFor(2);
        var besideSpot = Hotspot.Transform.Position + new Vector3(-0.5f, 0, -0.2f);
        first.GetCachedComponent<ICharacterNavigator>()!.SetPosition(besideSpot);
        // Away from the quest giver, where the characters would swap their positions
        GoTo(s_nearMachine);
        _play.StepFor(1);
        Assert.False(Machine.IsActive);
        CoreServices.Get<ICharactersService>()!.ActiveCharacter = first;
        _play.StepFor(3);
        Assert.False(Machine.IsActive);
        Send(Character!.SceneObject!.Transform.Position);
        _play.StepFor(3);
        Assert.True(Machine.IsActive && cameras.GetActiveVirtualCamera()!.Transform.IsChildOf(Machine.Transform));
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength);
        _play.StepFor(2);
        Assert.Equal(before, cameras.GetActiveVirtualCamera());
    }

    [Fact]
    public void Tapping_the_machine_starts_it_but_not_during_the_cooldown()
    {
        _play.Hand.Tap(Play.PointOf(Machine.Transform.FindBelow("Body")!.Object));
        _play.StepUntil(static () => Machine.IsActive, seconds: 5);
        _play.StepUntil(static () => !Machine.IsActive, seconds: ActivityLength + 1);
        _play.StepFor(2);
        Assert.True(IsAsleep());
        int shimmers = Shimmers;
        for (int i = 0; i < 12; i++)
        {
            Tap("Body");
            Assert.Single(Objects.FindActive<BubbleDisk>());
            _play.StepFor(0.3f);
            Tap("Bubble(Clone)");
            Assert.Empty(Objects.FindActive<BubbleDisk>());
        }
        _play.StepFor(1);
        Assert.Equal(shimmers, Shimmers);

        // The character is still inside the ring when the cooldown ends.
        _play.StepUntil(static () => IsOpen, seconds: Cooldown);
        Assert.False(IsAsleep());
        _play.StepFor(3);
        Assert.False(Machine.IsActive);
        Tap("Body");
        _play.StepUntil(static () => Machine.IsActive, seconds: 2);

        static bool IsAsleep() => Machine.Transform.FindBelow("Sleep")!.Object.ActiveSelf;

        void Tap(string part)
        {
            _play.Hand.Tap(Play.PointOf(Machine.Transform.FindBelow(part)!.Object));
            _play.Step(2);
        }
    }

    [Fact]
    public void Machine_can_soon_be_started_again_after_the_player_has_quit()
    {
        StepOnSpot();
        _play.StepFor(1);
        OpenQuitMenu();
        _play.Tap("Leave");
        _play.StepFor(2);
        Assert.False(Machine.IsActive);
        Assert.Empty(Objects.FindActive<BubbleDisk>());
        _play.Travel("Garden");
        Assert.False(CharacterUtilities.IsControlsLocked);
        _play.Travel("SaltmereBay");
        GoTo(s_nearMachine);
        _play.StepUntil(() => Objects.FindActive<BubbleMakerMachine>().Length == 1 && IsOpen, seconds: 3);
    }

    [Fact]
    public void Machine_starts_when_a_character_comes_and_stops_but_not_when_it_walks_past_or_away()
    {
        var spot = Hotspot.Transform.Position;
        var behindSpot = spot + (spot - s_nearMachine).Normalized() * 2;
        WalkTo(behindSpot);
        Assert.InRange(Vector3.Distance(Character!.SceneObject!.Transform.Position, behindSpot), 0, 0.5f);
        WalkTo(s_nearMachine);
        Assert.False(Machine.IsActive);
        WalkTo(spot + new Vector3(-0.5f, 0, -0.2f));
        Assert.True(Machine.IsActive);

        Machine.CancelActivity();
        _play.StepUntil(static () => IsOpen, seconds: 4);
        WalkTo(s_nearMachine);
        Assert.False(Machine.IsActive);
        WalkTo(spot);
        Machine.CancelActivity();
        _play.StepUntil(static () => IsOpen, seconds: 4);
        _play.StepFor(1);
        Assert.False(Machine.IsActive);
        WalkTo(spot + new Vector3(-0.5f, 0, -0.2f));         // still inside the ring
        Assert.True(Machine.IsActive);

        void WalkTo(Vector3 position)
        {
            Character!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(position, overrideControlLock: false);
            _play.StepFor(4);
        }
    }

    /// <summary>
    /// The cooldown ends while the mission is running, and the machine is loaded again during the mission.
    /// </summary>
    [Fact]
    public void Bubble_machine_is_closed_during_missions_and_opens_right_afterwards()
    {
        StepOnSpot();
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength + 1);
        var mission = new FakeMission();
        Activities.StartMission(mission);
        _play.StepFor(Cooldown + 1, 0.2f);
        Assert.False(IsOpen);
        // The machine does not seem to rest. If it is tapped, the player hears what to do instead.
        Assert.False(Machine.Transform.FindBelow("Sleep")!.Object.ActiveSelf);
        _play.Hand.Tap(Play.PointOf(Machine.Transform.FindBelow("Body")!.Object));
        Assert.Equal(1, mission.InstructionCount);
        Machine.Object.SetActive(false);
        Objects.Find("BubbleMachine")!.Transform.Child(0).Object.SetActive(true);
        Assert.False(IsOpen);
        Activities.EndMission(mission);
        Assert.True(IsOpen);

        StepOnSpot();
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength + 1);
        Activities.StartMission(mission);
        Activities.EndMission(mission);
        Assert.True(IsOpen);

        var second = Objects.Copy(Machine);
        _play.Step();
        Activities.StartMission(mission);
        Assert.False(second.Transform.FindBelow("Ring")!.Object.ActiveInHierarchy);
    }

    [Fact]
    public void Cooldown_is_limited_after_the_device_clock_was_wrong()
    {
        _now = _now.AddYears(10);
        _play.Restart();
        Visit();
        StepOnSpot();
        _play.StepUntil(() => !Machine.IsActive, seconds: ActivityLength + 1);
        _now = _now.AddYears(-10);
        _play.Restart();
        Visit();
        Assert.False(IsOpen);
        _play.StepFor(Cooldown + 1, 0.2f);
        Assert.True(IsOpen);
    }

    [Fact]
    public void Flying_bubbles_allocate_nothing()
    {
        StepOnSpot();
        _play.StepFor(3.6f);
        Machine.StopDemoBubbling();
        Assert.InRange(Objects.FindActive<BubbleDisk>().Length, 8, 13);
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(2)));
    }

    private sealed class FakeMission : IActivityMission
    {
        public int InstructionCount { get; private set; }
        public bool IsActive { get; set; }
        public void SayWhatToDo() => InstructionCount++;
        public void AbortActivity() { }
        public void StartActivity() { }
        public void EnterIdle() { }
        public void EnterWaiting() { }
        public void PlayPayoff() { }
        public void SetExitPoint(string exitPoint) { }
        public void SetBeingAbandoned(bool abandoning) { }
        public void CleanupActivity() { }
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void PauseActivity() { }
        public void ResumeActivity() { }
    }

    [Fact]
    public void Cancelling_the_bubble_machine_while_it_starts_unlocks_the_controls()
    {
        Activities.MissionStarted += Machine.CancelActivity;
        Machine.StartActivity();
        Assert.False(Machine.IsActive || CharacterUtilities.IsControlsLocked);
    }
}
