using System.Diagnostics;

namespace Desktop.Tests;

public sealed class ProgramTests
{
    /// <summary>
    /// The test starts the program in its build folder. One of the folders above it has content, but a packed program must only use content of its own.
    /// </summary>
    [Fact]
    public void Packed_program_without_its_content_asks_the_user_to_unpack_it()
    {
        var program = Path.Combine(AppContext.BaseDirectory, "Pairs");
        using var folder = new TestContent();
        var packed = Path.Combine(folder.Path, "runtimeconfig.json");
        File.WriteAllText(packed, File.ReadAllText(program + ".runtimeconfig.json").Replace("\"SharedFolders\":", "\"PackedFiles\": 1, \"NoRooms\":"));
        var start = new ProcessStartInfo(Environment.ProcessPath!, ["exec", "--runtimeconfig", packed, program + ".dll"]) { RedirectStandardError = true };
        foreach (var name in (string[])["DISPLAY", "PATH"]) start.Environment.Remove(name);     // otherwise a message box would open, and wait for a click
        start.Environment["LC_ALL"] = "en_US.UTF-8";
        using var process = Process.Start(start)!;
        Assert.Equal("Please unpack the whole folder first, then start Käthe's Pairs from there.\n", process.StandardError.ReadToEnd());
    }
}
