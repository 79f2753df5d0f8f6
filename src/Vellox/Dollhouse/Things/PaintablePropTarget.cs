using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Props;

/// <summary>The cloth of a prop, such as the cover of a sofa. Its pattern is saved with the prop.</summary>
public sealed class PaintablePropTarget : PaintableTarget
{
    [Authored] private EditModeProp? _prop = null;

    public EditModeProp? Prop { get => _prop; set => _prop = value; }

    protected override void OnWake()
    {
        base.OnWake();
        if (_prop == null) _prop = Object.InParents<EditModeProp>();
    }

    public override void ClearPaint()
    {
        base.ClearPaint();
        Prop?.AssignPaintTextureAssetReference(null);
    }

    public override void SetPattern(Texture pattern, AssetReference? assetReference)
    {
        base.SetPattern(pattern, assetReference);
        if (assetReference is not null) Prop?.AssignPaintTextureAssetReference(assetReference);
    }
}
