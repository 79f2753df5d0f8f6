using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>The image on a shirt. In exit gates, players have to tap the shirt with a certain image.</summary>
public sealed class ExitGateShirtGraphic : Component
{
    private const float FullAlpha = 1;

    [Authored] private KUIImage? _targetImage = null;

    public void SetSprite(Texture? texture)
    {
        if (_targetImage == null) return;
        _targetImage.SetTexture(texture);
        SetAlpha(FullAlpha);
    }

    public void SetAlpha(float alpha)
    {
        if (_targetImage != null) _targetImage.Alpha = alpha;
    }
}

/// <summary>Draws the stitching on a shape in an age gate, so that the shape looks like a piece of fabric.</summary>
/// <remarks>The stitching is a separate image, so that it stays bright when the shape is black.</remarks>
public sealed class ShapeSeam : KUIImage
{
    public void SetShape(ShapeChallenge.Shapes shape) => Sprite = Resources.Load<Sprite>($"Sprites/{shape}Seam");
}
