using System.Globalization;
using System.Text.RegularExpressions;

namespace Engine;

/// <param name="Example">
/// The option with a valid value, such as "--speed 2". An option without a value, such as "--servers", is a switch.
/// </param>
/// <param name="Effect">What the example does, for the help and for error messages.</param>
/// <param name="Pattern">A regular expression for valid values. Ignores case.</param>
public sealed record CommandLineOption(string Example, string Effect, string Pattern = "")
{
    public const string Text = ".+", Number = "-?[0-9]{0,6}[.]?[0-9]{1,6}", PositiveNumber = "(?=.*[1-9])[0-9]{0,6}[.]?[0-9]{1,6}";

    public string Name { get; } = Example.Split(' ')[0];
    internal bool HasValue => Pattern.Length > 0;
    internal bool Accepts(string value) =>
        Regex.IsMatch(value, $"^({Pattern})$", RegexOptions.IgnoreCase | RegexOptions.CultureInvariant);
}

/// <summary>The arguments of a program: words, and options such as "--speed 2" or "--speed=2".</summary>
/// <remarks>If an option is given twice, the last value counts.</remarks>
public sealed class CommandLine
{
    private readonly CommandLineOption[] _options;
    private readonly Dictionary<string, string> _values = [];
    private readonly List<string> _words = [];
    private readonly HashSet<string> _names;

    public CommandLine(string[] arguments, params CommandLineOption[] options)
    {
        (_options, _names) = (options, [.. options.Select(static option => option.Name)]);
        for (int i = 0; i < arguments.Length; i++)
            if (!arguments[i].StartsWith('-')) _words.Add(arguments[i]);
            else if (arguments[i].Split('=', 2) is [var name, var value]) _values[name] = value;
            else
            {
                // The value may begin with a single dash, because it can be a negative number.
                bool isValueNext = i + 1 < arguments.Length && !arguments[i + 1].StartsWith("--", StringComparison.Ordinal);
                bool hasValue = isValueNext && FindOption(arguments[i]) is { HasValue: true };
                _values[arguments[i]] = hasValue ? arguments[++i] : "";
            }
    }

    /// <summary>The arguments that are not options.</summary>
    public IReadOnlyList<string> Words => _words;

    /// <summary>Returns whether an option is given.</summary>
    /// <remarks>From then on, <see cref="Check"/> accepts it, even if it is not in the list of options.</remarks>
    public bool Has(string option)
    {
        _names.Add(option);
        return _values.ContainsKey(option);
    }

    public string? Find(string option) => _values.GetValueOrDefault(option);
    public string Text(string option, string fallback) => Find(option) ?? fallback;
    public float Number(string option, float fallback) =>
        Find(option) is { } value ? float.Parse(value, CultureInfo.InvariantCulture) : fallback;
    /// <summary>Returns the numbers in a value such as "1280x720" or "2,0.5".</summary>
    public float[] Numbers(string option, string fallback)
    {
        var numbers = Text(option, fallback).Split(',', 'x', 'X');
        return [.. numbers.Select(static number => float.Parse(number, CultureInfo.InvariantCulture))];
    }

    /// <summary>
    /// Returns null if the program can start. If the user asks for help or has made a mistake, returns the text to
    /// print before the program ends.
    /// </summary>
    /// <param name="usage">The beginning of the help, which explains the <see cref="Words"/>.</param>
    /// <param name="mistake">Explains what is wrong with the <see cref="Words"/>. Null if they are right.</param>
    public (string Text, int ExitCode)? Check(string usage, string? mistake = null)
    {
        if (_values.Keys.Concat(_words).Any(static argument => argument is "--help" or "-h" or "-?" or "/?"))
        {
            int width = _options.Max(static option => option.Example.Length);
            var lines = _options.Select(option => $"\n  {option.Example.PadRight(width)}  {option.Effect}");
            return (usage + string.Concat(lines), 0);
        }
        mistake = FindMistake() ?? mistake;
        return mistake is null ? null : ($"{mistake} \"--help\" lists all options.", 1);
    }

    private string? FindMistake()
    {
        foreach (var (name, value) in _values)
            if (!_names.Contains(name)) return $"There is no option \"{name}\"{Spelling.Hint(name, _names)}.";
            else if (FindOption(name) is { } option && !option.Accepts(value))
                return $"{(value.Length == 0 ? $"\"{name}\" needs a value" : $"\"{name} {value}\" is not valid")}. For example, \"{option.Example}\" {option.Effect}.";
        if (_words.Find(static word => word.Contains('=')) is not { } pair) return null;
        var meant = FindOption("--" + pair.Split('=')[0]) ?? _options[0];
        return $"\"{pair}\" is not valid. Options are written like \"{meant.Example}\".";
    }

    private CommandLineOption? FindOption(string name) => Array.Find(_options, option => option.Name == name);
}
