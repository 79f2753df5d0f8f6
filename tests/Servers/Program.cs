// Plays the maker's servers for the games of this machine, and for nobody else, until its terminal is closed:
//   dotnet run --project tests/Servers                  then "./play servers=yes" joins them
//   ... -- country=DE                                   where they see the players
//   ... -- status=503 cut=5000 slow=200 forged=yes wronghashes=yes
//                                                       what goes wrong: each answer, after so many bytes, so many kilobytes a second, documents that
//                                                       somebody else has signed, a manifest that does not fit to its files
// "Documents" beside this file holds what the game is tuned by, "Content" what it can download, "Creatives" and "Pages" what it shows of the maker.
// A change counts from the next question on. What the servers themselves write lies in the user's data: see TrialServers.
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Threading;
using System.Threading.Tasks;
using Kestry.Configurations;
using Servers;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
var options = args.Where(argument => argument.Contains('=')).Select(argument => argument.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[1]);
int Number(string name) => int.Parse(options.GetValueOrDefault(name, "0"));

var servers = new MakersServers(options.GetValueOrDefault("source", SourceFolder()), TrialServers.Folder)
{
    Mischief = new Mischief { Status = Number("status"), Cut = options.ContainsKey("cut") ? Number("cut") : null }
};
servers.Configurations.Country = options.GetValueOrDefault("country", "FR");
servers.Content.ListsWrongHashes = options.ContainsKey("wronghashes");
if (options.ContainsKey("forged")) servers.Configurations.Spoil = signed => signed[..signed.IndexOf('\0')] + "\0" + Convert.ToBase64String(new byte[256]);
servers.Events.Received += (name, told) => Say($"event {name}");

int port = File.Exists(TrialServers.AddressFile) && Uri.TryCreate(File.ReadAllText(TrialServers.AddressFile).Trim(), UriKind.Absolute, out var last) ? last.Port : 0;
using var listener = new Listener(port, call =>
{
    var answer = servers.Answer(call);
    Say($"{call.Method} {call.Address.AbsolutePath} {answer.Status}");           // never the question itself: it may hold a player's private id
    return answer;
}) { Speed = Number("slow") };
SafeFile.Write(TrialServers.PublicKeyFile, servers.Key.ToXmlString(includePrivateParameters: false));
SafeFile.Write(TrialServers.AddressFile, listener.Address.AbsoluteUri);
Say($"the maker's servers answer at {listener.Address}: \"./play servers=yes\" joins them");
await Task.Delay(Timeout.Infinite);

static void Say(string line) => Console.Out.WriteLine(line);
static string SourceFolder([CallerFilePath] string file = "") => Path.GetDirectoryName(file)!;
