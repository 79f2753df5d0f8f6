namespace Kestry.UI;

public class KUIImage : Image, IKUIElement
{
    /// <summary>Shows the whole of a texture.</summary>
    public void SetTexture(Texture? texture)
    {
        if (texture != null) Sprite = Sprite.Of(texture);
    }
}

/// <summary>A grey picture that takes its colours from the style.</summary>
public class KUIGrayscaleImage : KUIImage, IKUIStylable
{
    public KUIStyleResource? Style { set => SetStyle(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (style != null && style.GrayscaleMaterial is { } material) Material = material;
    }
}

/// <remarks>Nobody in this program uses it.</remarks>
public class KUISliderHandle : KUIImage;
