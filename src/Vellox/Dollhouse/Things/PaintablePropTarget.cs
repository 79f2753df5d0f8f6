using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Props;

/// <summary>The cloth of a thing in the room.</summary>
public sealed class PaintablePropTarget : PaintableTarget
{
    private EditModeProp? Prop => field ??= Object.InParents<EditModeProp>();

    protected override AssetReference? Paint
    {
        get => Prop?.Proxy?.PaintTextureAssetReference;
        set
        {
            if (Prop is not { Proxy: { } proxy } prop) return;
            proxy.PaintTextureAssetReference = value;
            prop.SaveData();
        }
    }

    protected override void OnWake()
    {
        base.OnWake();
        ShowStoredPaint();
    }
}
