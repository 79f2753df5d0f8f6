using Kestry.Patterns.Observer;
using Kestry.Saving;

namespace Kestry.Flow;

/// <summary>Sends saved values to the cloud whenever <see cref="FlowManager"/> changes the view.</summary>
public sealed class CloudSyncListener : Observer
{
    public bool AllowPushCloudValues { get; set; }

    protected override void OnStart()
    {
        base.OnStart();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.RegisterObserver(this);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.UnregisterObserver(this);
    }

    public override void OnNotify(ISubject subject, object? args)
    {
        if (!AllowPushCloudValues || subject is not FlowManager) return;
        // FlowManager notifies its observers each time a view is displayed. The parameters always contain "FROM", the
        // key of the previous view.
        if (args is Dictionary<string, object?> parameters && parameters.ContainsKey("FROM"))
            SaveManager.Instance.PushCloudValues();
    }
}
