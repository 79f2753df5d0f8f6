// Draws anything of the content to a picture, in the game's own light:
//   dotnet run --project tests/Gallery -- Models/Tansy tansy.png             a model or template, beside Tansy
//   dotnet run --project tests/Gallery -- art/places/beach.json beach.png    a list of placed models
//   dotnet run --project tests/Gallery -- SaltmereBay town.png               a scene
// More: at=X,Z looks at another spot of the ground, far=16 from how far, heading=0, pitch=36, size=1280x720, level=High, clip=Walk, time=0.3
using System.Globalization;
using Gallery;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
Log.Line += (text, _, kind) =>
{
    if (kind != LogKind.Info) Console.Error.WriteLine($"{kind}: {text}");
};
var options = args.Skip(2).Select(option => option.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[^1]);
Picture.Take(args[0], args[1], options);
