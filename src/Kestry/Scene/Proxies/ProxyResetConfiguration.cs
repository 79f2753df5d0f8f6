namespace Kestry.Proxies.Configurations;

/// <summary>Requests to forget what was stored of some objects, so that they stand again as they were made.</summary>
public partial class ProxyResetConfiguration
{
    [Known]
    public sealed class Data
    {
        public Request[]? Requests { get; set; }
    }

    [Known]
    public sealed class Request
    {
        public string? ID { get; set; }
        public string[]? ProxyGuids { get; set; }
    }
}
