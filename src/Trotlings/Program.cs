using Desktop;
using Kestry.Vellox;
using Trotlings;

// Options: "diary=yes", and those of DesktopApp.
var game = new DesktopApp(args, typeof(Features).Assembly);
Features.Register();
if (game.Has("diary")) game.FrameEnded += new AutomationLog().Write;
game.Run();
