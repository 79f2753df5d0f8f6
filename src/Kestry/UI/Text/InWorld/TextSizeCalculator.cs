using System.Text.RegularExpressions;

namespace Kestry.UI.Components.Text;

/// <summary>Measures a label in world units, or any other text in the same style.</summary>
/// <remarks>Inactive and rotated labels work as well.</remarks>
public sealed partial class TextSizeCalculator(TextMesh textMesh)
{
    public float Width => GetTextWidth(textMesh.Value);
    public float Height => (textMesh.DrawnMesh?.Bounds.Size.Y ?? 0) * Math.Abs(textMesh.Transform.WorldScale.Y);

    /// <summary>
    /// Does nothing: sizes are measured in each call, so there is no cache that could be out of date.
    /// </summary>
    public void Reset() { }

    /// <summary>Returns the width of the longest line, including trailing spaces.</summary>
    public float GetTextWidth(string text)
    {
        if (string.IsNullOrEmpty(text)) return 0;
        if (textMesh.RichText) text = Tags().Replace(text, "");
        float width = TextMesh.Measure(text, textMesh.Font, textMesh.CharacterSize, textMesh.Style).X;
        return width * Math.Abs(textMesh.Transform.WorldScale.X);
    }

    /// <summary>Matches only complete tags: a "&lt;" without an end is normal text.</summary>
    [GeneratedRegex("<[^<>]*>")]
    private static partial Regex Tags();
}
