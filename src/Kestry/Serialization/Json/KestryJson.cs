using System.Globalization;
using System.Text;

namespace Kestry.Serialization.Json;

/// <summary>
/// Reads JSON into loosely typed values (tables, lists, texts, doubles, truths, null) and writes such values. The reader is lenient, since
/// stored files and answers of servers rely on it: commas may be missing or repeated, a broken list is null, and what follows the first
/// value does not count.
/// </summary>
public static class KestryJson
{
    /// <summary>A text of nothing but brackets must not bring the program down, nor a table that lies in itself.</summary>
    private const int MostLevels = 500;

    private static int LastErrorIndex = -1;

    public static bool LastDecodeSuccessful() => LastErrorIndex == -1;

    /// <param name="writtenIn">The file in which somebody has written it: the log names what that says twice.</param>
    public static object? JSONDecode(string? json, string? writtenIn = null)
    {
        if (json is null) return null;
        var reader = new Reader(json, writtenIn);
        var value = reader.ParseValue();
        LastErrorIndex = reader.HasFailed ? reader.Index : -1;
        return reader.HasFailed ? null : value;              // other threads read, too
    }

    /// <summary>For a message: why that text is no table.</summary>
    public static string DescribeError(string? json)
    {
        if (string.IsNullOrWhiteSpace(json)) return "it is empty";
        var reader = new Reader(json);
        reader.ParseValue();
        return reader.HasFailed ? $"line {json.AsSpan(0, Math.Min(reader.Index, json.Length)).Count('\n') + 1} is wrong, or breaks off" : "it is no table in braces";
    }

    /// <summary>Null when a value anywhere in it is of a kind that has no JSON form, or lies too deep to be read.</summary>
    public static string? JSONEncode(object? json, bool humanReadable = false, bool sortKeysAlphabetically = false)
    {
        var text = new StringBuilder();
        if (!new Writer(text, sortKeysAlphabetically).Write(json)) return null;
        return humanReadable ? JSONFormat(text.ToString()) : text.ToString();
    }

    /// <summary>Breaks compact text into indented lines.</summary>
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

