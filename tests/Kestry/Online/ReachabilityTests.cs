using Kestry.Networking;

namespace Kestry.Tests.Online;

public sealed class ReachabilityTests
{
    [Fact]
    public void Who_pretends_to_be_offline_is_so_also_when_the_device_reports_and_in_later_runs()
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
