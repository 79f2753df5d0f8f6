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
            if (char.IsLowSurrogate(fullContent[place])) place--;
            fullContent = fullContent.Insert(place, "\n");
            offset++;
        }
        textToReformat.Value = fullContent;
        return offset == 0;
    }

    /// <summary>The nearest character, backwards, that may begin a line.</summary>
    public static int FindNextMostValidIndex(int indexToSearchFrom, string fullContent)
    {
        for (int i = indexToSearchFrom; i >= 0; i--)
            if (!MustNotLead(fullContent[i])) return i;
        return indexToSearchFrom;
    }

    private static bool MustNotLead(char c) => AvoidAtStartOfLine.Contains(c);
}
