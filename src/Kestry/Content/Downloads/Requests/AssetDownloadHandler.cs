using System.Globalization;
using System.Threading;

namespace Kestry.Downloads;

/// <summary>
/// Writes an answer into a file of its own, to which the next exchange adds what is missing. Beside it stands which version it is a part of, so that
/// two never get joined. Nothing but content is written: what a server says of an error is no file.
/// </summary>
public sealed class AssetDownloadHandler : DownloadHandler
{
    private const string VersionEnding = ".version";

    private readonly Lock _turn = new();                     // pieces are written on another thread
    private readonly string _relativePath;
    private readonly long _longest;
    private WebRequest? _request;
    private FileStream? _file;
    private double _startTime;
    private long _contentLength, _previousBytesReceived, _bytesReceived;
    private bool _isComplete, _isClosed;

    /// <param name="longest">So many bytes it may have. What a server sends beyond them is not written, and ends the exchange.</param>
    public AssetDownloadHandler(string persistentDirectory, string relativePath, long longest)
    {
        (_relativePath, _longest) = (relativePath, longest);
        CompletedPath = Path.Combine(persistentDirectory, relativePath);
        WorkingPath = Path.Combine(persistentDirectory, AssetDirectory.WorkingFolder, relativePath);
    }

    public string CompletedPath { get; }
    public string WorkingPath { get; }
    private string VersionPath => WorkingPath + VersionEnding;

    public bool HasResumed { get; private set; }
    public bool CouldNotWrite { get; private set; }
    public bool IsTooLong { get; private set; }
    /// <summary>All of the file, or what was missing. "Nothing is missing" is as good, until somebody looks whether that is so.</summary>
    public bool IsExpected => IsContent || HasResumed && _request?.Status == 416;
    /// <summary>The server told where the file ends, and all up to there has come.</summary>
    public bool IsWhole => _isComplete && IsContent && _request!.ResponseHeaders.ContainsKey("Content-Length");
    /// <summary>What the answer says that the file's hash is. Empty when it tells something else, or nothing.</summary>
    public string Hash => Tag is { Length: 32 } tag && tag.All(char.IsAsciiHexDigitLower) ? tag : "";

    /// <summary>In kilobytes a second.</summary>
    public double EstimatedSpeed => _bytesReceived / ((Clock.UnscaledTime - _startTime) * 1024);

    protected override float? Progress => _isComplete ? 1 : _contentLength == 0 ? 0 : (float)((double)(_bytesReceived + _previousBytesReceived) / (_contentLength + _previousBytesReceived));

    private bool IsContent => _request?.Status is 200 or 206;
    // One that begins with "W/" vouches for the meaning, not for each byte.
    private string Tag => _request!.ResponseHeaders.GetValueOrDefault("ETag", "") is ['"', .. var tag, '"'] ? tag : "";

    /// <summary>Before it is sent. True when it asks only for what is missing: for that the file must have been here whole before.</summary>
    public bool PopulateRequestHeader(WebRequest webRequest)
    {
        ArgumentNullException.ThrowIfNull(webRequest);
        _request = webRequest;
        if (!CanResume(out var version))
        {
            Discard();
            return false;
        }
        _previousBytesReceived = new FileInfo(WorkingPath).Length;
        webRequest.SetHeader("Range", string.Create(CultureInfo.InvariantCulture, $"bytes={_previousBytesReceived}-"));
        webRequest.SetHeader("If-Range", $"\"{version}\"");
        return HasResumed = true;
    }

    private bool CanResume(out string version)
    {
        version = ReadVersion();
        return version.Length > 0 && File.Exists(WorkingPath) && ManifestManager.LocalManifest?.Contains(_relativePath) == true;
    }

    /// <summary>At a start: what was broken off and cannot go on would lie there for ever, unless somebody asks for just that file again.</summary>
    internal static void DiscardLeftovers(AssetDirectory content)
    {
        foreach (var file in content.GetFileListing(AssetDirectory.WorkingFolder, "*", recursive: true))
        {
            var path = Path.GetRelativePath(Path.Combine(content.Path, AssetDirectory.WorkingFolder), file).Replace('\\', '/');
            if (path.EndsWith(VersionEnding, StringComparison.Ordinal)) path = path[..^VersionEnding.Length];
            var part = new AssetDownloadHandler(content.Path, path, 0);
            if (AssetDownloader.Instance.GetRequest(path) is null && !part.CanResume(out _)) part.Discard();
        }
    }

    protected override void ReceiveContentLength(ulong length)
    {
        (_contentLength, _startTime) = ((long)length, Clock.UnscaledTime);
        if (_request!.Status == 200) (HasResumed, _previousBytesReceived) = (false, 0);          // it is another version by now, and comes whole
    }

    protected override void Store(byte[] chunk, int length)
    {
        lock (_turn)
            if (IsContent) Write(chunk.AsSpan(0, length));
    }

    protected override bool ReceiveData(byte[] chunk, int length)
    {
        _bytesReceived += length;
        return !CouldNotWrite && !IsTooLong;
    }

    protected override void CompleteContent()
    {
        lock (_turn)
        {
            if (IsContent) Write([]);                        // an empty file is one, too
            Close();
        }
        _isComplete = true;
    }

    public override void Dispose()
    {
        lock (_turn) Close();
        base.Dispose();
    }

    /// <summary>Before or after the exchange: nothing of it is left but what was put in its place.</summary>
    public void Discard()
    {
        try
        {
            foreach (var file in (string[])[WorkingPath, VersionPath])
                if (File.Exists(file)) File.Delete(file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"{WorkingPath} cannot be deleted: {e.Message}");
        }
    }

    private void Write(ReadOnlySpan<byte> bytes)
    {
        if (_isClosed || CouldNotWrite || IsTooLong) return;
        try
        {
            _file ??= Open();
            IsTooLong = _file.Position + bytes.Length > _longest;
            if (!IsTooLong) _file.Write(bytes);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            CouldNotWrite = true;
            Log.Warning($"{WorkingPath} cannot be written: {e.Message}");
        }
    }

    private FileStream Open()
    {
        Directory.CreateDirectory(Path.GetDirectoryName(WorkingPath)!);
        if (!HasResumed)
        {
            File.Delete(WorkingPath);
            File.WriteAllText(VersionPath, Tag);
        }
        return new FileStream(WorkingPath, FileMode.Append, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete, bufferSize: 0);
    }

    private void Close()
    {
        _isClosed = true;
        _file?.Dispose();
        _file = null;
    }

    private string ReadVersion()
    {
        try
        {
            return File.Exists(VersionPath) ? File.ReadAllText(VersionPath) : "";
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return "";                                       // then it begins anew
        }
    }
}
