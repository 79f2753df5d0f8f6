namespace Engine;

/// <summary>The last touch to a picture.</summary>
public sealed class PostProfile : SettingsAsset
{
    /// <summary>How much darker the corners are.</summary>
    [Authored] public float Vignette { get; set; } = 1;
    [Authored] public float Saturation { get; set; } = 1;
}

/// <summary>Says how pictures are finished, everywhere or near its place. The one with the highest priority counts.</summary>
public sealed class PostVolume : Component
{
    private static readonly List<PostVolume> all = [];

    static PostVolume() => Statics.Resetting += all.Clear;

    [Authored] public PostProfile? Profile { get; set; }
    [Authored] public bool IsGlobal { get; set; } = true;
    [Authored] public float Radius { get; set; } = 10;
    [Authored] public float Priority { get; set; }

    protected internal override void OnEnabled() => all.Add(this);
    protected internal override void OnDisabled() => all.Remove(this);

    /// <summary>What a camera with a <see cref="PostLayer"/> beside it is told; none for the usual finish.</summary>
    internal static PostProfile? For(Camera camera)
    {
        if (all.Count == 0 || camera.Get<PostLayer>() is not { IsActiveAndEnabled: true } layer) return null;
        PostVolume? best = null;
        foreach (var volume in all)
        {
            if (volume.Profile is not { IsGone: false } || !layer.VolumeLayers.Has(volume.Object.Layer) || best?.Priority > volume.Priority) continue;
            if (volume.IsGlobal || Vector3.Distance(volume.Transform.Position, (layer.Trigger ?? camera.Transform).Position) < volume.Radius) best = volume;
        }
        return best?.Profile;
    }
}

/// <summary>Has a camera's picture follow the volumes of some layers.</summary>
public sealed class PostLayer : Component
{
    [Authored] public LayerMask VolumeLayers { get; set; } = LayerMask.All;
    /// <summary>Whose place counts for volumes that are not everywhere; without one the camera's.</summary>
    [Authored] public Transform? Trigger { get; set; }
}
