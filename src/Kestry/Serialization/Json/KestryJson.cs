using System.Globalization;
using System.Text;

namespace Kestry.Serialization.Json;

/// <summary>
/// Parses JSON into untyped values (Hashtable, ArrayList, string, double, bool, null), and writes such values.
/// </summary>
/// <remarks>
/// Accepts missing or repeated commas, an incomplete list (read as null), and text after the first value: saved files
/// and server responses contain them. Skips comments that begin with two slashes, which authors can write into
/// configurations.
/// </remarks>
public static class KestryJson
{
    /// <summary>
    /// Prevents a stack overflow when reading endless brackets, or writing a table that contains itself.
    /// </summary>
    private const int MaxDepth = 500;

    private static int s_lastErrorIndex = -1;

    public static bool LastDecodeSuccessful() => s_lastErrorIndex == -1;

    /// <param name="fileName">
    /// If set, a warning with this name is logged for each key that the file defines twice.
    /// </param>
    public static object? JSONDecode(string? json, string? fileName = null)
    {
        if (json is null) return null;
        var reader = new Reader(json, fileName);
        var value = reader.ParseValue();
        s_lastErrorIndex = reader.HasFailed ? reader.Index : -1;
        // Uses HasFailed, because another thread may have changed s_lastErrorIndex.
        return reader.HasFailed ? null : value;
    }

    /// <summary>Explains why the text is not a JSON object, for use in a message.</summary>
    public static string DescribeError(string? json)
    {
        if (string.IsNullOrWhiteSpace(json)) return "it is empty";
        var reader = new Reader(json);
        reader.ParseValue();
        return reader.HasFailed ? $"line {json.AsSpan(0, Math.Min(reader.Index, json.Length)).Count('\n') + 1} is invalid or incomplete" : "it is not a JSON object";
    }

    /// <summary>
    /// Returns null if any value has a type that JSON does not support, or is nested too deeply to be read again.
    /// </summary>
    public static string? JSONEncode(object? json, bool humanReadable = false, bool sortKeysAlphabetically = false)
    {
        var text = new StringBuilder();
        if (!new Writer(text, sortKeysAlphabetically).Write(json)) return null;
        return humanReadable ? JSONFormat(text.ToString()) : text.ToString();
    }

    /// <summary>Adds line breaks and indentation to JSON text that has none.</summary>
    public static string JSONFormat(string json)
    {
        var text = new StringBuilder(json.Length * 2);
        int level = 0, slashes = 0;
        bool isInString = false;
        foreach (char c in json)
        {
            if (c == '"' && slashes % 2 == 0) isInString = !isInString;
            slashes = c == '\\' ? slashes + 1 : 0;
            if (isInString || c is not (' ' or '{' or '[' or '}' or ']' or ',' or ':')) text.Append(c);
            else if (c is '{' or '[') Break(text.Append(c), ++level);
            else if (c is '}' or ']') Break(text, --level).Append(c);
            else if (c == ',') Break(text.Append(c), level);
            else if (c == ':') text.Append(": ");
        }
        return text.ToString();

        static StringBuilder Break(StringBuilder text, int level) =>
            text.Append(Environment.NewLine).Append(' ', Math.Max(0, level) * 4);
    }

    private enum Token
    {
        None, ObjectOpen, ObjectClose, ListOpen, ListClose, Colon, Comma, String, Number, True, False, Null
    }

    private sealed class Reader(string json, string? fileName = null)
    {
        private bool _objectFailed;                         // true after the first invalid object
        private bool _valueFailed;                          // true if the last value was invalid
        private int _level;

        public int Index { get; private set; }
        public bool HasFailed => _objectFailed || _valueFailed;

        public object? ParseValue()
        {
            _valueFailed = false;
            if (_level == MaxDepth) return Fail();
            _level++;
            object? value = null;
            switch (LookAhead())
            {
                case Token.ObjectOpen: value = ParseObject(); break;
                case Token.ListOpen: value = ParseArray(); break;
                case Token.String: value = ParseString(); break;
                case Token.Number: value = ParseNumber(); break;
                case Token.True: NextToken(); value = true; break;
                case Token.False: NextToken(); value = false; break;
                case Token.Null: NextToken(); break;
                default: _valueFailed = true; break;
            }
            _level--;
            return value;
        }

        private Hashtable? Fail()
        {
            _objectFailed = _valueFailed = true;
            return null;
        }

