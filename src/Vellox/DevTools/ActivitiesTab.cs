using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Vellox.Activities;

namespace Kestry.Vellox.DevTools;

/// <summary>A section for each kind of activity. A new kind is one more section in the template, with a button.</summary>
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

/// <summary>Tells what there is of one kind of activity in the present place.</summary>
public sealed class ActivitiesTabSection : Component
{
    /// <summary>The beginning of the ids of all that are of this kind.</summary>
    [Authored] private string _activityID = "";
    [Authored] private Text? _schedulerText = null;

    protected override void OnEnabled()
    {
        var all = CoreServices.Get<IActivitiesService>()?.GetActivities(_activityID) ?? [];
        if (_schedulerText != null) _schedulerText.Value = $"In this place: {all.Count}, under way: {all.Count(static activity => activity.IsActive)}";
    }
}
