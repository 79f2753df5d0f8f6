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
    /// <summary>Tells the time over the net, as real ones do.</summary>
    private sealed class TimeServer : IDisposable
    {
        private readonly UdpClient socket = new(new IPEndPoint(IPAddress.Loopback, 0));

        public int Port => ((IPEndPoint)socket.Client.LocalEndPoint!).Port;
        public Func<DateTime?> Now = static () => null;
        public int Asked;

        public TimeServer() => _ = Serve();

        private async Task Serve()
        {
            while (true)
            {
                var question = await socket.ReceiveAsync();
                if (question.Buffer is not [0x23, ..] || question.Buffer.Length != 48) continue;
                Asked++;
                var answer = new byte[48];
                if (Now() is { } now) BinaryPrimitives.WriteUInt32BigEndian(answer.AsSpan(40), unchecked((uint)(long)(now - new DateTime(1900, 1, 1)).TotalSeconds));
                await socket.SendAsync(answer, question.RemoteEndPoint);
            }
        }

        public void Dispose() => socket.Dispose();
    }

    private static readonly DateTime noon = new(2031, 5, 4, 12, 0, 0, DateTimeKind.Utc);

    private readonly TimeServer server = new();
    private readonly Play play = new();

    public ValidatedTimeTests() => Begin();

    private void Begin()
    {
        Clock.RealTimeSource = static () => Clock.UnscaledTime;
        Clock.CalendarSource = static () => noon.AddHours(7);        // the device's clock goes wrong
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        ValidatedTime.Client = new NtpClient("127.0.0.1", server.Port);
    }

    public void Dispose()
    {
        play.Dispose();
        server.Dispose();
    }

    [Fact]
    public void A_time_server_is_believed_more_than_the_clock_also_in_the_next_run()
    {
        server.Now = static () => noon;
        var trust = new List<bool>();
        ValidatedTime.TrustChanged += trust.Add;
        ValidatedTime.PrewarmInstance();                     // before there is a place to keep anything
        play.Step();
        SaveManager.PrewarmInstance();
        Assert.False(ValidatedTime.IsTrusted);
        play.StepUntil(() => ValidatedTime.IsTrusted);
        Assert.Equal([true], trust);
        Assert.InRange(ValidatedTime.UtcTime, noon, noon.AddSeconds(10));
        play.StepFor(1);                                     // it is written a value a frame
        SaveManager.Instance.Save();
        Assert.False(Preferences.Has("UtcServerTime"));

        Statics.Reset();
        Begin();
        server.Now = static () => noon.AddDays(-1);          // earlier than what was known: no
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        play.StepFor(2);
        Assert.Equal((noon, false), (ValidatedTime.UtcServerTime, ValidatedTime.IsTrusted));
        Clock.CalendarSource = static () => noon.AddHours(5.9);
        ValidatedTime.Refresh();
        Assert.True(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void A_server_that_is_years_ahead_is_corrected_by_the_second_that_is_not()
    {
        server.Now = static () => noon.AddYears(5);
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        play.StepUntil(() => ValidatedTime.UtcServerTime == noon.AddYears(5));
        foreach (var (now, known) in ((DateTime, DateTime)[])[(noon.AddYears(-1), noon.AddYears(5)), (noon, noon.AddYears(5)), (noon, noon)])
        {
            server.Now = () => now;
            ValidatedTime.Refresh();
            play.StepFor(1);
            Assert.Equal(known, ValidatedTime.UtcServerTime);
        }
        Assert.True(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void After_a_long_time_without_an_answer_trust_ends()
    {
        server.Now = static () => noon;
        SaveManager.PrewarmInstance();
        ValidatedTime.PrewarmInstance();
        play.StepUntil(() => ValidatedTime.IsTrusted);
        App.ReachabilitySource = static () => Reachability.None;
        Networking.KestryInternetReachability.NetworkReachability = Reachability.None;
        double seconds = 0;
        Clock.RealTimeSource = () => Clock.UnscaledTime + seconds;
        for (; seconds < 5.9 * 3600; seconds += 200) play.Step();
        Assert.True(ValidatedTime.IsTrusted);
        for (; seconds < 6.1 * 3600; seconds += 200) play.Step();
        Assert.False(ValidatedTime.IsTrusted);
    }

    [Fact]
    public void Five_attempts_are_made_and_one_answer_serves_all_who_ask()
    {
        var client = new NtpClient("127.0.0.1", server.Port);
        int timeouts = 0;
        client.RequestInternetTime(null, () => timeouts++, 1);       // the server answers with an empty time
        play.StepUntil(() => timeouts == 1);
        Assert.InRange(server.Asked, 5, 10);

        server.Now = static () => new DateTime(2040, 1, 1);          // the count of seconds has begun anew by then
        var heard = new List<DateTime>();
        void Hear(DateTime time)
        {
            heard.Add(time);
            if (heard.Count == 1) client.RequestInternetTime(Hear, null, 1);
        }
        client.RequestInternetTime(Hear, null, 1);
        client.RequestInternetTime(Hear, null, 1);
        play.StepUntil(() => heard.Count > 1);
        play.StepFor(0.5f);
        Assert.Equal([new DateTime(2040, 1, 1), new DateTime(2040, 1, 1)], heard);
    }
}
