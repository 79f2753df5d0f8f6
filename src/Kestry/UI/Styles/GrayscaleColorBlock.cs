namespace Kestry.UI;

/// <summary>
/// Colours for tinting a greyscale image: medium grey becomes the base colour, white the highlight colour, and black
/// the outline colour.
/// </summary>
[Known]
public record struct GrayscaleColorBlock
{
    [Authored] private Color32 _baseColor, _highlightColor, _outlineColor;

    public GrayscaleColorBlock(Color baseColor, Color highlightColor, Color outlineColor) =>
        (_baseColor, _highlightColor, _outlineColor) = (baseColor, highlightColor, outlineColor);

    public static GrayscaleColorBlock DefaultColorBlock => new(Color.White, Color.White, Color.White);

    public Color32 BaseColor { readonly get => _baseColor; set => _baseColor = value; }
    public Color32 HighlightColor { readonly get => _highlightColor; set => _highlightColor = value; }
    public Color32 OutlineColor { readonly get => _outlineColor; set => _outlineColor = value; }
}
