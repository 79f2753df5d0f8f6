using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using Kestry.Utilities;
using Timer = Kestry.Utilities.Timer;

namespace Kestry.Ntp;

/// <summary>One question to a time server, asked again some times when no answer comes.</summary>
public sealed class NtpClientRequest
{
    private static readonly DateTime s_epoch = new(1900, 1, 1, 0, 0, 0, DateTimeKind.Utc);

    private readonly string _hostName;
    private readonly int _port;
    private readonly Timer _timer = new();
    private IPAddress[]? _ipAddresses;
    private int _attemptCount;
    private bool _isRequestActive;

    public Action<NtpClientRequest>? ResponseReceived { get; set; }
    public Action<NtpClientRequest>? TimeoutElapsed { get; set; }
    public int AttemptCountMax { get; set; } = 1;
    /// <summary>Of one attempt, in seconds.</summary>
    public float TimeoutDuration { get; set; } = 1;
    public DateTime Result { get; private set; }

    public NtpClientRequest(string hostName, int port)
    {
        (_hostName, _port) = (hostName, port);
        _timer.OnDone = Fail;
    }

    public void Send()
    {
        if (_isRequestActive) return;
        _isRequestActive = true;
        UpdateRunner.UpdateCallback += _timer.Update;
        Begin();
    }

    public void Stop()
    {
        _isRequestActive = false;
        _timer.Stop();
        UpdateRunner.UpdateCallback -= _timer.Update;
    }

    private void Begin()
    {
        _timer.Start(TimeoutDuration);
        int attempt = _attemptCount;
        if (_ipAddresses is { Length: > 0 }) Ask(attempt);
        else
            FrameLoop.Await(Dns.GetHostAddressesAsync(_hostName), addresses =>
            {
                if (!IsCurrent(attempt)) return;
                _ipAddresses = addresses;
                _timer.Restart();
                if (addresses.Length > 0) Ask(attempt);
            }, Report);
    }

    private void Ask(int attempt) => FrameLoop.Await(Exchange(_ipAddresses![attempt % _ipAddresses.Length]), answer =>
    {
        if (!IsCurrent(attempt)) return;
        if (answer.TransmitTimestamp == 0)
        {
            Fail();
            return;
        }
        Result = s_epoch.AddMilliseconds(answer.TransmitTimestamp);
        Stop();
        Guard.Raise(ResponseReceived, this);
    }, error =>
    {
        if (!IsCurrent(attempt)) return;
        if (error is SocketException) Fail();
        else Report(error);
    });

    private async Task<NtpDatagram> Exchange(IPAddress address)
    {
        using var socket = new Socket(address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        using var patience = new System.Threading.CancellationTokenSource(TimeSpan.FromSeconds(TimeoutDuration));
        await socket.ConnectAsync(address, _port, patience.Token).ConfigureAwait(false);
        var question = new NtpDatagram(NtpMode.Client, NtpVersion.V4, LeapSecondIndicator.NoWarning).Bytes;
        // Twice, since a datagram may get lost.
        await socket.SendAsync(question, patience.Token).ConfigureAwait(false);
        await socket.SendAsync(question, patience.Token).ConfigureAwait(false);
        var answer = new byte[NtpDatagram.Length];
        await socket.ReceiveAsync(answer, patience.Token).ConfigureAwait(false);
        return new NtpDatagram(answer);
    }

    private bool IsCurrent(int attempt) => _isRequestActive && attempt == _attemptCount;

    // The attempt ends with its time. Many a device has no net.
    private static void Report(Exception e) => Log.Debug($"no time server can be asked ({e.Message}): the device's clock has to do");

    private void Fail()
    {
        _attemptCount++;
        if (_attemptCount < AttemptCountMax)
        {
            Begin();
            return;
        }
        Stop();
        Guard.Raise(TimeoutElapsed, this);
    }
}
