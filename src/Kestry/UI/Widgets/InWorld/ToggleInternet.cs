using Kestry.Networking;

namespace Kestry.UI.Components;

/// <summary>Activates its object only while the internet is reachable.</summary>
/// <remarks>Not used by this app.</remarks>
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
