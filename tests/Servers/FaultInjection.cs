using System.Globalization;

namespace Servers;

/// <summary>What the servers do wrong on purpose, for those who try what the game does then.</summary>
public sealed record FaultInjection
{
    /// <summary>Answers everything with this, such as 503.</summary>
    public int Status { get; init; }
    /// <summary>The connection breaks after so many bytes of each answer.</summary>
    public int? Cut { get; init; }
    /// <summary>In kilobytes a second; 0 is as fast as it can. Only over a real line.</summary>
    public int Slow { get; init; }

    public HostResponse Spoil(HostResponse answer)
    {
        if (Status != 0) return new HostResponse(Status, []);
        if (Cut is not { } length || answer.Body.Length <= length) return answer;
        var headers = new Dictionary<string, string>(answer.Headers ?? new Dictionary<string, string>()) { ["Content-Length"] = answer.Body.Length.ToString(CultureInfo.InvariantCulture) };
        return new HostResponse(answer.Status, answer.Body[..length], headers);
    }
}
