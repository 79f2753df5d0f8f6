// Plays the maker's servers for the games of this machine, and for nobody else, until its terminal is closed:
//   dotnet run --project tests/Servers                  then "./play servers=yes" joins them
//   ... -- country=DE                                   where they see the players
//   ... -- status=503 cut=5000 slow=200 forged=yes wronghashes=yes
//                                                       what goes wrong: each answer, after so many bytes, so many kilobytes a second, documents that
//                                                       somebody else has signed, a manifest that does not fit to its files
//   ... -- source=FOLDER                                what FOLDER has of its own; the rest is as beside this file
//   dotnet run --project tests/Servers -- restore FROM TO
//                                                       lets who has played with "player=FROM" come back in the empty folder TO, as after a device's backup
// "Documents" beside this file holds what the game is tuned by, "Content" what it can download, "Creatives" and "Pages" what it shows of the maker.
// A change counts from the next question on. What the servers themselves write lies in the user's data: see DevelopmentServers.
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
    Say(count > 0 ? $"{count} ids are copied: whatever is started with \"servers=yes player={to}\" finds the rest" : $"nothing is copied: {from} has no ids, or {to} is not empty");
    return count > 0 ? 0 : 1;
}

var options = args.Where(argument => argument.Contains('=')).Select(argument => argument.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[1]);
int Number(string name) => int.Parse(options.GetValueOrDefault(name, "0"));

if (options.TryGetValue("source", out var own) && !Directory.Exists(own))
{
    Say($"there is no folder {Path.GetFullPath(own)}");
    return 1;
}
var servers = new PublisherServers(own is null ? [SourceFolder()] : [own, SourceFolder()])
{
    Mischief = new FaultInjection { Status = Number("status"), Cut = options.ContainsKey("cut") ? Number("cut") : null }
};
servers.Configurations.Country = options.GetValueOrDefault("country", "FR");
servers.Content.ListsWrongHashes = options.ContainsKey("wronghashes");
servers.Forges = options.ContainsKey("forged");
servers.Events.Received += (name, told) => Say($"event {name}");

// Never the question itself: it may hold a player's private id.
using var listener = servers.Open(Number("slow"), static (call, answer) => Say($"{call.Method} {call.Address.AbsolutePath} {answer.Status}"));
Say($"the maker's servers answer at {listener.Address}: \"./play servers=yes\" joins them, and so does any app that is started with \"servers=yes\"");
await Task.Delay(Timeout.Infinite);
return 0;

static void Say(string line) => Console.Out.WriteLine(line);
static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
