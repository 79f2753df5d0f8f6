using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>The picture on a shirt.</summary>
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

/// <summary>The stitches of a shape. They stay bright when it is dyed black.</summary>
public sealed class ShapeSeam : KUIImage
{
    public void Follow(ShapeChallenge.Shapes shape) => Sprite = Resources.Load<Sprite>($"Sprites/{shape}Seam");
}
