namespace Kestry.Vellox.Props;

/// <summary>Represents a prop of the room while it is not loaded, and saves its rotation and pattern.</summary>
public sealed class EditModePropProxy : StageModePropProxy<EditModePropData>
{
    // Metres from the floor to the top of the highest cupboard.
    private const float MaxHeight = 2.5f;

    public int OrientationIndex { get => Data.OrientationIndex; set => Data.OrientationIndex = value; }
    public AssetReference? PaintTextureAssetReference
    {
        get => Data.PaintTextureAssetReference;
        set => Data.PaintTextureAssetReference = value;
    }

    /// <summary>Null until the prop has loaded.</summary>
    public EditModeProp? Prop =>
        AssetInstance is SceneObject instance && instance != null ? instance.Get<EditModeProp>() : null;

    /// <summary>Restores the default rotation and pattern, for a prop that is taken out of its tray again.</summary>
    public void SetupDefaultAssetInstance()
    {
        (OrientationIndex, PaintTextureAssetReference) = (0, null);
        Transform.LocalRotation = Quaternion.Identity;
    }

    protected override void OnInstanceCreated(object instance)
    {
        // The saved position may be invalid.
        if (!IsReachable(Transform.Position)
            && Navigation.Nearest(Vector3.Zero, float.MaxValue, Navigation.AllAreas, out var inside))
            Transform.Position = inside.Point;
        base.OnInstanceCreated(instance);
        SetInstanceData(instance as SceneObject, this);
    }

    /// <summary>Assigns the proxy to its loaded prop.</summary>
    public static void SetInstanceData(SceneObject? gameObject, EditModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(gameObject);
        if (gameObject.Get<EditModeProp>() is { } prop) prop.Proxy = proxy;
    }

    private static bool IsReachable(Vector3 position) =>
        float.IsFinite(Vector3.Dot(position, Vector3.One))
        && Navigation.Nearest(position, MaxHeight, Navigation.AllAreas, out _);
}
