using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Tests;

public sealed class ActivitiesServiceTests
{
    private readonly ActivitiesService _service = new();
    private readonly List<string> _told = [];

    public ActivitiesServiceTests()
    {
        _service.MissionStarted += () => _told.Add($"started, active: {_service.IsMissionActive}");
        _service.MissionEnded += () => _told.Add("ended");
        _service.MissionCancelled += () => _told.Add("cancelled");
    }

    /// <summary>A mission that notes what is asked of it.</summary>
    private sealed class Errand(ActivitiesService service, List<string> told) : IActivityMission
    {
        public bool IsActive { get; set; }

        public void AbortActivity()
        {
            told.Add("aborted");
            service.EndMission(this);
        }

        public void PauseActivity() => told.Add("paused");
        public void CleanupActivity() => told.Add("cleaned up");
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
    public void A_mission_that_runs_when_the_place_is_left_ends_itself()
    {
        var errand = new Errand(_service, _told);
        _service.StartMission(errand);
        Assert.True(errand.IsActive && _service.IsMissionActive);
        _service.CancelMission();
        Assert.Equal(["started, active: False", "cancelled", "aborted", "ended"], _told);
        Assert.False(errand.IsActive || _service.IsMissionActive);
    }

    [Fact]
    public void The_first_activity_of_an_id_stays_and_only_those_that_run_are_paused()
    {
        var (first, second, other) = (new Errand(_service, _told), new Errand(_service, _told), new Errand(_service, _told));
        _service.AddActivity("BubbleMakerMachine1", first);
        _service.AddActivity("BubbleMakerMachine1", second);
        _service.AddActivity("BubbleMakerMachine12", other);
        _service.AddActivity("Poster", null);
        Assert.Same(first, _service.GetActivity("BubbleMakerMachine1"));
        Assert.Equal([first, other], _service.GetActivities("BubbleMakerMachine"));
        other.IsActive = true;
        _service.PauseActivities();
        _service.Dispose();
        Assert.Equal(["paused", "cleaned up", "cleaned up"], _told);
    }

    /// <summary>Otherwise it would run beside those that hear only now that they may come back.</summary>
    [Fact]
    public void A_mission_that_begins_when_another_one_ends_is_the_latest_news_for_everybody()
    {
        var (first, second) = (new Errand(_service, _told), new Errand(_service, _told));
        _service.StartMission(first);
        void Begin()
        {
            _service.MissionEnded -= Begin;
            _service.StartMission(second);
        }
        _service.MissionEnded += Begin;
        _service.MissionEnded += () => _told.Add("ended for the last one, too");
        _told.Clear();
        _service.EndMission(first);
        Assert.Equal(["ended", "ended for the last one, too", "started, active: True"], _told);
        Assert.Same(second, _service.ActiveMission);

        _service.EndMission(first);                          // once more: not the one that runs
        Assert.Equal(3, _told.Count);
        Assert.True(_service.IsMissionActive);
    }

    private sealed class Machine : Component, IActivity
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
    public void An_activity_that_was_destroyed_makes_room_for_the_next_one_of_its_id()
    {
        using var play = new Play();
        var (old, next) = (Objects.New("Old").Add<Machine>(), Objects.New("New").Add<Machine>());
        _service.AddActivity("BubbleMakerMachine1", old);
        Objects.Destroy(old.Object);
        play.Step();
        _service.AddActivity("BubbleMakerMachine1", next);
        Assert.Same(next, _service.GetActivity("BubbleMakerMachine1"));
    }
}
