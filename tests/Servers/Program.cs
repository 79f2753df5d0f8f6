// Simulates the publisher's servers for games on this machine, until you close the terminal. Start it with "--help" for
// its options.
// Next to this file, "Documents" contains the remote configuration, "Content" the downloadable content, "Creatives" the
// advertising and "Pages" the websites of the publisher. Changes apply from the next request. The servers store their
// own data in the user's data folder: see DevelopmentServers.
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Threading;
using System.Threading.Tasks;
using Kestry.Configurations;
using Servers;

const string usage = """
    Simulates the publisher's servers. Start the game with "./play --servers" to connect it. Arguments:
      restore FROM TO     simulates restoring a backup on a new device: copies the IDs of the player who was started with
                          "--save-folder FROM" to the empty folder TO
    Options:
    """;
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
var options = new CommandLine(args,
    new("--country DE", "sets the country that the servers report for all players", "[a-z]{2}"),
    new("--source src/Hello/servers", "prefers the files in this folder to those with the same path in tests/Servers", CommandLineOption.Text),
    new("--status 503", "answers all requests with this HTTP status", "[1-5][0-9]{2}"),
    new("--cut 5000", "disconnects after 5000 bytes of each response", "[0-9]{1,9}"),
    new("--slow 200", "limits the speed to 200 kilobytes per second", "[1-9][0-9]{0,6}"),
    new("--forged", "sends invalid signatures"),
    new("--wrong-hashes", "lists wrong hashes in the manifest of the content"));
bool areWordsValid = options.Words is [] or ["restore", _, _];
var mistake = areWordsValid ? null : $"\"{string.Join(' ', options.Words)}\" is not valid. Write \"restore FROM TO\", or only options.";
if (options.Check(usage, mistake) is var (text, exitCode))
{
    (exitCode == 0 ? Console.Out : Console.Error).WriteLine(text);
    return exitCode;
}
if (options.Words is ["restore", var from, var to])
{
    FrameLoop.BecomeMainThread();
    int count = Backup.Restore(from, to);
    Print(count > 0 ? $"Copied {count} IDs. Start the game with \"--servers --save-folder {to}\" to load the cloud save" : $"Nothing was copied: {from} contains no IDs, or {to} is not empty");
    return count > 0 ? 0 : 1;
}

var source = options.Find("--source");
if (source is not null && !Directory.Exists(source))
{
    Print($"Folder {Path.GetFullPath(source)} not found");
    return 1;
}
var servers = new PublisherServers(source is null ? [SourceFolder()] : [source, SourceFolder()])
{
    Faults = new FaultInjection { Status = (int)options.Number("--status", 0), MaxResponseLength = options.Has("--cut") ? (int)options.Number("--cut", 0) : null }
};
servers.Configurations.Country = options.Text("--country", "FR").ToUpperInvariant();
servers.Content.ListsWrongHashes = options.Has("--wrong-hashes");
servers.HasInvalidSignatures = options.Has("--forged");
servers.Events.Received += (name, _) => Print($"event {name}");

using var listener = servers.Open((int)options.Number("--slow", 0), PrintResponse);
Print($"The servers are running at {listener.Address}. Connect the game with \"./play --servers\", or start any other app with \"--servers\"");
await Task.Delay(Timeout.Infinite);
return 0;

static void Print(string line) => Console.Out.WriteLine(line);
// Only prints the path: the query can contain a player's private ID.
static void PrintResponse(HostRequest request, HostResponse response) =>
    Print($"{request.Method} {request.Address.AbsolutePath} {response.Status}");
static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
