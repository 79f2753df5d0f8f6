using System.Text;

namespace Engine;

/// <summary>How a stretch of rich text differs from the rest.</summary>
internal readonly record struct Mark(FontStyle Style, Color32? Color);

/// <summary>
/// Takes the marks out of a rich text: &lt;b&gt;, &lt;i&gt; and &lt;color=red&gt; or &lt;color=#E5705C&gt;, nested as one likes. One that is never closed
/// holds to the end; whatever is no mark is text.
/// </summary>
internal static class Markup
{
    private static readonly Dictionary<string, Color32> colors = new(StringComparer.OrdinalIgnoreCase)
    {
        ["white"] = Color.White, ["black"] = Color.Black, ["grey"] = Color.Grey, ["red"] = Color.Red, ["green"] = Color.Green, ["blue"] = Color.Blue,
        ["yellow"] = Color.Yellow, ["orange"] = new Color(1, 0.6f, 0.1f), ["purple"] = new Color(0.5f, 0.2f, 0.6f)
    };

    /// <summary>The plain text, and for each of its characters the mark and the place in the given text.</summary>
    public static string Read(string given, FontStyle style, List<Mark> marks, List<int> places)
    {
        var plain = new StringBuilder(given.Length);
        var within = new Stack<Color32>();
        int bold = 0, italic = 0;
        var mark = new Mark(style, null);
        for (int i = 0; i < given.Length; i++)
        {
            if (given[i] == '<' && given.IndexOf('>', i) is > 0 and var end && Apply(given.AsSpan(i + 1, end - i - 1)))
            {
                var styles = style | (bold > 0 ? FontStyle.Bold : 0) | (italic > 0 ? FontStyle.Italic : 0);
                mark = new Mark(styles, within.TryPeek(out var color) ? color : null);
                i = end;
                continue;
            }
            plain.Append(given[i]);
            marks.Add(mark);
            places.Add(i);
        }
        return plain.ToString();

        bool Apply(ReadOnlySpan<char> name)
        {
            switch (name)
            {
                case "b": bold++; return true;
                case "i": italic++; return true;
                case "/b" when bold > 0: bold--; return true;
                case "/i" when italic > 0: italic--; return true;
                case "/color" when within.Count > 0: within.Pop(); return true;
            }
            if (!name.StartsWith("color=")) return false;
            var value = name[6..].Trim('"').ToString();
            if (colors.TryGetValue(value, out var named)) within.Push(named);
            else if (Color.TryParse(value, out var parsed)) within.Push(parsed);
            else return false;
            return true;
        }
    }
}
