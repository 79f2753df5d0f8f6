namespace Kestry.Ntp;

/// <summary>Requests the time from a server. Callers that ask at the same time share one response.</summary>
public sealed class NtpClient(string host, int port = NtpClient.Port)
{
    public const int Port = 123;
    private const int Attempts = 5;

    private Action<DateTime>? _responseReceived;
    private Action? _timeoutElapsed;
    private NtpClientRequest? _activeRequest;

    /// <param name="timeout">Seconds for each attempt.</param>
    public void RequestInternetTime(Action<DateTime>? onResponse, Action? onTimeout, float timeout)
    {
        _responseReceived = _responseReceived - onResponse + onResponse;
        _timeoutElapsed = _timeoutElapsed - onTimeout + onTimeout;
        if (_activeRequest is not null) return;
        _activeRequest = new NtpClientRequest(host, port)
        {
            AttemptCountMax = Attempts,
            TimeoutDuration = timeout,
            ResponseReceived = request => Guard.Raise(End().Response, request.Result),
            TimeoutElapsed = _ => Guard.Raise(End().Timeout)
        };
        _activeRequest.Send();
    }

    /// <summary>Ends the request, and returns its callbacks, which the caller still has to call.</summary>
    private (Action<DateTime>? Response, Action? Timeout) End()
    {
        var callbacks = (_responseReceived, _timeoutElapsed);
        // Clear the fields before the callbacks are called, so that a callback can start a new request.
        (_responseReceived, _timeoutElapsed, _activeRequest) = (null, null, null);
        return callbacks;
    }
}
