using System.Globalization;

namespace Gallery;

/// <summary>Options from the command line, each in the form "name=value" or just "name".</summary>
internal sealed class CommandLineOptions(IEnumerable<string> arguments)
{
    private readonly Dictionary<string, string> values = arguments.Select(argument => argument.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[^1]);

    public bool Has(string name) => values.ContainsKey(name);
    public string Text(string name, string fallback) => values.GetValueOrDefault(name, fallback);
    public float Number(string name, float fallback) => Has(name) ? float.Parse(values[name], CultureInfo.InvariantCulture) : fallback;
    public float[] Numbers(string name, string fallback) => [.. Text(name, fallback).Split(',', 'x').Select(n => float.Parse(n, CultureInfo.InvariantCulture))];
}
