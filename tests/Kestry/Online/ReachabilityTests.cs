using Kestry.Networking;

namespace Kestry.Tests.Online;

public sealed class ReachabilityTests
{
    [Fact]
    public void Simulated_offline_state_persists_after_a_refresh_and_a_restart()
    {
        using var play = new Play();
        KestryInternetReachability.NetworkReachability = Reachability.None;
        KestryInternetReachability.Refresh();
        Assert.False(KestryInternetReachability.IsInternetReachable);
        play.Restart();
        KestryInternetReachability.PrewarmInstance();
        Assert.False(KestryInternetReachability.IsInternetReachable);
    }
}
