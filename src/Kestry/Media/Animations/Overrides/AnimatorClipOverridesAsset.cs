namespace Kestry.Animations;

/// <summary>Clips that temporarily replace those of an animator.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorClipOverridesAsset : SettingsAsset
{
    [Authored] public OverrideController? Controller { get; set; }
    /// <summary>If true, clips that this asset does not replace keep their earlier overrides.</summary>
    /// <remarks>If false, those overrides are removed.</remarks>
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
