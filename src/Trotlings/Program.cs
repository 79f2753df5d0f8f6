using Desktop;
using Kestry.Vellox;
using Trotlings;

// "trotlings [diary=yes]", and all that DesktopApp knows.
var game = new DesktopApp(args, typeof(Rooms).Assembly);
Rooms.Open();
if (game.Has("diary")) game.FrameEnded += new Diary().Write;
game.Run();
