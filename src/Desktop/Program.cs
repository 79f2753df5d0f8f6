using System.Diagnostics;
using System.Globalization;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Desktop;
using Raylib_cs;

// "trotlings [scene] [level=Low] [size=1280x720] [diary=yes] [developer=CODE]": without a scene it begins where the game begins.
// For trials: "player=FOLDER" plays with the saved game of that folder, "servers=yes" joins the servers that tests/Servers plays on this machine,
// "fetch=PATH" then downloads a file of their content; "speed=2" lets the clock run twice as fast, "pictures=5" draws no more than that in a second.

// Stored numbers, signatures and keys depend on it.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;

var options = args.Where(argument => argument.Contains('=')).Select(argument => argument.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[1]);
float speed = float.Parse(options.GetValueOrDefault("speed", "1"));
int[] size = [.. options.GetValueOrDefault("size", "0x0").Split('x').Select(int.Parse)];

Log.Line += static (text, trace, kind) => Console.Error.WriteLine(kind is LogKind.Exception ? $"{kind}: {trace}" : $"{kind}: {text}");
Kestry.Vellox.Rooms.Open();
Kestry.StartHooks.Add();
FrameLoop.BecomeMainThread();
if (!Files.AreWhole) Notice.End(Notice.UnpackFirst);
Native.FindInContent();
if (options.TryGetValue("player", out var player)) App.UserFolder = Path.GetFullPath(player);
using var onlyCopy = OnlyCopy.Begin(App.UserFolder);
if (onlyCopy is null) return;
if (options.TryGetValue("developer", out var code)) Kestry.Debugging.Dashboard.DashboardActivator.Allow(code);
if (options.TryGetValue("level", out var level)) Quality.Set(Quality.Find(level));
SoundDecoder.PlugIn();

// Opening the window takes longest: the rest is got ready meanwhile.
var types = Task.Run(static () => KnownTypes.Add(Assembly.Load("Kestry"), Assembly.Load("Vellox")));
Scene.LoadAsync(args.FirstOrDefault(argument => !argument.Contains('=')) ?? "0");
using var loudspeaker = new Loudspeaker();
using var window = OpenWindow(size[0], size[1]);
if (options.TryGetValue("pictures", out var most)) window.MostPictures = float.Parse(most);
types.Wait();
if (options.ContainsKey("servers")) Kestry.Configurations.TrialServers.Join();
if (options.TryGetValue("fetch", out var wanted)) Kestry.Downloads.RefreshContentAction.Wanted = wanted;

var mouseAndKeys = new MouseAndKeys(window);
App.UrlOpener = static address => Process.Start(new ProcessStartInfo(address.AbsoluteUri) { UseShellExecute = true })?.Dispose();

// Who ends the program from outside is as welcome as who closes the window: all is saved.
bool isAskedToEnd = false;
PosixSignalRegistration[] signals = [.. ((PosixSignal[])[PosixSignal.SIGTERM, PosixSignal.SIGINT, PosixSignal.SIGHUP]).Select(signal => PosixSignalRegistration.Create(signal, asked =>
    asked.Cancel = isAskedToEnd = true))];
Window.TakenAway += App.SaveNow;

var diary = options.ContainsKey("diary") ? new Diary() : null;
while (!App.HasQuit)
{
    float seconds = window.WaitForFrame();
    mouseAndKeys.Tell();
    if (isAskedToEnd || Raylib.WindowShouldClose()) App.Quit();
    if (onlyCopy.IsCalled()) Window.ComeForward();
    bool wasHidden = App.IsPaused;
    App.Follow(!Raylib.IsWindowMinimized(), Raylib.IsWindowFocused());
    if (wasHidden && App.IsPaused && !App.IsQuitting) continue;              // nothing happens where nobody sees it
    if (Input.KeyPressed(Key.F11)) Window.ToggleFullScreen();
    FrameLoop.Step(seconds * speed);
    diary?.Write();
}
foreach (var signal in signals) signal.Dispose();

static Window OpenWindow(int width, int height)
{
    try
    {
        return new(width, height, App.ProductName);
    }
    catch (NotSupportedException e)
    {
        Console.Error.WriteLine(e.Message);                  // there is no screen that could show it
        Environment.Exit(1);
        throw;
    }
}
