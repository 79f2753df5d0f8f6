namespace Kestry.Ntp;

/// <summary>Asks a time server. Who asks while somebody else does hears the same answer.</summary>
public sealed class NtpClient(string host, int port = NtpClient.Port)
{
    public const int Port = 123;
    private const int Attempts = 5;

    private Action<DateTime>? _responseReceived;
    private Action? _timeoutElapsed;
    private NtpClientRequest? _activeRequest;

    /// <param name="timeout">Of one attempt, in seconds.</param>
    public void RequestInternetTime(Action<DateTime>? onResponse, Action? onTimeout, float timeout)
    {
        _responseReceived = _responseReceived - onResponse + onResponse;
        _timeoutElapsed = _timeoutElapsed - onTimeout + onTimeout;
        if (_activeRequest is not null) return;
        _activeRequest = new NtpClientRequest(host, port)
        {
            AttemptCountMax = Attempts,
            TimeoutDuration = timeout,
            ResponseReceived = request => End(() => Guard.Tell(_responseReceived, request.Result)),
            TimeoutElapsed = _ => End(() => Guard.Tell(_timeoutElapsed))
        };
        _activeRequest.Send();
    }

    private void End(Action tell)
    {
        try
        {
            tell();
        }
        finally
        {
            (_responseReceived, _timeoutElapsed, _activeRequest) = (null, null, null);
        }
    }
}
