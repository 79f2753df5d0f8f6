using System.Globalization;

namespace Servers;

/// <summary>Faults that the servers simulate, to test how the game handles them.</summary>
public sealed record FaultInjection
{
    /// <summary>Responds to all requests with this HTTP status, such as 503. Disabled if 0.</summary>
    public int Status { get; init; }
    /// <summary>Closes the connection after this number of bytes of each response.</summary>
    public int? MaxResponseLength { get; init; }

    public HostResponse Apply(HostResponse response)
    {
        if (Status != 0) return new HostResponse(Status, []);
        if (MaxResponseLength is not { } length || response.Body.Length <= length) return response;
        var headers = new Dictionary<string, string>(response.Headers ?? new Dictionary<string, string>())
        {
            ["Content-Length"] = response.Body.Length.ToString(CultureInfo.InvariantCulture)
        };
        return new HostResponse(response.Status, response.Body[..length], headers);
    }
}
