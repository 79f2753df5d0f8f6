using Kestry.Ratings;
using Kestry.UI;

namespace Kestry.Settings;

public sealed class RateThisAppButtonEffect : AgeGateButtonEffect
{
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => RateThisAppManager.Instance.HandleRateItPressed();
}

/// <summary>Only while there is a page to rate on.</summary>
public sealed class RateThisAppSection : SettingsSection
{
    protected override bool IsSectionEnabled() => base.IsSectionEnabled() && RateThisAppManager.HasStorePage();
}

/// <summary>Settings that were made long ago still have the button.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class MoreAppsButtonEffect : AgeGateButtonEffect
{
    protected override bool ArePreconditionsSatisfied() => NetworkReachabilityDialog.EvaluateConnectivity(null, null);
    protected override void OnAgeGateSuccess() => Log.Exception(new NotImplementedException("MoreApps is no longer supported. Kestry Network code should be invoked here!"), this);
}
