using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Props;

// How it is turned, lit and painted.
public partial class EditModeProp
{
    private static readonly PropertyBlock red = new(), pulse = new();

    /// <summary>Degrees, each a tap further.</summary>
    [Authored] private List<float> _possibleOrientations = [0, 90, 180, 270];

    static EditModeProp()
    {
        red.Set("_Color", Color.Red);
        pulse.Set("_PulseEnabled", 1f);
    }

    // ---- It turns ----

    /// <summary>The one of its directions in which it stands; -1 without a proxy, which stores it.</summary>
    public int OrientationIndex
    {
        get => Proxy?.OrientationIndex ?? -1;
        set
        {
            if (Proxy is { } proxy) proxy.OrientationIndex = value;
        }
    }

    /// <summary>As it has room to.</summary>
    protected virtual void RotateToNext()
    {
        if (Proxy is null) return;
        int count = _possibleOrientations.Count, now = SanitizeIndex(OrientationIndex);
        for (int i = 1; i < count; i++)
            if (TryRotateTo((now + i) % count)) return;
    }

    /// <summary>False where it would stand in something.</summary>
    public bool TryRotateTo(int orientationIndex)
    {
        if (Proxy is null) return false;
        float way = AngleAt(orientationIndex) - AngleAt(OrientationIndex);
        if (!IsFree(Transform.Position, HeadingOf(way))) return false;
        SetOrientation(orientationIndex, clearNormalRotation: false);
        SaveData();
        return true;
    }

    /// <param name="clearNormalRotation">It stands upright, too, wherever it was.</param>
    public void SetOrientation(int index, bool clearNormalRotation)
    {
        if (Proxy is not { } proxy) return;
        proxy.OrientationIndex = SanitizeIndex(index);
        if (clearNormalRotation) proxy.Transform.LocalRotation = Quaternion.Identity;
        var up = Transform.Up;
        proxy.Transform.LocalRotation = HeadingOf(AngleAt(index));
        proxy.Transform.Rotation = Maths.FromTo(Transform.Up, up) * proxy.Transform.Rotation;
        CarryAlong();
    }

    private float AngleAt(int index) => _possibleOrientations.Count > 0 ? _possibleOrientations[SanitizeIndex(index)] : throw new NullReferenceException("The list of possible orientations was empty.");
    private int SanitizeIndex(int index) => index >= 0 && index < _possibleOrientations.Count ? index : 0;
    private static Quaternion HeadingOf(float degrees) => Maths.FromEuler(0, degrees, 0);

    // ---- How it looks ----

    public void SetPulse(bool isEnabled) => Show(isEnabled ? pulse : null);

    public void SetRedTintStatus(bool tinted)
    {
        Show(tinted ? red : null);
        foreach (var surface in StackingSurfaces)
            for (int i = 0; i < surface.ParentedProps.Count; i++) surface.ParentedProps[i].SetRedTintStatus(tinted);
    }

    private void Show(PropertyBlock? block)
    {
        foreach (var renderer in _meshRenderers)
            if (renderer != null) renderer.SetBlock(block);
    }

    // ---- Its cloth ----

    private PaintableTarget? Cloth => Object.InChildren<PaintableTarget>(inactive: true);

    public void AssignPaintTextureAssetReference(AssetReference? assetReference)
    {
        if (Proxy == null || Proxy.PaintTextureAssetReference?.AssetGUID == assetReference?.AssetGUID) return;
        Proxy.PaintTextureAssetReference = assetReference;
        SaveData();
    }

    public void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture)
    {
        AssignPaintTextureAssetReference(assetReference);
        if (applyTexture) Cloth?.Fetch(assetReference, OnPaintTextureLoaded);
    }

    public void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle)
    {
        if (asyncOperationHandle.Result is { } pattern) Cloth?.SetPattern(pattern, null);
        else Log.Warning($"{Id}: Pattern Texture load returned null.");
    }
}
