namespace Kestry.Serialization.Json;

/// <summary>Hears what a document is asked for until it is disposed of, so that what its maker has written and nobody reads can be told.</summary>
internal sealed class ReadKeyTracker : IDisposable
{
    [ThreadStatic] private static ReadKeyTracker? s_now;

    private readonly ReadKeyTracker? _before = s_now;
    private readonly Hashtable? _document;
    private readonly string[] _others;
    private readonly Dictionary<Hashtable, HashSet<string>> _asked = [];

    /// <param name="others">Names that stand in it for others than its reader.</param>
    public ReadKeyTracker(Hashtable? document = null, params string[] others)
    {
        (_document, _others) = (document, others);
        s_now = this;
    }

    public void Dispose() => s_now = _before;

    /// <summary>Somebody has asked a table for something, whether it has that or not.</summary>
    public static void MarkRead(Hashtable table, object key)
    {
        if (s_now is { } reading && key is string name && !reading._others.Contains(name)) reading.KeysReadFrom(table).Add(name);
    }

    /// <summary>A table that may be written over the document some day: what is read there is read here.</summary>
    public static void AddVariant(Hashtable table)
    {
        if (s_now is { _document: { } document } reading) reading._asked[table] = reading.KeysReadFrom(document);
    }

    /// <summary>Also of what lies in the value. A table that nobody has asked for anything is read later.</summary>
    public void WarnAboutUnread(string where, object? value)
    {
        if (value is ArrayList list)
            for (int i = 0; i < list.Count; i++) WarnAboutUnread($"{where}[{i}]", list[i]);
        if (value is not Hashtable table) return;
        if (_asked.GetValueOrDefault(table) is { Count: > 0 } asked) Spelling.WarnAboutUnread(where, table.Keys.Cast<string>().Except(_others), asked);
        foreach (DictionaryEntry entry in table) WarnAboutUnread($"{where}: {entry.Key}", entry.Value);
    }

    public HashSet<string> KeysReadFrom(Hashtable table)
    {
        if (!_asked.TryGetValue(table, out var asked)) _asked[table] = asked = [];
        return asked;
    }
}
