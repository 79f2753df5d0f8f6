using Desktop;
using Kestry.Vellox;
using Trotlings;

// Command-line options: "--diary" writes each change on the screen to the standard output. "--help" lists all others.
var game = new DesktopApp(args, typeof(Features).Assembly);
Features.Register();
if (game.Has("--diary")) game.FrameEnded += new AutomationLog().Write;
game.Run();
