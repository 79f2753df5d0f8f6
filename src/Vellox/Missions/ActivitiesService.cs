using Kestry.Configurations;
using Kestry.Core;
using Kestry.Events;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Activities;

/// <summary>Lives as long as its place. It drives no activity: each one says itself when it begins and ends.</summary>
public sealed class ActivitiesService : IActivitiesService, IDisposable
{
    private readonly Dictionary<string, IActivity?> _activities = new(StringComparer.Ordinal);
    private readonly Queue<Action?> _news = [];
    private bool _isTelling;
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

    // ---- The one mission ----

    /// <remarks>The others hide themselves when they hear of it; only then does it run. One of them may have called it off at once.</remarks>
    public void StartMission(IActivity activity)
    {
        activity.IsActive = true;
        Tell(MissionStarted);
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        if (activity.IsActive) (_activeMission, _isMissionActive) = (activity, true);
    }

    /// <remarks>While another one runs nobody hears of it: they would all come back.</remarks>
    public void EndMission(IActivity activity)
    {
        activity.IsActive = false;
        if (_isMissionActive && !ReferenceEquals(activity, _activeMission)) return;
        (_activeMission, _isMissionActive) = (null, false);
        Tell(MissionEnded);
    }

    public void CancelMission()
    {
        Tell(MissionCancelled);
        if (_isMissionActive && _activeMission is { } running)
        {
            if (running is IActivityMission mission) mission.AbortActivity();
            else running.IsActive = false;
        }
        (_activeMission, _isMissionActive) = (null, false);
    }

    /// <summary>Who begins or ends a mission while everybody hears of another one has to wait: the last news must be the latest for all.</summary>
    private void Tell(Action? listeners)
    {
        _news.Enqueue(listeners);
        if (_isTelling) return;
        _isTelling = true;
        while (_news.TryDequeue(out var next)) Guard.Raise(next);
        _isTelling = false;
    }

    // ---- All of them ----

    public void AddActivity(string id, IActivity? activity)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (!_activities.TryGetValue(id, out var known) || known is not null && EngineObject.IsMissing(known)) _activities[id] = activity;
    }

    public IActivity? GetActivity(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _activities.GetValueOrDefault(id);
    }

    public ICollection<IActivity> GetActivities(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return [.. _activities.Where(entry => entry.Key.Contains(id, StringComparison.Ordinal)).Select(entry => entry.Value).OfType<IActivity>()];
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

/// <summary>Tells content of a mission.</summary>
public sealed class ActivityEvent : ScriptableEvent<IActivityMission>;

/// <summary>What can be tuned of activities from afar.</summary>
public abstract class ActivityConfiguration : FilterableConfiguration;
