namespace Kestry.Serialization.Json;

/// <summary>Hears what a document is asked for until it is disposed of, so that what its maker has written and nobody reads can be told.</summary>
internal sealed class Reading : IDisposable
{
    [ThreadStatic] private static Reading? s_now;

    private readonly Reading? _before = s_now;
    private readonly Hashtable? _document;
    private readonly Dictionary<Hashtable, HashSet<string>> _asked = [];

    public Reading(Hashtable? document)
    {
        _document = document;
        s_now = this;
    }

    public void Dispose() => s_now = _before;

    /// <summary>Somebody has asked a table for something, whether it has that or not.</summary>
    public static void Note(Hashtable table, object key)
    {
        if (key is string name) s_now?.AskedOf(table).Add(name);
    }

    /// <summary>All that it holds may be read some day.</summary>
    public static void NoteAll(Hashtable table)
    {
        foreach (var name in table.Keys) Note(table, name);
    }

    /// <summary>A table that may be written over the document some day: what is read there is read here.</summary>
    public static void NoteVariant(Hashtable table)
    {
        if (s_now is { _document: { } document } reading) reading._asked[table] = reading.AskedOf(document);
    }

    /// <summary>Also of what lies in the value. Of a table that nobody has asked for anything nothing is known: somebody reads it later.</summary>
    /// <param name="others">Names that may stand in any table, for others.</param>
    public void TellUnread(string where, object? value, params string[] others)
    {
        if (value is ArrayList list)
            for (int i = 0; i < list.Count; i++) TellUnread($"{where}[{i}]", list[i], others);
        if (value is not Hashtable table || !_asked.TryGetValue(table, out var asked)) return;
        Spelling.TellUnread(where, table.Keys.Cast<string>().Except(others), asked);
        foreach (DictionaryEntry entry in table) TellUnread($"{where}: {entry.Key}", entry.Value, others);
    }

    private HashSet<string> AskedOf(Hashtable table)
    {
        if (!_asked.TryGetValue(table, out var asked)) _asked[table] = asked = [];
        return asked;
    }
}
