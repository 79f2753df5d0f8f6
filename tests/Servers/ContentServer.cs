using System.Globalization;
using System.Text;
using Kestry.Serialization.Json;

namespace Servers;

/// <summary>
/// What the game can download: the files of some folders, the same for each version of the game, and "Manifest.json", which lists them.
/// </summary>
public sealed class ContentServer(params IEnumerable<string> folders)
{
    private readonly FileServer files = new(folders);

    /// <summary>The list then has other hashes than the files.</summary>
    public bool ListsWrongHashes { get; set; }

    /// <param name="path">"VERSION/dev/PATH".</param>
    public HostResponse Answer(HostRequest call, string path)
    {
        if (path.Split('/', 3) is not [_, "dev", var file]) return HostResponse.NotFound;
        return file == "Manifest.json" ? ServedFile.Of(Encoding.ASCII.GetBytes(List()), "application/json").Answer(call) : files.Answer(call, file);
    }

    private string List() => KestryJson.JSONEncode(files.List().ToDictionary(static file => file.Path, file => (object?)new Dictionary<string, string>
    {
        ["hash"] = ListsWrongHashes ? new string('0', file.Hash.Length) : file.Hash, ["date"] = file.Changed.ToString("s", CultureInfo.InvariantCulture)
    }), humanReadable: true, sortKeysAlphabetically: true)!;
}
