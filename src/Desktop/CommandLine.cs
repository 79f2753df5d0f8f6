namespace Desktop;

/// <summary>The arguments of the program: the name of the scene to start with, and options such as "level=Low".</summary>
internal sealed class CommandLine
{
    private static readonly (string Example, string Effect)[] documented =
    [
        ("level=Low", "sets the graphics quality: Low, Medium or High"),
        ("size=1280x720", "sets the window size"),
        ("player=FOLDER", "keeps the save data in this folder"),
        ("developer=12345", "enables the developer panel with this five-digit access code"),
        ("speed=2", "doubles the speed"),
        ("pictures=30", "limits the frame rate to 30 per second"),
        ("servers=yes", "connects to the servers that tests/Servers runs on this machine"),
        ("fetch=PATH", "downloads one file from these servers")
    ];

    private readonly string[] words;
    private readonly Dictionary<string, string> options;
    private readonly HashSet<string> known = [.. documented.Select(static option => option.Example.Split('=')[0])];

    public CommandLine(string[] arguments)
    {
        words = [.. arguments.Where(static argument => !argument.Contains('='))];
        options = arguments.Where(static argument => argument.Contains('=')).Select(static argument => argument.Split('=', 2)).ToDictionary(static pair => pair[0], static pair => pair[1]);
    }

    /// <summary>The scene to start with. "0", the first scene of the app, if none is given.</summary>
    public string Scene => words.FirstOrDefault("0");

    /// <summary>Returns the value of an option, or null if it isn't given. From then on, <see cref="Check"/> accepts this option.</summary>
    public string? Find(string option)
    {
        known.Add(option);
        return options.GetValueOrDefault(option);
    }

    /// <summary>Lists the options and ends the program if the command line contains "--help" or an unknown argument.</summary>
    public void Check()
    {
        var help = "Arguments: the name of the scene to start with, and any of these options:" + string.Concat(documented.Select(static option => $"\n  {option.Example,-17} {option.Effect}"));
        if (words.Any(static word => word is "--help" or "-h" or "/?")) ShowAndExit(help, Console.Out, 0);
        if (FindMistake() is { } mistake) ShowAndExit($"{mistake}\n{help}", Console.Error, 1);
    }

    private string? FindMistake()
    {
        if (options.Keys.FirstOrDefault(option => !known.Contains(option)) is { } unknown) return $"There is no option \"{unknown}\"{Spelling.Hint(unknown, known)}.";
        if (Find("level") is { } level && Quality.Find(level) < 0) return $"There is no level \"{level}\"{Spelling.Hint(level, Quality.Names)}.";
        return words.FirstOrDefault(static word => Scenes.Find(ContentResolver.App, word) is null) is { } missing ? $"There is no scene \"{missing}\"{Scenes.Hint(missing)}." : null;
    }

    private static void ShowAndExit(string text, TextWriter terminal, int exitCode)
    {
        if (Files.ArePacked) StartupError.Show(text, text);     // players start the program without a terminal
        else terminal.WriteLine(text);
        Environment.Exit(exitCode);
    }
}
