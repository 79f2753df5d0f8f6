using System.Diagnostics;
using System.IO.Compression;

namespace Playthrough.Tests;

/// <summary>
/// Publishes the game, and starts it as a family does: from the unpacked archive, which must contain everything that
/// the game needs.
/// </summary>
public sealed class PackageTests : IDisposable
{
    private readonly string _userFolder = GameProcess.CreatePlayerFolder();
    private readonly string _folder = Directory.CreateTempSubdirectory("package-").FullName;

    public void Dispose()
    {
        Directory.Delete(_userFolder, true);
        Directory.Delete(_folder, true);
    }

    [Fact]
    public void Game_can_be_played_from_the_published_archive()
    {
        var project = Path.Combine(GameProcess.FindRoot(), "src", "Trotlings");
        // The lock is the one of ./play, which builds the same project.
        var lockFolder = Directory.CreateDirectory(Path.Combine(project, "bin", "game")).FullName;
        using (var publishing = Process.Start("flock", ["-o", lockFolder, "dotnet", "publish", project, "-c", "Release", "-r", "linux-x64", "--self-contained", "-v", "quiet", $"-p:Out={_folder}/"]))
        {
            publishing.WaitForExit();
            Assert.Equal(0, publishing.ExitCode);
        }
        var unpacked = Path.Combine(_folder, "unpacked");
        ZipFile.ExtractToDirectory(Path.Combine(_folder, $"{App.ProductName} for Linux.zip"), unpacked);
        Directory.Delete(Path.Combine(_folder, $"{App.ProductName} for Linux"), true);
        Assert.True(File.Exists(Path.Combine(unpacked, "Avertissement.txt")));      // required by French law
        var program = Path.Combine(unpacked, App.ProductName, "trotlings");
        using var game = new GameProcess(_userFolder, hasTouchScreen: false, program, []);
        game.EnterTown();
        game.CheckForErrors();
    }
}