        private Hashtable? ParseObject()
        {
            var table = new OrderedTable();
            NextToken();
            while (true)
                switch (LookAhead())
                {
                    case Token.Comma: NextToken(); break;
                    case Token.ObjectClose: NextToken(); return table;
                    case Token.None: return Fail();
                    default:
                        if (ParseString() is not { } key || NextToken() != Token.Colon) return Fail();
                        var value = ParseValue();
                        if (_valueFailed) return Fail();
                        if (fileName is not null && table.ContainsKey(key))
                            Log.WarnOnce($"{fileName}: \"{key}\" is given twice; the last one counts");
                        table[key] = value;
                        break;
                }
        }

        // An incomplete list is read as null without an error, because published configurations contain such lists.
        private ArrayList? ParseArray()
        {
            var list = new ArrayList();
            NextToken();
            while (true)
                switch (LookAhead())
                {
                    case Token.Comma: NextToken(); break;
                    case Token.ListClose: NextToken(); return list;
                    case Token.None: return ReturnNull();
                    default:
                        var value = ParseValue();
                        if (_valueFailed) return ReturnNull();
                        list.Add(value);
                        break;
                }

            ArrayList? ReturnNull()
            {
                _valueFailed = false;
                return null;
            }
        }

        private string? ParseString()
        {
            EatWhitespace();
            Index++;
            var text = new StringBuilder();
            while (Index < json.Length)
            {
                char c = json[Index++];
                if (c == '"') return text.ToString();
                if (c != '\\')
                {
                    text.Append(c);
                    continue;
                }
                if (Index == json.Length) return null;
                switch (json[Index++])
                {
                    case '"': text.Append('"'); break;
                    case '\\': text.Append('\\'); break;
                    case '/': text.Append('/'); break;
                    case 'b': text.Append('\b'); break;
                    case 'f': text.Append('\f'); break;
                    case 'n': text.Append('\n'); break;
                    case 'r': text.Append('\r'); break;
                    case 't': text.Append('\t'); break;
                    case 'u':
                        if (json.Length - Index < 4) return null;
                        var hex = json.AsSpan(Index, 4);
                        if (!ushort.TryParse(hex, NumberStyles.HexNumber, CultureInfo.InvariantCulture, out var code))
                        {
                            Fail();
                            return null;
                        }
                        text.Append((char)code);
                        Index += 4;
                        break;
                }
            }
            return null;
        }

        private object? ParseNumber()
        {
            EatWhitespace();
            int begin = Index;
            while (Index < json.Length && "0123456789+-.eE".Contains(json[Index])) Index++;
            var digits = json.AsSpan(begin, Index - begin);
            const NumberStyles styles = NumberStyles.Float | NumberStyles.AllowTrailingSign;
            bool isNumber = double.TryParse(digits, styles, CultureInfo.InvariantCulture, out double number);
            return isNumber && double.IsFinite(number) ? number : Fail();
        }

        private void EatWhitespace()
        {
            while (Index < json.Length)
                if (json[Index] is ' ' or '\t' or '\n' or '\r') Index++;
                else if (json.AsSpan(Index).StartsWith("//", StringComparison.Ordinal)) SkipLine();
                else return;
        }

        private void SkipLine()
        {
            while (Index < json.Length && json[Index] != '\n') Index++;
        }

        private Token LookAhead()
        {
            int start = Index;
            var token = NextToken();
            Index = start;
            return token;
        }

        private Token NextToken()
        {
            EatWhitespace();
            if (Index >= json.Length) return Token.None;
            var token = json[Index] switch
            {
                '{' => Token.ObjectOpen,
                '}' => Token.ObjectClose,
                '[' => Token.ListOpen,
                ']' => Token.ListClose,
                ':' => Token.Colon,
                ',' => Token.Comma,
                '"' => Token.String,
                '-' or (>= '0' and <= '9') => Token.Number,
                _ => Token.None
            };
            if (token != Token.None)
            {
                Index++;
                return token;
            }
            return Accept("false") ? Token.False : Accept("true") ? Token.True : Accept("null") ? Token.Null : Token.None;

            bool Accept(string word)
            {
                if (string.CompareOrdinal(json, Index, word, 0, word.Length) != 0) return false;
                Index += word.Length;
                return true;
            }
        }
    }

    private sealed class Writer(StringBuilder text, bool sortsKeys)
    {
        private int _level;

        public bool Write(object? value)
        {
            if (_level == MaxDepth) return false;
            _level++;
            bool isWritten = WriteValue(value);
            _level--;
            return isWritten;
        }

