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

/// <summary>A position in a layout where an NPC appears, and the settings of this NPC.</summary>
public sealed class NPCSpawnPoint : LayoutSpawnPoint
{
    [Authored] private TrotlingPoseType _idleState = TrotlingPoseType.Standing;
    /// <summary>The NPC greets the player character within these bounds.</summary>
    /// <remarks>If their size is zero, the default distance is used.</remarks>
    [Authored] private Box _interactionBounds = default;
    [Authored] private bool _isInteractive = true;
    [Authored] private RandomVoiceoverVariants? _voiceovers = null;

    public TrotlingPoseType IdleState => _idleState;
    public Box InteractionBounds => _interactionBounds;
    public bool IsInteractive => _isInteractive;
    public RandomVoiceoverVariants? Voiceovers => _voiceovers.OrNull();
}

/// <summary>Spawns the NPCs of a layout. Each NPC is only loaded while the player character is near it.</summary>
public sealed class TrotlingSpawner : LayoutSpawner
{
    [Authored] private ProxyCullingGroup? _group = null;

    public override void InstantiateAsset(SceneObject spawnedObject)
    {
        var proxy = spawnedObject.Need<TrotlingProxy>();
        if (spawnedObject.InParents<NPCSpawnPoint>() is { } spawnPoint) proxy.ApplySpawnPoint(spawnPoint);
        _group!.Add(proxy);
    }
}
