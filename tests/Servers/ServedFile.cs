using System.Net.Http.Headers;
using System.Security.Cryptography;

namespace Servers;

/// <summary>A file that clients can request completely or in part.</summary>
/// <param name="Hash">The MD5 hash of the content, also used as the entity tag.</param>
/// <param name="Read">
/// Returns part of the content. Its arguments are the start position and the number of bytes.
/// </param>
public sealed record ServedFile(long Length, string Hash, string ContentType, Func<long, long, byte[]> Read)
{
    public static ServedFile Of(byte[] content, string contentType)
    {
        var hash = Convert.ToHexStringLower(MD5.HashData(content));
        return new(content.Length, hash, contentType, ReadPart);

        byte[] ReadPart(long begin, long length) => content.AsSpan((int)begin, (int)length).ToArray();
    }

    public HostResponse Answer(HostRequest request)
    {
        if (request.Method is not ("GET" or "HEAD")) return new HostResponse(405, []);
        var tag = $"\"{Hash}\"";
        var headers = new Dictionary<string, string> { ["Accept-Ranges"] = "bytes", ["ETag"] = tag, ["Content-Type"] = ContentType };
        var (status, begin, end) = (200, 0L, Length);
        // A client that already has part of an older version receives the whole new version.
        if (ParseRange(request) is { } part && request.Headers.GetValueOrDefault("If-Range", tag) == tag)
        {
            if (part.From is { } from)
            {
                begin = from;
                end = Math.Min(part.To + 1 ?? Length, Length);
            }
            else begin = Math.Max(0, Length - part.To!.Value);
            if (begin < end) (status, headers["Content-Range"]) = (206, $"bytes {begin}-{end - 1}/{Length}");
            else (status, begin, end, headers["Content-Range"]) = (416, 0, 0, $"bytes */{Length}");
        }
        headers["Content-Length"] = $"{end - begin}";
        return new HostResponse(status, request.Method == "HEAD" ? [] : Read(begin, end - begin), headers);
    }

    private static RangeItemHeaderValue? ParseRange(HostRequest request)
    {
        if (!request.Headers.TryGetValue("Range", out var text)) return null;
        if (!RangeHeaderValue.TryParse(text, out var range)) return null;
        return range is { Unit: "bytes", Ranges: { Count: 1 } parts } ? parts.First() : null;
    }
}
