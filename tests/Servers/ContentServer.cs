using System.Globalization;
using System.Text;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>
/// Serves the content that the game can download: the files of several folders, and "Manifest.json", which lists them.
/// All versions of the game get the same files.
/// </summary>
public sealed class ContentServer(params IEnumerable<string> folders)
{
    private readonly FileServer _files = new(folders);

    /// <summary>Lists wrong hashes in the manifest, so that downloaded files do not match it.</summary>
    public bool ListsWrongHashes { get; set; }

    /// <param name="path">In the form "VERSION/dev/PATH".</param>
    public HostResponse Answer(HostRequest request, string path)
    {
        if (path.Split('/', 3) is not [_, "dev", var file]) return HostResponse.NotFound;
        if (file != "Manifest.json") return _files.Answer(request, file);
        return ServedFile.Of(Encoding.ASCII.GetBytes(List()), "application/json").Answer(request);
    }

    private string List()
    {
        var files = _files.List().ToDictionary(static file => file.Path, file => Describe(file.Hash, file.Changed));
        return KestryJson.JSONEncode(files, humanReadable: true, sortKeysAlphabetically: true)!;
    }

    private object? Describe(string hash, DateTime changed) => new Dictionary<string, string>
    {
        ["hash"] = ListsWrongHashes ? new string('0', hash.Length) : hash,
        ["date"] = changed.ToString("s", CultureInfo.InvariantCulture)
    };
}
