namespace Engine;

/// <summary>Post-processing settings, which are applied after an image has been rendered.</summary>
public sealed class PostProfile : SettingsAsset
{
    /// <summary>How much the corners of the image are darkened.</summary>
    [Authored] public float Vignette { get; set; } = 1;
    [Authored] public float Saturation { get; set; } = 1;
}

/// <summary>
/// Applies post-processing settings to cameras, either everywhere or only within a radius. If several volumes apply,
/// the one with the highest priority is used.
/// </summary>
public sealed class PostVolume : Component
{
    private static readonly List<PostVolume> s_all = [];

    static PostVolume() => Statics.Resetting += s_all.Clear;

    [Authored] public PostProfile? Profile { get; set; }
    [Authored] public bool IsGlobal { get; set; } = true;
    [Authored] public float Radius { get; set; } = 10;
    [Authored] public float Priority { get; set; }

    protected internal override void OnEnabled() => s_all.Add(this);
    protected internal override void OnDisabled() => s_all.Remove(this);

    /// <summary>
    /// Returns the settings of the volume that affects a camera, or null if none does and the default settings apply.
    /// Only cameras with a <see  cref="PostLayer"/> are affected.
    /// </summary>
    internal static PostProfile? For(Camera camera)
    {
        if (s_all.Count == 0 || camera.Get<PostLayer>() is not { IsActiveAndEnabled: true } layer) return null;
        PostVolume? best = null;
        foreach (var volume in s_all)
        {
            if (volume.Profile is not { IsGone: false } || !layer.VolumeLayers.Has(volume.Object.Layer)) continue;
            if (best?.Priority > volume.Priority) continue;
            if (volume.IsGlobal || volume.Contains((layer.Trigger ?? camera.Transform).Position)) best = volume;
        }
        return best?.Profile;
    }

    private bool Contains(Vector3 point) => Vector3.Distance(Transform.Position, point) < Radius;
}

/// <summary>Makes the camera on the same object use the post-processing volumes on some layers.</summary>
public sealed class PostLayer : Component
{
    [Authored] public LayerMask VolumeLayers { get; set; } = LayerMask.All;
    /// <summary>
    /// A volume with a radius affects the camera while this object is within the radius. If null, the position of the
    /// camera itself is used.
    /// </summary>
    [Authored] public Transform? Trigger { get; set; }
}
