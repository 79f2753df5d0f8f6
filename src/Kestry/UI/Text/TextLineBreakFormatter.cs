namespace Kestry.UI;

/// <summary>Moves marks that must not begin a line to the end of the one before, by taking the letter before them along.</summary>
public static class TextLineBreakFormatter
{
    private const string AvoidAtStartOfLine = "，,。！？：;」』］｝＞》〉－⋯）（、";

    private static readonly TextLayout s_layout = new();
    private static readonly List<int> s_leadingCharactersIndex = [];

    /// <summary>Until no line begins with such a mark, or nothing more can be done about it.</summary>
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

    /// <summary>One pass over the lines; true when nothing had to change.</summary>
    public static bool GenerateText(IReadOnlyList<int> lineStarts, string fullContent, Text textToReformat)
    {
        s_leadingCharactersIndex.Clear();
        foreach (int start in lineStarts)
            if (start < fullContent.Length && MustNotLead(fullContent[start])) s_leadingCharactersIndex.Add(start);
        int offset = 0;
        foreach (int start in s_leadingCharactersIndex)
        {
            int place = FindNextMostValidIndex(offset + start - 1, fullContent);
            // At the start of the text or of a paragraph there is nothing that it could follow.
            if (place <= 0 || MustNotLead(fullContent[place]) || fullContent[place] == '\n' || fullContent[place - 1] == '\n') continue;
            fullContent = fullContent.Insert(place, "\n");
            offset++;
        }
        textToReformat.Value = fullContent;
        return offset == 0;
    }

    /// <summary>The nearest character, backwards, that may begin a line. Tags before it stay whole and go along.</summary>
    public static int FindNextMostValidIndex(int indexToSearchFrom, string fullContent)
    {
        for (int i = indexToSearchFrom; i >= 0; i--)
            if (fullContent[i] == '>' && fullContent.LastIndexOf('<', i) is >= 0 and var tag) i = indexToSearchFrom = tag;
            else if (!MustNotLead(fullContent[i])) return i > 0 && char.IsLowSurrogate(fullContent[i]) ? i - 1 : i;
        return indexToSearchFrom;
    }

    // ---- To see why a text breaks as it does ----

    /// <summary>Settings are a value: whoever is handed them has a copy.</summary>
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

    private static bool MustNotLead(char c) => AvoidAtStartOfLine.Contains(c);
}
