using Kestry.Proxies.GameObjects;

namespace Kestry.Vellox.Dollhouse.Painting;

/// <summary>A wall or floor that can be painted.</summary>
/// <remarks>Its pattern is saved by a <see cref="PaintableSurfaceProxy"/>.</remarks>
public sealed class PaintableSurfaceTarget : PaintableTarget, IPaintable
{
    /// <summary>Saves the pattern. Without a proxy, the pattern is lost when the room is left.</summary>
    public PaintableSurfaceProxy? Proxy { get; set; }

    public override void SetPattern(Texture pattern, AssetReference? assetReference)
    {
        base.SetPattern(pattern, assetReference);
        if (assetReference is not null) AssignPaintTextureAssetReference(assetReference);
    }

    public override void ClearPaint()
    {
        base.ClearPaint();
        AssignPaintTextureAssetReference(null);
    }

    public void AssignPaintTextureAssetReference(AssetReference? assetReference)
    {
        if (Proxy == null || Proxy.PaintTextureAssetReference?.AssetGUID == assetReference?.AssetGUID) return;
        Proxy.PaintTextureAssetReference = assetReference;
        Proxy.SaveData();
    }

    public void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture)
    {
        AssignPaintTextureAssetReference(assetReference);
        if (applyTexture) Fetch(assetReference, OnPaintTextureLoaded);
    }

    public void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle)
    {
        if (asyncOperationHandle.Result is { } texture) SetPattern(texture, null);
    }
}

/// <summary>Represents a wall or a floor while it is not loaded, and saves its pattern.</summary>
public sealed class PaintableSurfaceProxy : GameObjectProxy<PaintableSurfaceProxyData>
{
    public AssetReference? PaintTextureAssetReference
    {
        get => Data.PaintTextureAssetReference;
        set => Data.PaintTextureAssetReference = value;
    }

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        SetInstanceData((SceneObject)instance, this);
    }

    public static void SetInstanceData(SceneObject instance, PaintableSurfaceProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(instance);
        if (instance.InChildren<PaintableSurfaceTarget>(inactive: true) is not { } surface) return;
        surface.Proxy = proxy;
        surface.Initialize();
        surface.SetPaintByAssetReference(proxy.PaintTextureAssetReference, applyTexture: true);
    }
}
