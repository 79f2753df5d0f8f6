namespace Kestry.Downloads;

/// <summary>
/// The headers that are sent with a request to the content server. By default, these are the cookies from
/// <see cref="AssetDownloaderConfiguration"/>.
/// </summary>
public sealed class AssetDownloadRequestHeaders
{
    private const string Cookie = "Cookie";

    private readonly Dictionary<string, List<string>> _headers = [];

    public AssetDownloadRequestHeaders()
    {
        foreach (var pair in AssetDownloaderConfiguration.Instance?.SignedCookiePairs ?? []) Add(Cookie, pair);
    }

    public void Add(string name, string value)
    {
        if (!_headers.TryGetValue(name, out var values)) _headers[name] = values = [];
        if (!values.Contains(value)) values.Add(value);
    }

    public void Remove(string name) => _headers.Remove(name);

    public void Remove(string name, string value)
    {
        if (_headers.TryGetValue(name, out var values) && values.Remove(value) && values.Count == 0)
            _headers.Remove(name);
    }

    public void Clear() => _headers.Clear();

    public Dictionary<string, string> Headers => GetHeaders();
    public Dictionary<string, string> GetHeaders() =>
        _headers.ToDictionary(static header => header.Key, static header => Join(header.Key, header.Value));

    private static string Join(string name, List<string> values) => string.Join(name == Cookie ? ';' : ',', values);
}

/// <summary>Headers of a response, despite the name.</summary>
public enum RequestHeader
{
    AcceptRanges = 0,
    CacheControl = 1,
    Connection = 2,
    ContentLength = 3,
    ContentType = 4,
    Date = 5,
    ETag = 6,
    LastModified = 7,
    Server = 8,
    Via = 9,
    XAmzCfId = 10,
    XCache = 11
}

public static class RequestHeaderHelper
{
    private static readonly string[] s_names =
        ["Accept-Ranges", "Cache-Control", "Connection", "Content-Length", "Content-Type", "Date", "ETag", "Last-Modified", "Server", "Via", "X-Amz-Cf-Id", "X-Cache"];

    public static string EnumToString(RequestHeader header) => s_names.ElementAtOrDefault((int)header) ?? "";
}
