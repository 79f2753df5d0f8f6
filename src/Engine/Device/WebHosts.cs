namespace Engine;

public sealed record HostRequest(string Method, Uri Address, IReadOnlyDictionary<string, string> Headers, byte[] Body);

/// <summary>The response of a simulated web server.</summary>
/// <param name="Status">An HTTP status, or 0 if the server cannot be reached.</param>
/// <param name="Headers">If "Content-Length" is larger than the body, the connection breaks after the body.</param>
public sealed record HostResponse(int Status, byte[] Body, IReadOnlyDictionary<string, string>? Headers = null)
{
    public static readonly HostResponse Unreachable = new(0, []), NotFound = new(404, []);

    public static HostResponse Ok(string text) => new(200, System.Text.Encoding.UTF8.GetBytes(text));
}

/// <summary>
/// Web servers that the program simulates itself. The app uses them to show web pages that are part of its content. In
/// tests, they respond to all requests.
/// </summary>
public static class WebHosts
{
    private static readonly Dictionary<string, Func<HostRequest, HostResponse?>> s_hosts =
        new(StringComparer.OrdinalIgnoreCase);

    static WebHosts() => Statics.Resetting += () =>
    {
        s_hosts.Clear();
        Fallback = null;
    };

    /// <summary>Responds for all hosts that are not registered.</summary>
    /// <remarks>If it is not set or returns null, their requests are sent over the network.</remarks>
    public static Func<HostRequest, HostResponse?>? Fallback { get; set; }

    /// <param name="host">A host name such as "creatives.example".</param>
    /// <param name="respond">Returns the response, or null to simulate a server that never responds.</param>
    public static void Serve(string host, Func<HostRequest, HostResponse?> respond) => s_hosts[host] = respond;

    /// <summary>Responds with the files in a folder. Paths that lead out of this folder are not found.</summary>
    public static void ServeFolder(string host, string folder)
    {
        var root = Path.GetFullPath(folder) + Path.DirectorySeparatorChar;
        Serve(host, request =>
        {
            var path = Uri.UnescapeDataString(request.Address.AbsolutePath).TrimStart('/');
            var file = Path.GetFullPath(Path.Combine(root, path));
            bool isFound = file.StartsWith(root, StringComparison.Ordinal) && File.Exists(file);
            return isFound ? new HostResponse(200, File.ReadAllBytes(file)) : HostResponse.NotFound;
        });
    }

    internal static Func<HostRequest, HostResponse?>? Find(Uri address) =>
        s_hosts.GetValueOrDefault(address.Host) ?? Fallback;
}
