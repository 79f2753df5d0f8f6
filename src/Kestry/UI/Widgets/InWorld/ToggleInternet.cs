using Kestry.Networking;

namespace Kestry.UI.Components;

/// <summary>Its object is there only while the internet is.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ToggleInternet : Component
{
    protected override void OnWake()
    {
        if (KestryInternetReachability.IsInstanceNull) return;
        KestryInternetReachability.ReachabilityChanged += Object.SetActive;
        Object.SetActive(KestryInternetReachability.IsInternetReachable);
    }

    protected override void OnDestroyed() => KestryInternetReachability.ReachabilityChanged -= Object.SetActive;
}
