namespace Kestry.Animations;

/// <summary>Clips that temporarily replace those of an animator.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorClipOverridesAsset : SettingsAsset
{
    [Authored] public OverrideController? Controller { get; set; }
    /// <summary>If true, clips that are not in this asset keep their earlier overrides. If false, the animator plays its own clips instead of them.</summary>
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
