using Kestry.Proxies.Probes;
using Kestry.Tagging;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Layouts;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Trotlings;

public sealed class TrotlingTags(string value) : Tag(value)
{
    public static readonly TrotlingTags TrotlingSpawnPoint = new("TrotlingSpawnPoint");
}

/// <summary>Where somebody of a layout stands or sits.</summary>
public sealed class NPCSpawnPoint : LayoutSpawnPoint
{
    [Authored] private TrotlingPoseType _idleState = TrotlingPoseType.Standing;
    /// <summary>Whoever comes so near is spoken to; without a size, as near as to all others.</summary>
    [Authored] private Box _interactionBounds = default;
    [Authored] private bool _isInteractive = true;
    [Authored] private RandomVoiceoverVariants? _voiceovers = null;

    public TrotlingPoseType IdleState => _idleState;
    public Box InteractionBounds => _interactionBounds;
    public bool IsInteractive => _isInteractive;
    public RandomVoiceoverVariants? Voiceovers => _voiceovers == null ? null : _voiceovers;
}

/// <summary>Brings the people of a layout, who come and go with the view like everybody else.</summary>
public sealed class TrotlingSpawner : LayoutSpawner
{
    [Authored] private ProxyCullingGroup? _group = null;

    public override void InstantiateAsset(SceneObject spawnedObject)
    {
        var somebody = spawnedObject.Need<TrotlingProxy>();
        if (spawnedObject.InParents<NPCSpawnPoint>() is { } spot) somebody.StandAt(spot);
        _group!.Add(somebody);
    }
}