        static StringBuilder Break(StringBuilder text, int level) => text.Append(Environment.NewLine).Append(' ', Math.Max(0, level) * 4);
    }

    private enum Token { None, ObjectOpen, ObjectClose, ListOpen, ListClose, Colon, Comma, String, Number, True, False, Null }

    private sealed class Reader(string json, string? writtenIn = null)
    {
        private bool objectFailed, valueFailed;              // any object so far; the value read last
        private int level;

        public int Index { get; private set; }
        public bool HasFailed => objectFailed || valueFailed;

        public object? ParseValue()
        {
            valueFailed = false;
            if (level == MostLevels) return Fail();
            level++;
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
                default: valueFailed = true; break;
            }
            level--;
            return value;
        }

        private Hashtable? Fail()
        {
            objectFailed = valueFailed = true;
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
                        if (valueFailed) return Fail();
                        if (writtenIn is not null && table.ContainsKey(key)) Log.WarnOnce($"{writtenIn}: \"{key}\" is given twice; the last one counts");
                        table[key] = value;
                        break;
                }
        }

        // A list that breaks off is null to whoever holds it, and no failure: documents in the field have such lists.
        private ArrayList? ParseArray()
        {
            var list = new ArrayList();
            NextToken();
            while (true)
                switch (LookAhead())
                {
                    case Token.Comma: NextToken(); break;
                    case Token.ListClose: NextToken(); return list;
                    case Token.None: return Abandon();
                    default:
                        var value = ParseValue();
                        if (valueFailed) return Abandon();
                        list.Add(value);
                        break;
                }

            ArrayList? Abandon()
            {
                valueFailed = false;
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
                        if (!ushort.TryParse(json.AsSpan(Index, 4), NumberStyles.HexNumber, CultureInfo.InvariantCulture, out var code))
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
            return double.TryParse(digits, NumberStyles.Float | NumberStyles.AllowTrailingSign, CultureInfo.InvariantCulture, out double number) && double.IsFinite(number) ? number : Fail();
        }

        private void EatWhitespace()
        {
            while (Index < json.Length && json[Index] is ' ' or '\t' or '\n' or '\r') Index++;
        }

        private Token LookAhead()
        {
            int now = Index;
            var token = NextToken();
            Index = now;
            return token;
        }

        private Token NextToken()
        {
            EatWhitespace();
            if (Index >= json.Length) return Token.None;
            var token = json[Index] switch
            {
                '{' => Token.ObjectOpen, '}' => Token.ObjectClose, '[' => Token.ListOpen, ']' => Token.ListClose, ':' => Token.Colon, ',' => Token.Comma,
                '"' => Token.String, '-' or (>= '0' and <= '9') => Token.Number, _ => Token.None
            };
            if (token != Token.None)
            {
                Index++;
                return token;
            }
            return Takes("false") ? Token.False : Takes("true") ? Token.True : Takes("null") ? Token.Null : Token.None;

            bool Takes(string word)
            {
                if (string.CompareOrdinal(json, Index, word, 0, word.Length) != 0) return false;
                Index += word.Length;
                return true;
            }
        }
    }

    private sealed class Writer(StringBuilder text, bool sortsKeys)
    {
        private int level;

        public bool Write(object? value)
        {
            if (level == MostLevels) return false;
            level++;
            bool isWritten = WriteValue(value);
            level--;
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
                case decimal exact: WriteString(exact.ToString(CultureInfo.InvariantCulture)); return true;
                case Hashtable table: return WriteTable(table.Cast<DictionaryEntry>().Select(entry => ((string)entry.Key, entry.Value)));
                case Enum member: WriteNumber(Convert.ToInt32(member, CultureInfo.InvariantCulture)); return true;
                case IDictionary<string, string> texts: return WriteTable(texts.Select(pair => (pair.Key, (object?)pair.Value)));
                case IDictionary<string, object?> values: return WriteTable(values.Select(pair => (pair.Key, pair.Value)));
                case List<KeyValuePair<string, object?>> pairs:
                    if (sortsKeys) pairs.Sort(static (a, b) => string.Compare(a.Key, b.Key, StringComparison.InvariantCulture));
                    return WriteMembers(pairs.Select(pair => (pair.Key, pair.Value)));
                case ISet<string> set: return WriteList(set);
                case IList list: return WriteList(list);
                case bool truth: text.Append(truth ? "true" : "false"); return true;
                case sbyte or byte or short or ushort or int or uint or long or ulong or float or double: WriteNumber(Convert.ToDouble(value, CultureInfo.InvariantCulture)); return true;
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
                    '\b' => text.Append("\\b"), '\t' => text.Append("\\t"), '\n' => text.Append("\\n"), '\f' => text.Append("\\f"), '\r' => text.Append("\\r"),
                    '"' => text.Append("\\\""), '\\' => text.Append("\\\\"),
                    >= ' ' and <= '~' => text.Append(c),
                    _ => text.Append("\\u").Append(((int)c).ToString("x4", CultureInfo.InvariantCulture))
                };
            text.Append('"');
        }

        private void WriteNumber(double number) => text.Append(ToText(number));
    }

    /// <summary>
    /// 15 digits where they read back as the same number, else 17. Not the runtime's shortest form: signatures of stored files are made over
    /// these very digits.
    /// </summary>
    public static string ToText(double number)
    {
        if (double.IsNaN(number)) return "NaN";
        if (double.IsInfinity(number)) return number > 0 ? "Infinity" : "-Infinity";
        var text = number.ToString("G15", CultureInfo.InvariantCulture);
        return double.Parse(text, CultureInfo.InvariantCulture) == number ? text : number.ToString("G17", CultureInfo.InvariantCulture);
    }
}

public static class KestryJsonExtensions
{
    /// <summary>Empty for a text that is no JSON object.</summary>
    public static Hashtable HashtableFromJson(this string? json) => KestryJson.JSONDecode(json) as Hashtable ?? [];

    /// <summary>Also has the log tell which one is none.</summary>
    /// <param name="name">Of the file that it stands in.</param>
    public static Hashtable HashtableFromJson(this string? json, string name)
    {
        if (KestryJson.JSONDecode(json, $"\"{name}\"") is Hashtable table) return table;
        Log.WarnOnce($"\"{name}\": {KestryJson.DescribeError(json)}; nothing in it counts");
        return [];
    }

    public static string? ToJson(this Hashtable obj, bool sortKeysAlphabetically = false) => KestryJson.JSONEncode(obj, false, sortKeysAlphabetically);
    public static string? ToJson(this IDictionary<string, string> obj) => KestryJson.JSONEncode(obj);
}