        private bool WriteValue(object? value)
        {
            switch (value)
            {
                case null: text.Append("null"); return true;
                case Array array: return WriteList(array);
                case string s: WriteString(s); return true;
                case char c: WriteString(c.ToString()); return true;
                // Written as text, because a JSON number is read as a double, which would lose digits.
                case decimal exact: WriteString(exact.ToString(CultureInfo.InvariantCulture)); return true;
                case Hashtable table:
                    return WriteTable(table.Cast<DictionaryEntry>().Select(entry => ((string)entry.Key, entry.Value)));
                case Enum member: WriteNumber(Convert.ToInt32(member, CultureInfo.InvariantCulture)); return true;
                case IDictionary<string, string> texts:
                    return WriteTable(texts.Select(pair => (pair.Key, (object?)pair.Value)));
                case IDictionary<string, object?> values:
                    return WriteTable(values.Select(pair => (pair.Key, pair.Value)));
                case List<KeyValuePair<string, object?>> pairs:
                    if (sortsKeys)
                        pairs.Sort(static (a, b) => string.Compare(a.Key, b.Key, StringComparison.InvariantCulture));
                    return WriteMembers(pairs.Select(pair => (pair.Key, pair.Value)));
                case ISet<string> set: return WriteList(set);
                case IList list: return WriteList(list);
                case bool flag: text.Append(flag ? "true" : "false"); return true;
                case sbyte or byte or short or ushort or int or uint or long or ulong or float or double:
                    WriteNumber(Convert.ToDouble(value, CultureInfo.InvariantCulture));
                    return true;
                default: return false;
            }
        }

        private bool WriteTable(IEnumerable<(string Key, object? Value)> members) =>
            WriteMembers(sortsKeys ? members.OrderBy(member => member.Key, StringComparer.InvariantCulture) : members);

        private bool WriteMembers(IEnumerable<(string Key, object? Value)> members)
        {
            text.Append('{');
            bool isFirst = true;
            foreach (var (key, value) in members)
            {
                if (!isFirst) text.Append(", ");
                isFirst = false;
                WriteString(key);
                text.Append(':');
                if (!Write(value)) return false;
            }
            text.Append('}');
            return true;
        }

        private bool WriteList(IEnumerable items)
        {
            text.Append('[');
            bool isFirst = true;
            foreach (var item in items)
            {
                if (!isFirst) text.Append(", ");
                isFirst = false;
                if (!Write(item)) return false;
            }
            text.Append(']');
            return true;
        }

        private void WriteString(string s)
        {
            text.Append('"');
            foreach (char c in s)
                _ = c switch
                {
                    '\b' => text.Append("\\b"),
                    '\t' => text.Append("\\t"),
                    '\n' => text.Append("\\n"),
                    '\f' => text.Append("\\f"),
                    '\r' => text.Append("\\r"),
                    '"' => text.Append("\\\""),
                    '\\' => text.Append("\\\\"),
                    >= ' ' and <= '~' => text.Append(c),
                    _ => text.Append("\\u").Append(((int)c).ToString("x4", CultureInfo.InvariantCulture))
                };
            text.Append('"');
        }

        private void WriteNumber(double number) => text.Append(ToText(number));
    }

    /// <summary>Writes 15 digits if they are enough to restore the number, otherwise 17.</summary>
    public static string ToText(double number)
    {
        if (double.IsNaN(number)) return "NaN";
        if (double.IsInfinity(number)) return number > 0 ? "Infinity" : "-Infinity";
        // Never use the shorter default format of .NET: the signatures of saved files are computed from exactly these
        // digits.
        var text = number.ToString("G15", CultureInfo.InvariantCulture);
        bool isExact = double.Parse(text, CultureInfo.InvariantCulture) == number;
        return isExact ? text : number.ToString("G17", CultureInfo.InvariantCulture);
    }
}

public static class KestryJsonExtensions
{
    /// <summary>Returns an empty table if the text is not a JSON object.</summary>
    public static Hashtable HashtableFromJson(this string? json) => KestryJson.JSONDecode(json) as Hashtable ?? [];

    /// <summary>Returns an empty table and logs a warning if the text is not a JSON object.</summary>
    /// <param name="name">The name of the file that contains the text. Only used in log messages.</param>
    public static Hashtable HashtableFromJson(this string? json, string name)
    {
        if (KestryJson.JSONDecode(json, $"\"{name}\"") is Hashtable table) return table;
        Log.WarnOnce($"\"{name}\": {KestryJson.DescribeError(json)}; the file is ignored");
        return [];
    }

    public static string? ToJson(this Hashtable obj, bool sortKeysAlphabetically = false) =>
        KestryJson.JSONEncode(obj, false, sortKeysAlphabetically);
    public static string? ToJson(this IDictionary<string, string> obj) => KestryJson.JSONEncode(obj);
}
