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
        return file == "Manifest.json" ? ServedFile.Of(Encoding.ASCII.GetBytes(List()), "application/json").Answer(request) : _files.Answer(request, file);
    }

    private string List() => KestryJson.JSONEncode(_files.List().ToDictionary(static file => file.Path, file => (object?)new Dictionary<string, string>
    {
        ["hash"] = ListsWrongHashes ? new string('0', file.Hash.Length) : file.Hash, ["date"] = file.Changed.ToString("s", CultureInfo.InvariantCulture)
    }), humanReadable: true, sortKeysAlphabetically: true)!;
}
