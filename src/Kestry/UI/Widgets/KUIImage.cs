namespace Kestry.UI;

public class KUIImage : Image, IKUIElement
{
    /// <summary>Displays the whole texture. Null is ignored.</summary>
    public void SetTexture(Texture? texture)
    {
        if (texture != null) Sprite = Sprite.Of(texture);
    }
}

/// <summary>A greyscale image that is tinted with the colours of the style.</summary>
public class KUIGrayscaleImage : KUIImage, IKUIStylable
{
    public KUIStyleResource? Style { set => SetStyle(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (style != null && style.GrayscaleMaterial is { } material) Material = material;
    }
}

/// <remarks>Not used by this app.</remarks>
public class KUISliderHandle : KUIImage;
