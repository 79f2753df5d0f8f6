namespace Kestry.Animations;

/// <summary>Clips to be played in place of others for a while.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AnimatorClipOverridesAsset : SettingsAsset
{
    [Authored] public OverrideController? Controller { get; set; }
    /// <summary>What it has no clip for stays as it is; otherwise that goes back to the animator's own.</summary>
    [Authored] public bool IsAdditive { get; set; }
}

public sealed class AnimatorClipOverridesAssetReference(string? guid) : AssetReference(guid)
{
    public AnimatorClipOverridesAssetReference() : this(null) { }
}

public sealed class RuntimeAnimatorControllerReference(string? guid) : AssetReference(guid)
{
    public RuntimeAnimatorControllerReference() : this(null) { }
}
