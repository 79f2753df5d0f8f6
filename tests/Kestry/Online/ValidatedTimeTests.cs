using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using Kestry.Configurations;
using Kestry.Ntp;
using Kestry.Saving;

namespace Kestry.Tests;

public sealed class ValidatedTimeTests : IDisposable
{
    /// <summary>A time server that can be reached over the network.</summary>
    private sealed class TimeServer : IDisposable
    {
        private readonly UdpClient _socket = new(new IPEndPoint(IPAddress.Loopback, 0));
        public Func<DateTime?> Now = static () => null;
        public int RequestCount;

        public TimeServer() => _ = Serve();

        public int Port => ((IPEndPoint)_socket.Client.LocalEndPoint!).Port;

        private async Task Serve()
        {
            while (true)
            {
                var request = await _socket.ReceiveAsync();
                if (request.Buffer is not [0x23, ..] || request.Buffer.Length != 48) continue;
                RequestCount++;
                var response = new byte[48];
                if (Now() is { } now)
                {
                    double seconds = (now - new DateTime(1900, 1, 1)).TotalSeconds;
                    BinaryPrimitives.WriteUInt32BigEndian(response.AsSpan(40), unchecked((uint)(long)seconds));
                }
                await _socket.SendAsync(response, request.RemoteEndPoint);
            }
        }

        public void Dispose() => _socket.Dispose();
    }

    private static readonly DateTime s_noon = new(2031, 5, 4, 12, 0, 0, DateTimeKind.Utc);

    private readonly TimeServer _server = new();
    private readonly Play _play = new();

    public ValidatedTimeTests() => SetClock();

    private void SetClock()
    {
        Clock.RealTimeSource = static () => Clock.UnscaledTime;
        Clock.CalendarSource = static () => s_noon.AddHours(7);      // the device's clock is wrong
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        ValidatedTime.Client = new NtpClient("127.0.0.1", _server.Port);
    }

    public void Dispose()
    {
        _play.Dispose();
        _server.Dispose();
    }

    [Fact]
    public void Server_time_takes_precedence_over_the_clock_also_after_a_restart()
    {
        _server.Now = static () => s_noon;
        var trust = new List<bool>();
        ValidatedTime.TrustChanged += trust.Add;
        ValidatedTime.PrewarmInstance();                     // there is no SaveManager yet, so the time can't be saved
        _play.Step();
        SaveManager.PrewarmInstance();
        Assert.False(ValidatedTime.IsTrusted);
        _play.StepUntil(() => ValidatedTime.IsTrusted);
        Assert.Equal([true], trust);
        Assert.InRange(ValidatedTime.UtcTime, s_noon, s_noon.AddSeconds(10));
        _play.StepFor(1);                                    // only one value is written in each frame
        SaveManager.Instance.Save();
        Assert.False(Preferences.Has("UtcServerTime"));

        Statics.Reset();
        SetClock();
        _server.Now = static () => s_noon.AddDays(-1);       // earlier than the last response: ignored
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        _play.StepFor(2);
        Assert.Equal((s_noon, false), (ValidatedTime.UtcServerTime, ValidatedTime.IsTrusted));
        Clock.CalendarSource = static () => s_noon.AddHours(5.9);
        ValidatedTime.Refresh();
        Assert.True(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void Wrong_server_time_is_corrected_by_the_second_consistent_response()
    {
        _server.Now = static () => s_noon.AddYears(5);
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        _play.StepUntil(() => ValidatedTime.UtcServerTime == s_noon.AddYears(5));
        var later = s_noon.AddYears(5);
        (DateTime, DateTime)[] cases = [(s_noon.AddYears(-1), later), (s_noon, later), (s_noon, s_noon)];
        foreach (var (now, expected) in cases)
        {
            _server.Now = () => now;
            ValidatedTime.Refresh();
            _play.StepFor(1);
            Assert.Equal(expected, ValidatedTime.UtcServerTime);
        }
        Assert.True(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void Time_is_not_trusted_after_six_hours_without_a_response()
    {
        _server.Now = static () => s_noon;
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        _play.StepUntil(() => ValidatedTime.IsTrusted);
        App.ReachabilitySource = static () => Reachability.None;
        Networking.KestryInternetReachability.NetworkReachability = Reachability.None;
        double seconds = 0;
        Clock.RealTimeSource = () => Clock.UnscaledTime + seconds;
        for (; seconds < 5.9 * 3600; seconds += 200) _play.Step();
        Assert.True(ValidatedTime.IsTrusted);
        for (; seconds < 6.1 * 3600; seconds += 200) _play.Step();
        Assert.False(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void Time_is_requested_five_times_and_callers_share_the_response()
    {
        var client = new NtpClient("127.0.0.1", _server.Port);
        int timeouts = 0;
        client.RequestInternetTime(null, () => timeouts++, 1);       // the server's responses contain no time
        _play.StepUntil(() => timeouts == 1);
        Assert.InRange(_server.RequestCount, 5, 10);

        _server.Now = static () => new DateTime(2040, 1, 1);         // NTP timestamps overflow in 2036
        var responses = new List<DateTime>();
        void OnResponse(DateTime time)
        {
            responses.Add(time);
            if (responses.Count == 1) client.RequestInternetTime(OnResponse, null, 1);
        }
        client.RequestInternetTime(OnResponse, null, 1);
        client.RequestInternetTime(OnResponse, null, 1);
        _play.StepUntil(() => responses.Count > 1);
        _play.StepFor(0.5f);
        Assert.Equal([new DateTime(2040, 1, 1), new DateTime(2040, 1, 1)], responses);
    }
}
