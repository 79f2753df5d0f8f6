// Simulates the publisher's servers for games on this machine, until you close the terminal:
//   dotnet run --project tests/Servers                  start the game with "./play servers=yes" to connect it
//   ... -- country=DE                                   the country that the servers report for all players
//   ... -- status=503 cut=5000 slow=200 forged=yes wronghashes=yes
//                                                       simulated faults: an HTTP status for all responses, disconnecting after 5000 bytes, a speed of
//                                                       200 kilobytes per second, invalid signatures, and wrong hashes in the manifest
//   ... -- source=FOLDER                                uses the files in FOLDER in place of those with the same path next to this file
//   dotnet run --project tests/Servers -- restore FROM TO
//                                                       simulates restoring a backup on a new device: copies the IDs of the player who was started with
//                                                       "player=FROM" to the empty folder TO
// Next to this file, "Documents" contains the remote configuration, "Content" the downloadable content, "Creatives" the advertising and "Pages" the
// websites of the publisher. Changes apply from the next request. The servers store their own data in the user's data folder: see DevelopmentServers.
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Threading;
using System.Threading.Tasks;
using Kestry.Configurations;
using Servers;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args is ["restore", var from, var to])
{
    FrameLoop.BecomeMainThread();
    int count = Backup.Restore(from, to);
    Print(count > 0 ? $"Copied {count} IDs. Start the game with \"servers=yes player={to}\" to load the cloud save" : $"Nothing was copied: {from} contains no IDs, or {to} is not empty");
    return count > 0 ? 0 : 1;
}

var options = args.Where(argument => argument.Contains('=')).Select(argument => argument.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[1]);
int GetNumber(string name) => int.Parse(options.GetValueOrDefault(name, "0"));

if (options.TryGetValue("source", out var source) && !Directory.Exists(source))
{
    Print($"Folder {Path.GetFullPath(source)} not found");
    return 1;
}
var servers = new PublisherServers(source is null ? [SourceFolder()] : [source, SourceFolder()])
{
    Faults = new FaultInjection { Status = GetNumber("status"), MaxResponseLength = options.ContainsKey("cut") ? GetNumber("cut") : null }
};
servers.Configurations.Country = options.GetValueOrDefault("country", "FR");
servers.Content.ListsWrongHashes = options.ContainsKey("wronghashes");
servers.HasInvalidSignatures = options.ContainsKey("forged");
servers.Events.Received += (name, _) => Print($"event {name}");

// Only log the path: the query can contain a player's private ID.
using var listener = servers.Open(GetNumber("slow"), static (request, response) => Print($"{request.Method} {request.Address.AbsolutePath} {response.Status}"));
Print($"The servers are running at {listener.Address}. Connect the game with \"./play servers=yes\", or start any other app with \"servers=yes\"");
await Task.Delay(Timeout.Infinite);
return 0;

static void Print(string line) => Console.Out.WriteLine(line);
static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
