using System.Text;
using System.Text.RegularExpressions;

namespace Desktop;

/// <summary>Writes the log to the user's folder, because a packaged program has no terminal.</summary>
/// <remarks>
/// All starts write to the same file, so the log of a crash is still there after the next ones. When the file is long,
/// the next start begins a new one, and also keeps the old one. The names of the user and the player are removed from
/// paths, so that parents can send the files to the publisher.
/// </remarks>
internal sealed class LogFile
{
    public const string Name = "Log.txt", PreviousName = "Log-previous.txt";

    /// <summary>In bytes. A longer file is replaced at the next start.</summary>
    private const int MaxLength = 1_000_000;
    /// <summary>
    /// In characters, for each start. Without it, errors that are logged in each frame would fill the disk, and later
    /// starts would replace the log of a crash.
    /// </summary>
    private const int MaxStartLength = MaxLength / 5;

    private readonly StringBuilder _unwritten = new();
    private string? _folder, _path;
    private int _length;

    /// <summary>Matches the user's name in a path.</summary>
    /// <remarks>On Windows, the home folder can have another name than the user.</remarks>
    private static Regex UserNames { get; } = FindUserNames();

    /// <summary>Opens the file, and writes the lines that were logged before this call.</summary>
    /// <remarks>Another instance of the program may be writing to the same file.</remarks>
    public void Open(string folder)
    {
        lock (_unwritten)
        {
            (_folder, _path) = (Path.TrimEndingDirectorySeparator(folder), Path.Combine(folder, Name));
            Try(() => SingleInstance.CreateFolder(folder));
            var file = new FileInfo(_path);
            if (file is { Exists: true, Length: > MaxLength })
                Try(() => file.MoveTo(Path.Combine(folder, PreviousName), overwrite: true));
            else if (file.Exists)
                _unwritten.Insert(0, '\n');                          // an empty line between two starts
            Flush();
        }
    }

    /// <summary>
    /// Adds a line with the time. If that fails, for example because the disk is full, the line is written together
    /// with the next one.
    /// </summary>
    /// <param name="isEnd">
    /// True if the line tells how the program ends. It is written even if the log is already too long.
    /// </param>
    public void Write(string line, bool isEnd = false)
    {
        lock (_unwritten)
        {
            bool wasTooLong = _length > MaxStartLength;
            if (wasTooLong && !isEnd) return;
            _unwritten.Append($"{Clock.UtcNow:u} {line}\n");
            _length += line.Length;
            if (!wasTooLong && _length > MaxStartLength)
                _unwritten.Append("The log is too long. Only the end of the program is still logged.\n");
            Flush();
        }
    }

    /// <summary>Writes an exception that ends the program.</summary>
    /// <remarks>This may happen before <see cref="Open"/> was called.</remarks>
    public void WriteCrash(object exception)
    {
        if (_path is null) Open(App.UserFolder);
        Write($"Unhandled exception: {exception}", isEnd: true);
        // No later line will repeat a failed attempt, for example because a virus scanner is just reading the file.
        lock (_unwritten)
            for (int tries = 1; _unwritten.Length > 0 && tries < 50; tries++, SafeFile.Pause()) Flush();
    }

    private void Flush()
    {
        if (_path is not null && Try(() => File.AppendAllText(_path, WithoutNames(_unwritten.ToString()))))
            _unwritten.Clear();
    }

    /// <summary>
    /// Removes the user's name, and the path of the player's folder, which parents often name after their child.
    /// </summary>
    private string WithoutNames(string text)
    {
        text = text.Replace(_folder!, "(player's folder)");
        text = text.Replace(AppContext.BaseDirectory, "(program's folder)/");
        return UserNames.Replace(text, "~");
    }

    /// <summary>Returns false if the file or the disk can't be used.</summary>
    private static bool Try(Action change)
    {
        try
        {
            change();
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    private static Regex FindUserNames()
    {
        var home = Path.TrimEndingDirectorySeparator(Environment.GetFolderPath(Environment.SpecialFolder.UserProfile));
        string[] names = [UserName, Path.GetFileName(home)];
        var patterns = names.Where(static name => name.Length > 0).Select(Regex.Escape).DefaultIfEmpty("(?!)");
        return new($@"(?<=[\\/])({string.Join('|', patterns)})(?![\w.-])", RegexOptions.IgnoreCase);
    }

    /// <summary>Empty if the system has no list of users, as in some sandboxes.</summary>
    private static string UserName
    {
        get
        {
            try
            {
                return Environment.UserName;
            }
            catch (IOException)
            {
                return "";
            }
        }
    }
}
