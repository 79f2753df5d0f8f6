namespace Engine;

public sealed record HostRequest(string Method, Uri Address, IReadOnlyDictionary<string, string> Headers, byte[] Body);

/// <summary>Status 0 is a host that cannot be reached. Where the headers tell a longer "Content-Length" than the body has, the connection breaks.</summary>
public sealed record HostResponse(int Status, byte[] Body, IReadOnlyDictionary<string, string>? Headers = null)
{
    public static readonly HostResponse Unreachable = new(0, []), NotFound = new(404, []);

    public static HostResponse Ok(string text) => new(200, System.Text.Encoding.UTF8.GetBytes(text));
}

/// <summary>Web servers that this program plays itself: packaged pages, and everything in a test.</summary>
public static class WebHosts
{
    private static readonly Dictionary<string, Func<HostRequest, HostResponse?>> hosts = new(StringComparer.OrdinalIgnoreCase);

    static WebHosts() => Statics.Resetting += () =>
    {
        hosts.Clear();
        Fallback = null;
    };

    /// <summary>Answers for all hosts that nobody else plays. None: they are asked over the net.</summary>
    public static Func<HostRequest, HostResponse?>? Fallback { get; set; }

    /// <param name="host">Such as "creatives.example".</param>
    /// <param name="answer">Null never answers.</param>
    public static void Serve(string host, Func<HostRequest, HostResponse?> answer) => hosts[host] = answer;

    /// <summary>Answers with the files of a folder, and of nothing above it.</summary>
    public static void ServeFolder(string host, string folder)
    {
        var root = Path.GetFullPath(folder) + Path.DirectorySeparatorChar;
        Serve(host, call =>
        {
            var file = Path.GetFullPath(Path.Combine(root, Uri.UnescapeDataString(call.Address.AbsolutePath).TrimStart('/')));
            return file.StartsWith(root, StringComparison.Ordinal) && File.Exists(file) ? new HostResponse(200, File.ReadAllBytes(file)) : HostResponse.NotFound;
        });
    }

    internal static Func<HostRequest, HostResponse?>? Find(Uri address) => hosts.GetValueOrDefault(address.Host) ?? Fallback;
}
