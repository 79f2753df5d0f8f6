namespace Kestry.UI;

/// <summary>What white, middle grey and black of a grey picture turn into.</summary>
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
