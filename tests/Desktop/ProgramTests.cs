using System.Diagnostics;

namespace Desktop.Tests;

public sealed class ProgramTests
{
    /// <summary>Here it lies below a folder with content, as it does where it is built.</summary>
    [Fact]
    public void A_packed_program_without_its_folder_says_what_helps_whatever_lies_above()
    {
        var program = Path.Combine(AppContext.BaseDirectory, "Pairs");
        using var folder = new TestContent();
        var packed = Path.Combine(folder.Path, "runtimeconfig.json");
        File.WriteAllText(packed, File.ReadAllText(program + ".runtimeconfig.json").Replace("\"SharedFolders\":", "\"PackedFiles\": 1, \"NoRooms\":"));
        var start = new ProcessStartInfo(Environment.ProcessPath!, ["exec", "--runtimeconfig", packed, program + ".dll"]) { RedirectStandardError = true };
        foreach (var name in (string[])["DISPLAY", "PATH"]) start.Environment.Remove(name);              // nobody should have to click a message away
        start.Environment["LC_ALL"] = "en_US.UTF-8";
        using var alone = Process.Start(start)!;
        Assert.Equal("Please unpack the whole folder first, then start Käthe's Pairs from there.\n", alone.StandardError.ReadToEnd());
    }
}
