using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Desktop.Tests;

public sealed class LogFileTests : IDisposable
{
    private readonly TestContent _folder = new();

    public void Dispose() => _folder.Dispose();

    /// <summary>Returns a log without the times at the beginning of its lines.</summary>
    private string Read(string name)
    {
        var log = File.ReadAllText(Path.Combine(_folder.Path, name));
        return Regex.Replace(log, @"^\d{4}-\d\d-\d\d \d\d:\d\d:\d\dZ ", "", RegexOptions.Multiline);
    }

    /// <summary>Families often start the program several times after a crash before they send its log.</summary>
    [Fact]
    public void Log_keeps_earlier_starts_until_it_is_long()
    {
        foreach (var start in (string[])["first", "second", "third"])
        {
            var log = new LogFile();
            log.Write(start + " early");
            // A crash at the first start may happen before this folder exists.
            log.Open(Path.Combine(_folder.Path, "new"));
            log.Write(start + " late");
            if (start == "second") log.Write(new('x', 1_000_000));
        }
        Assert.Equal("third early\nthird late\n", Read("new/" + LogFile.Name));
        Assert.StartsWith("first early\nfirst late\n\nsecond early\nsecond late\nxxx", Read("new/" + LogFile.PreviousName));
    }

    [Fact]
    public void Log_of_a_crash_is_kept_if_the_next_four_starts_log_many_errors()
    {
        for (int start = 0; start < 5; start++)
        {
            var log = new LogFile();
            log.Open(_folder.Path);
            if (start == 0) log.WriteCrash(new InvalidOperationException("the crash"));
            else for (int i = 0; i < 200; i++) log.Write(new('x', 10_000));
        }
        Assert.Contains("the crash", string.Concat(Directory.GetFiles(_folder.Path).Select(File.ReadAllText)));
    }

    [Fact]
    public void Log_lines_are_written_later_if_the_disk_was_full()
    {
        var log = new LogFile();
        log.Open(_folder.Path);
        var file = Path.Combine(_folder.Path, LogFile.Name);
        File.Delete(file);
        File.CreateSymbolicLink(file, "/dev/full");
        log.Write("no space");
        File.Delete(file);
        log.Write("space");
        Assert.Equal("no space\nspace\n", Read(LogFile.Name));
    }

    [Fact]
    public void Crash_is_logged_although_another_program_has_locked_the_file()
    {
        var log = new LogFile();
        log.Open(_folder.Path);
        var file = Path.Combine(_folder.Path, LogFile.Name);
        var scanner = new FileStream(file, FileMode.OpenOrCreate, FileAccess.Read, FileShare.None);
        const int never = System.Threading.Timeout.Infinite;
        using var end = new System.Threading.Timer(_ => scanner.Dispose(), null, dueTime: 200, period: never);
        log.WriteCrash(new InvalidOperationException("the crash"));
        Assert.EndsWith("the crash\n", Read(LogFile.Name));
    }

    [Fact]
    public void Error_in_each_frame_does_not_fill_the_disk_and_a_later_crash_is_still_logged()
    {
        var log = new LogFile();
        log.Open(_folder.Path);
        for (int i = 0; i < 200; i++) log.Write(new('x', 10_000));
        log.WriteCrash(new InvalidOperationException("the crash"));
        Assert.InRange(new FileInfo(Path.Combine(_folder.Path, LogFile.Name)).Length, 200_000, 220_000);
        Assert.Matches("xxx\nThe log is too long[^\n]+\n[^\n]+the crash\n$", Read(LogFile.Name));
    }

    [Theory]
    [InlineData("/home/{0}/.local/share cannot be written", "/home/~/.local/share cannot be written")]
    [InlineData(@"C:\Users\{0}\Trotlings\Playing", @"C:\Users\~\Trotlings\Playing")]
    [InlineData("/media/{0}", "/media/~")]
    [InlineData("{1}/files/Gifts.json cannot be written", "(player's folder)/files/Gifts.json cannot be written")]
    [InlineData("Access to the path '{1}' is denied", "Access to the path '(player's folder)' is denied")]
    [InlineData("{2}content/beach/Models/Hut.glb is missing", "(program's folder)/content/beach/Models/Hut.glb is missing")]
    [InlineData("no path to {0}, /{0}2 and /games/{0}.txt", "no path to {0}, /{0}2 and /games/{0}.txt")]
    public void Names_of_the_user_and_the_player_are_removed_from_paths(string line, string expected)
    {
        var anna = Path.Combine(_folder.Path, "Anna");
        var log = new LogFile();
        log.Write(string.Format(line, Environment.UserName, anna, AppContext.BaseDirectory));
        // Some shortcuts name the folder with a slash at its end.
        log.Open(anna + "/");
        Assert.Equal(string.Format(expected, Environment.UserName) + "\n", Read("Anna/" + LogFile.Name));
    }

    /// <summary>An invalid number in its configuration is the simplest way to crash a program from outside.</summary>
    [Fact]
    public void Crash_is_logged_with_line_numbers_and_without_the_path_of_the_build()
    {
        var program = Path.Combine(AppContext.BaseDirectory, "Pairs");
        _folder.Write("runtimeconfig.json", File.ReadAllText(program + ".runtimeconfig.json").Replace("\"SharedFolders\":", "\"PackedFiles\": \"many\", \"SharedFolders\":"));
        using var app = Process.Start(new ProcessStartInfo("dotnet", ["exec", "--runtimeconfig", Path.Combine(_folder.Path, "runtimeconfig.json"), program + ".dll"])
        {
            Environment = { ["XDG_DATA_HOME"] = _folder.Path, ["DOTNET_DbgEnableMiniDump"] = "0" }, RedirectStandardError = true
        })!;
        app.StandardError.ReadToEnd();
        app.WaitForExit();
        var log = Read("Käthe's Pairs/" + LogFile.Name);
        Assert.Matches(@"^Käthe's Pairs [\d.]+, [^\n]+\n(.+\n)*Unhandled exception: System\.FormatException: [^\n]+\n(.+\n)*.+ in src/Desktop/DesktopApp\.cs:line \d+\n", log);
    }
}
