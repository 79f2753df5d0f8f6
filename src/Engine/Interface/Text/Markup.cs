using System.Text;

namespace Engine;

/// <summary>The style of a part of a rich text.</summary>
/// <remarks>If the colour is null, the part has the colour of the whole text.</remarks>
internal readonly record struct Mark(FontStyle Style, Color32? Color);

/// <summary>
/// Parses rich text with the tags &lt;b&gt;, &lt;i&gt; and &lt;color=red&gt; or &lt;color=#E5705C&gt;, which can be
/// nested.
/// </summary>
/// <remarks>
/// If a formatting tag is never closed, it applies to the rest of the text. An unknown tag is displayed as text.
/// </remarks>
internal static class Markup
{
    private static readonly Dictionary<string, Color32> s_colors = new(StringComparer.OrdinalIgnoreCase)
    {
        ["white"] = Color.White, ["black"] = Color.Black, ["grey"] = Color.Grey, ["red"] = Color.Red, ["green"] = Color.Green, ["blue"] = Color.Blue,
        ["yellow"] = Color.Yellow, ["orange"] = new Color(1, 0.6f, 0.1f), ["purple"] = new Color(0.5f, 0.2f, 0.6f)
    };

    /// <summary>
    /// Returns the plain text. For each of its characters, adds the style to one list, and the index in the source text
    /// to the other.
    /// </summary>
    public static string Read(string source, FontStyle style, List<Mark> marks, List<int> sourceIndices)
    {
        var plain = new StringBuilder(source.Length);
        var openColors = new Stack<Color32>();
        int bold = 0, italic = 0;
        var mark = new Mark(style, null);
        for (int i = 0; i < source.Length; i++)
        {
            int end = source[i] == '<' ? source.IndexOf('>', i) : -1;
            if (end > 0 && Apply(source.AsSpan(i + 1, end - i - 1)))
            {
                var styles = style | (bold > 0 ? FontStyle.Bold : 0) | (italic > 0 ? FontStyle.Italic : 0);
                mark = new Mark(styles, openColors.TryPeek(out var color) ? color : null);
                i = end;
                continue;
            }
            plain.Append(source[i]);
            marks.Add(mark);
            sourceIndices.Add(i);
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
                case "/color" when openColors.Count > 0: openColors.Pop(); return true;
            }
            if (!name.StartsWith("color=")) return false;
            var value = name[6..].Trim('"').ToString();
            if (s_colors.TryGetValue(value, out var named)) openColors.Push(named);
            else if (Color.TryParse(value, out var parsed)) openColors.Push(parsed);
            else return false;
            return true;
        }
    }
}
