using Kestry.Networking;

namespace Kestry.Downloads.Utilities;

/// <summary>Whether downloads are possible. Checked again at each call.</summary>
public static class Reachability
{
    public static bool IsInternetReachable => KestryInternetReachability.IsInternetReachable;
    public static bool GetIsInternetReachable() => IsInternetReachable;
}
