using Desktop;
using Kestry.Vellox;
using Trotlings;

// "trotlings [diary=yes]", and all that DesktopApp knows.
var game = new DesktopApp(args, typeof(Features).Assembly);
Features.Register();
if (game.Has("diary")) game.FrameEnded += new AutomationLog().Write;
game.Run();
