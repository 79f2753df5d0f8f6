using System.Net;
using System.Net.Sockets;
using System.Threading.Tasks;
using Kestry.Utilities;
using Timer = Kestry.Utilities.Timer;

namespace Kestry.Ntp;

/// <summary>A request to a time server, which is repeated a few times if there is no response.</summary>
public sealed class NtpClientRequest
{
    private static readonly DateTime s_epoch = new(1900, 1, 1, 0, 0, 0, DateTimeKind.Utc);

    private readonly string _hostName;
    private readonly int _port;
    private readonly Timer _timer = new();
    private IPAddress[]? _ipAddresses;
    private int _attemptCount;
    private bool _isRequestActive;

    public NtpClientRequest(string hostName, int port)
    {
        (_hostName, _port) = (hostName, port);
        _timer.OnDone = Fail;
    }

    public Action<NtpClientRequest>? ResponseReceived { get; set; }
    public Action<NtpClientRequest>? TimeoutElapsed { get; set; }
    public int AttemptCountMax { get; set; } = 1;
    /// <summary>Seconds for each attempt.</summary>
    public float TimeoutDuration { get; set; } = 1;
    public DateTime Result { get; private set; }

    public void Send()
    {
        if (_isRequestActive) return;
        _isRequestActive = true;
        UpdateRunner.UpdateCallback += _timer.Update;
        StartAttempt();
    }

    public void Stop()
    {
        _isRequestActive = false;
        _timer.Stop();
        UpdateRunner.UpdateCallback -= _timer.Update;
    }

    private void StartAttempt()
    {
        _timer.Start(TimeoutDuration);
        int attempt = _attemptCount;
        if (_ipAddresses is { Length: > 0 }) Query(attempt);
        else
            FrameLoop.Await(Dns.GetHostAddressesAsync(_hostName), addresses =>
            {
                if (!IsCurrent(attempt)) return;
                _ipAddresses = addresses;
                _timer.Restart();
                if (addresses.Length > 0) Query(attempt);
            }, LogError);
    }

    private void Query(int attempt) =>
        FrameLoop.Await(Exchange(_ipAddresses![attempt % _ipAddresses.Length]), response =>
    {
        if (!IsCurrent(attempt)) return;
        if (response.TransmitTimestamp == 0)
        {
            Fail();
            return;
        }
        Result = s_epoch.AddMilliseconds(response.TransmitTimestamp);
        Stop();
        Guard.Raise(ResponseReceived, this);
    }, error =>
    {
        if (!IsCurrent(attempt)) return;
        if (error is SocketException) Fail();
        else LogError(error);
    });

    private async Task<NtpDatagram> Exchange(IPAddress address)
    {
        using var socket = new Socket(address.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        using var timeout = new System.Threading.CancellationTokenSource(TimeSpan.FromSeconds(TimeoutDuration));
        await socket.ConnectAsync(address, _port, timeout.Token).ConfigureAwait(false);
        var request = new NtpDatagram(NtpMode.Client, NtpVersion.V4, LeapSecondIndicator.NoWarning).Bytes;
        // sent twice, since a datagram may get lost
        await socket.SendAsync(request, timeout.Token).ConfigureAwait(false);
        await socket.SendAsync(request, timeout.Token).ConfigureAwait(false);
        var response = new byte[NtpDatagram.Length];
        await socket.ReceiveAsync(response, timeout.Token).ConfigureAwait(false);
        return new NtpDatagram(response);
    }

    private bool IsCurrent(int attempt) => _isRequestActive && attempt == _attemptCount;

    // Only logs the error: the attempt to reach the time server continues until its timeout. Not logged as a warning,
    // because many devices have no internet connection.
    private static void LogError(Exception e) =>
        Log.Debug($"The time server can't be reached ({e.Message}), so the device's clock is used");

    private void Fail()
    {
        _attemptCount++;
        if (_attemptCount < AttemptCountMax)
        {
            StartAttempt();
            return;
        }
        Stop();
        Guard.Raise(TimeoutElapsed, this);
    }
}
