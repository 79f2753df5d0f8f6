using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Tests;

public sealed class ActivitiesServiceTests
{
    private readonly ActivitiesService _service = new();
    private readonly List<string> _events = [];

    public ActivitiesServiceTests()
    {
        _service.MissionStarted += () => _events.Add($"started, active: {_service.IsMissionActive}");
        _service.MissionEnded += () => _events.Add("ended");
        _service.MissionCancelled += () => _events.Add("cancelled");
    }

    private sealed class RecordingMission(ActivitiesService service, List<string> events) : IActivityMission
    {
        public bool IsActive { get; set; }

        public void AbortActivity()
        {
            events.Add("aborted");
            service.EndMission(this);
        }

        public void PauseActivity() => events.Add("paused");
        public void CleanupActivity() => events.Add("cleaned up");
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void ResumeActivity() { }
        public void StartActivity() { }
        public void EnterIdle() { }
        public void EnterWaiting() { }
        public void PlayPayoff() { }
        public void SetExitPoint(string exitPoint) { }
        public void SetBeingAbandoned(bool abandoning) { }
        public void SayWhatToDo() { }
    }

    [Fact]
    public void Cancelling_the_active_mission_aborts_it()
    {
        var mission = new RecordingMission(_service, _events);
        _service.StartMission(mission);
        Assert.True(mission.IsActive && _service.IsMissionActive);
        _service.CancelMission();
        Assert.Equal(["started, active: False", "cancelled", "aborted", "ended"], _events);
        Assert.False(mission.IsActive || _service.IsMissionActive);
    }

    [Fact]
    public void Activity_with_a_duplicate_ID_is_ignored_and_only_active_ones_are_paused()
    {
        var first = new RecordingMission(_service, _events);
        var second = new RecordingMission(_service, _events);
        var other = new RecordingMission(_service, _events);
        _service.AddActivity("BubbleMakerMachine1", first);
        _service.AddActivity("BubbleMakerMachine1", second);
        _service.AddActivity("BubbleMakerMachine12", other);
        _service.AddActivity("Poster", null);
        Assert.Same(first, _service.GetActivity("BubbleMakerMachine1"));
        Assert.Equal([first, other], _service.GetActivities("BubbleMakerMachine"));
        other.IsActive = true;
        _service.PauseActivities();
        _service.Dispose();
        Assert.Equal(["paused", "cleaned up", "cleaned up"], _events);
    }

    /// <summary>
    /// If handlers received MissionStarted before MissionEnded, they would enable all other activities while the second
    /// mission is running.
    /// </summary>
    [Fact]
    public void MissionStarted_is_raised_only_after_all_MissionEnded_handlers_were_called()
    {
        var (first, second) = (new RecordingMission(_service, _events), new RecordingMission(_service, _events));
        _service.StartMission(first);
        void StartSecond()
        {
            _service.MissionEnded -= StartSecond;
            _service.StartMission(second);
        }
        _service.MissionEnded += StartSecond;
        _service.MissionEnded += () => _events.Add("ended for the last handler");
        _events.Clear();
        _service.EndMission(first);
        Assert.Equal(["ended", "ended for the last handler", "started, active: True"], _events);
        Assert.Same(second, _service.ActiveMission);

        _service.EndMission(first);                          // has no effect: the second mission is the active one
        Assert.Equal(3, _events.Count);
        Assert.True(_service.IsMissionActive);
    }

    private sealed class ComponentActivity : Component, IActivity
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
    public void Destroyed_activity_can_be_replaced_by_a_new_one_with_the_same_ID()
    {
        using var play = new Play();
        var (old, next) = (Objects.New("Old").Add<ComponentActivity>(), Objects.New("New").Add<ComponentActivity>());
        _service.AddActivity("BubbleMakerMachine1", old);
        Objects.Destroy(old.Object);
        play.Step();
        _service.AddActivity("BubbleMakerMachine1", next);
        Assert.Same(next, _service.GetActivity("BubbleMakerMachine1"));
    }
}
