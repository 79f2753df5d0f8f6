using Kestry.Configurations;
using Kestry.Core;
using Kestry.Events;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Keeps a list of the activities in a stage, and knows which mission is running. Does not run them: each activity
/// reports its own start and end.
/// </summary>
public sealed class ActivitiesService : IActivitiesService, IDisposable
{
    private readonly Dictionary<string, IActivity?> _activities = new(StringComparer.Ordinal);
    private readonly Queue<Action?> _pendingEvents = [];
    private bool _isRaising;
    private bool _isMissionActive;
    private IActivity? _activeMission;

    public event Action? MissionCancelled;
    public event Action? MissionEnded;
    public event Action? MissionStarted;

    public bool IsMissionActive => _isMissionActive;
    public IActivity? ActiveMission => _activeMission;

    public void Dispose()
    {
        foreach (var activity in _activities.Values.ToArray()) Guard.Run(() => activity?.CleanupActivity());
        _activities.Clear();
    }

    // ---- Active mission ----

    public void StartMission(IActivity activity)
    {
        activity.IsActive = true;
        // Raised before the mission counts as active, so that all other activities are hidden first.
        Raise(MissionStarted);
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        // The mission does not become the active one if a handler of MissionStarted has aborted it.
        if (activity.IsActive) (_activeMission, _isMissionActive) = (activity, true);
    }

    /// <remarks>
    /// If another mission is still running, <see cref="MissionEnded"/> is not raised, because its handlers would enable
    /// all other activities.
    /// </remarks>
    public void EndMission(IActivity activity)
    {
        activity.IsActive = false;
        if (_isMissionActive && !ReferenceEquals(activity, _activeMission)) return;
        (_activeMission, _isMissionActive) = (null, false);
        Raise(MissionEnded);
    }

    public void CancelMission()
    {
        Raise(MissionCancelled);
        if (_isMissionActive && _activeMission is { } running)
        {
            if (running is IActivityMission mission) mission.AbortActivity();
            else running.IsActive = false;
        }
        (_activeMission, _isMissionActive) = (null, false);
    }

    /// <summary>
    /// Queues events that are raised by an event handler, so that all subscribers receive them in the same order.
    /// </summary>
    private void Raise(Action? handlers)
    {
        _pendingEvents.Enqueue(handlers);
        if (_isRaising) return;
        _isRaising = true;
        while (_pendingEvents.TryDequeue(out var next)) Guard.Raise(next);
        _isRaising = false;
    }

    // ---- All activities ----

    public void AddActivity(string id, IActivity? activity)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (!_activities.TryGetValue(id, out var known) || known is not null && EngineObject.IsMissing(known))
            _activities[id] = activity;
    }

    public IActivity? GetActivity(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _activities.GetValueOrDefault(id);
    }

    public ICollection<IActivity> GetActivities(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        var matches = _activities.Where(entry => entry.Key.Contains(id, StringComparison.Ordinal));
        return [.. matches.Select(static entry => entry.Value).OfType<IActivity>()];
    }

    public void PauseActivities()
    {
        foreach (var activity in _activities.Values.ToArray())
            if (activity is { IsActive: true }) activity.PauseActivity();
    }

    public void ResumeActivities()
    {
        foreach (var activity in _activities.Values.ToArray())
            if (activity is { IsActive: true }) activity.ResumeActivity();
    }
}

/// <summary>An event asset with a mission as its argument.</summary>
/// <remarks>Scenes and other assets can refer to it in order to raise or handle the event.</remarks>
public sealed class ActivityEvent : ScriptableEvent<IActivityMission>;

/// <summary>Base class for the remote configuration of an activity.</summary>
public abstract class ActivityConfiguration : FilterableConfiguration;
