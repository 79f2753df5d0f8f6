using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Vellox.Activities;

namespace Kestry.Vellox.DevTools;

/// <summary>Developer tab with a section for each kind of activity.</summary>
/// <remarks>To add a kind, add a section and its button to the template.</remarks>
public sealed class ActivitiesTab : ContentTab
{
    public override string ContentName => "Activities";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/ActivityTab.prefab";
}

public sealed class ActivitiesTabLayout : Component
{
    [Authored] private List<ActivitiesTabSection?> _tabs = [];

    public void SetActiveTab(ActivitiesTabSection section)
    {
        ArgumentNullException.ThrowIfNull(section);
        foreach (var tab in _tabs) tab?.Object.SetActive(false);
        section.Object.SetActive(true);
    }
}

/// <summary>Shows how many activities of one kind the current stage has, and how many of them are active.</summary>
public sealed class ActivitiesTabSection : Component
{
    /// <summary>Only activities whose ID contains this text are counted.</summary>
    [Authored] private string _activityID = "";
    [Authored] private Text? _schedulerText = null;

    protected override void OnEnabled()
    {
        var all = CoreServices.Get<IActivitiesService>()?.GetActivities(_activityID) ?? [];
        if (_schedulerText == null) return;
        int activeCount = all.Count(static activity => activity.IsActive);
        _schedulerText.Value = $"In this stage: {all.Count}, active: {activeCount}";
    }
}
