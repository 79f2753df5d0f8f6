using Kestry.Ratings;
using Kestry.UI;

namespace Kestry.Settings;

public sealed class RateThisAppButtonEffect : AgeGateButtonEffect
{
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => RateThisAppManager.Instance.HandleRateItPressed();
}

/// <summary>The row to rate the app. Only shown if the app has a store page.</summary>
public sealed class RateThisAppSection : SettingsSection
{
    protected override bool IsSectionEnabled() => base.IsSectionEnabled() && RateThisAppManager.HasStorePage();
}

/// <summary>Obsolete. It only exists because old versions of the settings contain this button.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class MoreAppsButtonEffect : AgeGateButtonEffect
{
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => Log.Exception(new NotImplementedException("MoreApps is no longer supported. Kestry Network code should be invoked here!"), this);
}
