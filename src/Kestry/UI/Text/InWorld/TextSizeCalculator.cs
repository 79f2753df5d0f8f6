using System.Text.RegularExpressions;

namespace Kestry.UI.Components.Text;

/// <summary>Measures a label in the world, and what else it might say, whether it is shown or not and however it is turned.</summary>
public sealed partial class TextSizeCalculator(TextMesh textMesh)
{
    public float Width => GetTextWidth(textMesh.Value);
    public float Height => (textMesh.DrawnMesh?.Bounds.Size.Y ?? 0) * Math.Abs(textMesh.Transform.WorldScale.Y);

    /// <summary>Has nothing to forget: each width is measured anew, so none is ever out of date.</summary>
    public void Reset() { }

    /// <summary>That of the longest line, with the spaces at its end.</summary>
    public float GetTextWidth(string text)
    {
        if (string.IsNullOrEmpty(text)) return 0;
        if (textMesh.RichText) text = Tags().Replace(text, "");
        return TextMesh.Measure(text, textMesh.Font, textMesh.CharacterSize, textMesh.Style).X * Math.Abs(textMesh.Transform.WorldScale.X);
    }

    /// <summary>One that never ends is no tag.</summary>
    [GeneratedRegex("<[^<>]*>")]
    private static partial Regex Tags();
}
