namespace Kestry.UI.Components;

/// <summary>A box made of two end pieces and a middle piece, which is scaled to fit the content.</summary>
public class ScalableBox : Component
{
    /// <summary>Extra space around the content, as a fraction of its size.</summary>
    [Authored] public float ExtraPct = 0.2f;
    /// <summary>Size of the content for which the box is scaled at the start. If 0, the box keeps its size.</summary>
    [Authored] public float DefaultSize;
    [Authored] public SceneObject? LeftPiece;
    [Authored] public SceneObject? MiddlePiece;
    [Authored] public SceneObject? RightPiece;
    /// <summary>
    /// Marks the edge of <see cref="MiddlePiece"/>. <see cref="RightPiece"/> or <see cref="LeftPiece"/> is moved there,
    /// depending on <see cref="IsExpendingRight"/>.
    /// </summary>
    [Authored] public Transform? ExpendAnchor;
    [Authored] public bool IsExpendingRight = true;
    /// <summary>Whether a larger box stretches the texture of <see cref="MiddlePiece"/>.</summary>
    /// <remarks>If false, the texture is repeated instead.</remarks>
    [Authored] public bool StretchTexture;
    /// <summary>
    /// Whether the box grows vertically. Its pieces must then be rotated by 90°, because <see cref="MiddlePiece"/> is
    /// only scaled along x.
    /// </summary>
    [Authored] public bool ExpandVertically;

    private float _initialSize, _middleSize;

    protected override void OnStart()
    {
        // UpdateBoxSize was already called, and has measured the left, middle and right piece of the box.
        if (_middleSize > 0) return;
        Measure();
        if (DefaultSize > 0) UpdateBoxSize(DefaultSize);
    }

    private void Measure()
    {
        _initialSize = SizeOf(LeftPiece) + SizeOf(RightPiece);
        _middleSize = SizeOf(MiddlePiece);
    }

    private float SizeOf(SceneObject? piece)
    {
        if (piece == null || piece.InChildren<Renderer>() is not { } renderer) return 0;
        return ExpandVertically ? renderer.WorldBounds.Size.Y : renderer.WorldBounds.Size.X;
    }

    public void UpdateBoxSize(float contentSize)
    {
        if (MiddlePiece == null) return;
        if (_middleSize == 0) Measure();
        float missing = contentSize * (1 + ExtraPct) - _initialSize;
        float scale = missing > 0 && _middleSize > 0 ? missing / _middleSize : 0;
        if (scale > 0 && !StretchTexture)
        {
            scale = MathF.Ceiling(scale);
            if (MiddlePiece.InChildren<Renderer>()?.Material is { } material && material.GetTiling("_MainTex") is var tiling)
                material.SetTiling("_MainTex", tiling.Scale with { X = scale }, tiling.Offset);
        }
        MiddlePiece.Transform.LocalScale = MiddlePiece.Transform.LocalScale with { X = scale };
        var end = IsExpendingRight ? RightPiece : LeftPiece;
        if (end != null && ExpendAnchor != null) end.Transform.Position = ExpendAnchor.Position;
    }
}
