namespace Kestry.Localization;

/// <summary>Stores a value, such as a font, for each of several languages.</summary>
public sealed class Localized<T> where T : class
{
    private readonly Dictionary<string, T> _values = new(StringComparer.OrdinalIgnoreCase);

    public Localized(IEnumerable<(Locale Locale, T Value)> values)
    {
        ArgumentNullException.ThrowIfNull(values);
        foreach (var (locale, value) in values) this[locale] = value;
    }

    public bool IsEmpty => _values.Count == 0;

    /// <summary>Null if there is no value for the language.</summary>
    public T? this[Locale locale]
    {
        get => _values.GetValueOrDefault((locale ?? throw new ArgumentNullException(nameof(locale))).ID);
        set => _values[(locale ?? throw new ArgumentNullException(nameof(locale))).ID] = value!;
    }
}
