using Kestry.Configurations;
using Kestry.Settings;

namespace Desktop.Tests;

public sealed class CreditsTests
{
    [Fact]
    public void Credits_name_all_libraries_that_the_game_uses()
    {
        using var play = new Play();
        var credits = DynamicConfiguration.Create<CreditsConfiguration>();
        credits.Load();
        Type[] types = [typeof(Objects), typeof(CreditsConfiguration), typeof(DesktopApp)];
        var assemblies = types.Select(static type => type.Assembly).ToList();
        var ownNames = assemblies.Select(static assembly => assembly.GetName().Name!);
        var libraries = assemblies.SelectMany(static assembly => assembly.GetReferencedAssemblies())
            .Select(static library => library.Name!.Split('.')[0])
            .Distinct()
            .Except([.. ownNames, "System", "Microsoft", "netstandard"])
            .ToList();
        Assert.Contains("NVorbis", libraries);
        Assert.All(libraries, library => Assert.Contains(library, credits.Content));
    }
}
