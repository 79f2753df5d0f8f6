namespace Kestry.Serialization.Json;

/// <summary>Records which keys of a JSON file are read, until this object is disposed.</summary>
/// <remarks>Finds keys without effect, such as misspelled ones.</remarks>
internal sealed class ReadKeyTracker : IDisposable
{
    [ThreadStatic] private static ReadKeyTracker? s_current;

    private readonly ReadKeyTracker? _previous = s_current;
    private readonly Hashtable? _document;
    private readonly string[] _ignoredKeys;
    private readonly Dictionary<Hashtable, HashSet<string>> _readKeys = [];

    /// <param name="ignoredKeys">Keys that are read by other code, and never reported as unread.</param>
    public ReadKeyTracker(Hashtable? document = null, params string[] ignoredKeys)
    {
        (_document, _ignoredKeys) = (document, ignoredKeys);
        s_current = this;
    }

    public void Dispose() => s_current = _previous;

    /// <summary>Records that a key was requested, whether the table contains it or not.</summary>
    public static void MarkRead(Hashtable table, object key)
    {
        if (s_current is { } tracker && key is string name && !tracker._ignoredKeys.Contains(name))
            tracker.KeysReadFrom(table).Add(name);
    }

    /// <summary>
    /// Prevents warnings about unread keys in a table that is ignored, because the conditions for its values are not
    /// met.
    /// </summary>
    public static void AddVariant(Hashtable table)
    {
        // Each key of this table counts as read if a key with the same name was read from the file itself.
        if (s_current is { _document: { } document } tracker) tracker._readKeys[table] = tracker.KeysReadFrom(document);
    }

    /// <summary>Logs unread keys in the value and all nested values.</summary>
    /// <remarks>Skips tables from which nothing was read: they may be read later.</remarks>
    public void WarnAboutUnread(string where, object? value)
    {
        if (value is ArrayList list)
            for (int i = 0; i < list.Count; i++) WarnAboutUnread($"{where}[{i}]", list[i]);
        if (value is not Hashtable table) return;
        if (_readKeys.GetValueOrDefault(table) is { Count: > 0 } readKeys)
            Spelling.WarnAboutUnread(where, table.Keys.Cast<string>().Except(_ignoredKeys), readKeys);
        foreach (DictionaryEntry entry in table) WarnAboutUnread($"{where}: {entry.Key}", entry.Value);
    }

    public HashSet<string> KeysReadFrom(Hashtable table)
    {
        if (!_readKeys.TryGetValue(table, out var readKeys)) _readKeys[table] = readKeys = [];
        return readKeys;
    }
}
