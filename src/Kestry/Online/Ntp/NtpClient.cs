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
            ResponseReceived = request => Guard.Raise(End().Response, request.Result),
            TimeoutElapsed = _ => Guard.Raise(End().Timeout)
        };
        _activeRequest.Send();
    }

    /// <summary>Before anybody is told: who then asks again gets an answer of its own.</summary>
    private (Action<DateTime>? Response, Action? Timeout) End()
    {
        var listeners = (_responseReceived, _timeoutElapsed);
        (_responseReceived, _timeoutElapsed, _activeRequest) = (null, null, null);
        return listeners;
    }
}
