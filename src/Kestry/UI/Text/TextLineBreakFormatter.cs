namespace Kestry.UI;

/// <summary>
/// Keeps punctuation marks from starting a line, by moving the previous character to the new line as well.
/// </summary>
public static class TextLineBreakFormatter
{
    private const string AvoidAtStartOfLine = "，,。！？：;」』］｝＞》〉－⋯）（、";

    private static readonly TextLayout s_layout = new();
    private static readonly List<int> s_leadingCharactersIndex = [];

    /// <summary>
    /// Corrects the line breaks until no line starts with a punctuation mark, or until nothing more can be improved.
    /// </summary>
    public static void FormatText(Text? text)
    {
        if (text == null)
        {
            Log.Warning("Cannot find text to reformat.");
            return;
        }
        Canvas.UpdateAll();
        do s_layout.Generate(text.Value, text.SettingsFor(text.Rect.Size));
        while (!GenerateText(s_layout.LineStarts, text.Value, text));
    }

    /// <summary>
    /// Moves line breaks so that no line starts with a punctuation mark, or another character that is not allowed
    /// there.
    /// </summary>
    /// <remarks>
    /// Returns true if nothing had to be changed. Otherwise, lay out the text and call this method again, to check the
    /// new lines as well.
    /// </remarks>
    public static bool GenerateText(IReadOnlyList<int> lineStarts, string fullContent, Text textToReformat)
    {
        s_leadingCharactersIndex.Clear();
        foreach (int start in lineStarts)
            if (start < fullContent.Length && CannotStartLine(fullContent[start])) s_leadingCharactersIndex.Add(start);
        int offset = 0;
        foreach (int start in s_leadingCharactersIndex)
        {
            int index = FindNextMostValidIndex(offset + start - 1, fullContent);
            // At the start of a paragraph, there is no previous character that could move to the next line together
            // with the punctuation mark.
            if (index <= 0 || CannotStartLine(fullContent[index])) continue;
            if (fullContent[index] == '\n' || fullContent[index - 1] == '\n') continue;
            fullContent = fullContent.Insert(index, "\n");
            offset++;
        }
        textToReformat.Value = fullContent;
        return offset == 0;
    }

    /// <summary>Searches backwards for the nearest character that may start a line, and returns its index.</summary>
    /// <remarks>Never returns an index inside a tag.</remarks>
    public static int FindNextMostValidIndex(int indexToSearchFrom, string fullContent)
    {
        for (int i = indexToSearchFrom; i >= 0; i--)
            if (fullContent[i] == '>' && fullContent.LastIndexOf('<', i) is >= 0 and var tag)
                i = indexToSearchFrom = tag;
            else if (!CannotStartLine(fullContent[i]))
                return i > 0 && char.IsLowSurrogate(fullContent[i]) ? i - 1 : i;
        return indexToSearchFrom;
    }

    // ---- Debugging ----

    /// <summary>Returns the settings unchanged. They are a struct, so the caller gets a copy anyway.</summary>
    public static TextSettings CopyFrom(TextSettings settings) => settings;

    public static void PrintTextGenerator(TextLayout generator)
    {
        Log.Info("<color=yellow>===PRINTING TEXT GENERATOR INFO===</color>");
        Log.Info($"Line count: {generator.LineStarts.Count}");
        Log.Info($"Line starts: {string.Join(", ", generator.LineStarts)}");
        Log.Info($"Size: {generator.Size}");
        Log.Info($"Font size used for best fit: {generator.FittedSize}");
    }

    public static void PrintTextGenerationSettings(TextSettings settings)
    {
        Log.Info("<color=yellow>===PRINTING TEXT GENERATOR SETTINGS INFO===</color>");
        Log.Info($"Font: {settings.Font?.Name}");
        Log.Info($"Color: {settings.Color}");
        Log.Info($"Font size: {settings.Size}");
        Log.Info($"Line spacing: {settings.LineSpacing}");
        Log.Info($"Rich text: {settings.RichText}");
        Log.Info($"Scale factor: {settings.ScaleFactor}");
        Log.Info($"Font style: {settings.Style}");
        Log.Info($"Text anchor: {settings.Alignment}");
        Log.Info($"Align by geometry: {settings.AlignByGeometry}");
        Log.Info($"Best fit: {settings.BestFit}, {settings.MinSize} to {settings.MaxSize}");
        Log.Info($"Update bounds: {settings.UpdateBounds}");
        Log.Info($"Overflow: {settings.HorizontalOverflow}, {settings.VerticalOverflow}");
        Log.Info($"Extents: {settings.Extents}");
        Log.Info($"Pivot: {settings.Pivot}");
        Log.Info($"Generate out of bounds: {settings.GenerateOutOfBounds}");
    }

    private static bool CannotStartLine(char c) => AvoidAtStartOfLine.Contains(c);
}
