using System.Net.NetworkInformation;
using Kestry.Configurations;

namespace Kestry.Benchmarking;

/// <remarks>Not used by this app.</remarks>
[Known]
public sealed class NetworkLatencyBenchmarkSettings
{
    /// <summary>The host to ping. By default, this is the host of the data server.</summary>
    [Authored] public string HostAddress { get; set; } = Uri.TryCreate(OnlineServices.Instance?.ProductionURL, UriKind.Absolute, out var server) ? server.Host : "";
    [Authored] public int PingCount { get; set; } = 5;
    /// <summary>In milliseconds. A ping without a response counts as if it had taken this long.</summary>
    [Authored] public int PingTimeout { get; set; } = 1000;
}

/// <summary>Measures the average round-trip time of several pings to a server, in milliseconds.</summary>
public sealed class NetworkLatencyBenchmarkAsset : BenchmarkSceneAsset<NetworkLatencyBenchmarkBehaviour>
{
    [Authored] private NetworkLatencyBenchmarkSettings _settings = new();

    public override string Units => "Avg. RTT (ms)";

    protected override void Configure(NetworkLatencyBenchmarkBehaviour behaviour) => behaviour.Settings = _settings;
}

/// <summary>Sends several pings, one after another, and averages their round-trip times.</summary>
public sealed class NetworkLatencyBenchmarkBehaviour : BenchmarkBehaviour
{
    private int _attemptedPingCount, _completedPingCount;
    private double _averageRoundTripTime, _pingStartTime;

    public NetworkLatencyBenchmarkSettings Settings { private get; set; } = new();
    public override long Score => (long)_averageRoundTripTime;
    public override string Units => "Avg. RTT (ms)";

    /// <summary>Pings a host and passes the round-trip time in milliseconds to the callback.</summary>
    /// <remarks>Without a response, the callback is never called.</remarks>
    public Action<string, Action<long>> Pinger { private get; set; } = Send;

    public override void Run(bool force = false)
    {
        (_attemptedPingCount, _completedPingCount, _averageRoundTripTime) = (0, 0, 0);
        base.Run(force);
    }

    protected override void Measure()
    {
        bool isWaiting = _completedPingCount < _attemptedPingCount;
        if (isWaiting && (Clock.RealTime - _pingStartTime) * 1000 >= Settings.PingTimeout)
            Complete(_attemptedPingCount, Settings.PingTimeout);
        if (_completedPingCount >= Settings.PingCount) End();
        else if (_completedPingCount == _attemptedPingCount)
        {
            int number = ++_attemptedPingCount;
            _pingStartTime = Clock.RealTime;
            Pinger(Settings.HostAddress, milliseconds => Complete(number, milliseconds));
        }
    }

    private void Complete(int number, long milliseconds)
    {
        if (number != _completedPingCount + 1) return;       // a late response: this ping has already timed out
        _completedPingCount = number;
        _averageRoundTripTime += (milliseconds - _averageRoundTripTime) / number;
    }

    private static void Send(string host, Action<long> callback)
    {
        var ping = new Ping();
        FrameLoop.Await(ping.SendPingAsync(host), reply =>
        {
            if (reply.Status == IPStatus.Success) callback(reply.RoundtripTime);
            ping.Dispose();
        }, _ => ping.Dispose());
    }
}
