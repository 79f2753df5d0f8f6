using Kestry.Proxies.GameObjects;

namespace Kestry.Vellox.Dollhouse.Painting;

/// <summary>A wall or the floor.</summary>
public sealed class PaintableSurfaceTarget : PaintableTarget
{
    private PaintableSurfaceProxy? _proxy;

    protected override AssetReference? Paint
    {
        get => _proxy?.PaintTextureAssetReference;
        set
        {
            if (_proxy is null) return;
            _proxy.PaintTextureAssetReference = value;
            _proxy.SaveData();
        }
    }

    internal void Join(PaintableSurfaceProxy proxy) => _proxy = proxy;

    protected override void OnWake()
    {
        base.OnWake();
        ShowStoredPaint();
    }
}

/// <summary>Stands for a wall or the floor, and remembers its pattern.</summary>
public sealed class PaintableSurfaceProxy : GameObjectProxy<PaintableSurfaceProxyData>
{
    public AssetReference? PaintTextureAssetReference { get => Data.PaintTextureAssetReference; set => Data.PaintTextureAssetReference = value; }

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        (instance as SceneObject)?.InChildren<PaintableSurfaceTarget>(inactive: true)?.Join(this);
    }
}
