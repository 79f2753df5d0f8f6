using System.Globalization;

namespace Gallery;

/// <summary>What was asked for as "name=value".</summary>
internal sealed class CommandLineOptions(IEnumerable<string> given)
{
    private readonly Dictionary<string, string> all = given.Select(wish => wish.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[^1]);

    public bool Has(string name) => all.ContainsKey(name);
    public string Text(string name, string otherwise) => all.GetValueOrDefault(name, otherwise);
    public float Number(string name, float otherwise) => Has(name) ? float.Parse(all[name], CultureInfo.InvariantCulture) : otherwise;
    public float[] Numbers(string name, string otherwise) => [.. Text(name, otherwise).Split(',', 'x').Select(n => float.Parse(n, CultureInfo.InvariantCulture))];
}
