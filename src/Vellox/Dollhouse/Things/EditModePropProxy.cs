namespace Kestry.Vellox.Props;

/// <summary>Stands for a thing in the room.</summary>
public sealed class EditModePropProxy : StageModePropProxy<EditModePropData>
{
    private const float Reach = 2.5f;                        // metres from the floor to the top of the highest cupboard

    public int OrientationIndex { get => Data.OrientationIndex; set => Data.OrientationIndex = value; }
    public AssetReference? PaintTextureAssetReference { get => Data.PaintTextureAssetReference; set => Data.PaintTextureAssetReference = value; }

    /// <summary>None until it has come.</summary>
    public EditModeProp? Prop => AssetInstance is SceneObject instance && instance != null ? instance.Get<EditModeProp>() : null;

    /// <summary>It comes out of the tray as it was made, however it was turned and painted before.</summary>
    public void SetupDefaultAssetInstance()
    {
        (OrientationIndex, PaintTextureAssetReference) = (0, null);
        Transform.LocalRotation = Quaternion.Identity;
    }

    protected override void OnInstanceCreated(object instance)
    {
        // A file may say anything.
        if (!IsReachable(Transform.Position) && Navigation.Nearest(Vector3.Zero, float.MaxValue, Navigation.AllAreas, out var inside)) Transform.Position = inside.Point;
        base.OnInstanceCreated(instance);
        SetInstanceData(instance as SceneObject, this);
    }

    public static void SetInstanceData(SceneObject? gameObject, EditModePropProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(gameObject);
        if (gameObject.Get<EditModeProp>() is { } prop) prop.Proxy = proxy;
    }

    private static bool IsReachable(Vector3 place) => float.IsFinite(Vector3.Dot(place, Vector3.One)) && Navigation.Nearest(place, Reach, Navigation.AllAreas, out _);
}
