using Kestry.Tagging;

namespace Kestry.Vellox.Skills;

public sealed class PathTags(string value) : Tag(value)
{
    /// <summary>Objects with this tag activate checkpoints by touching them.</summary>
    public static readonly PathTags FollowPathActivator = new("FollowPathActivator");
}

/// <summary>The trails of a stage, and how their checkpoints appear.</summary>
public class FollowPathData : SettingsAsset
{
    [Authored] private bool _pulseCheckpoints = false;
    [Authored] private AssetReference? _checkpointAssetReference = null;
    /// <summary>Duration of one highlight, and interval between two highlights, in seconds.</summary>
    [Authored] private float _checkpointPulseDuration = 0, _checkpointPulseFrequency = 0;
    /// <summary>Metres.</summary>
    [Authored] private float _checkpointSpacing = 0;
    [Authored] private Tag? _containerTagName = null;
    /// <summary>Seconds between the appearance of two checkpoints.</summary>
    [Authored] private float _checkpointRevealRate = 0;
    /// <summary>The goal appears when only this many checkpoints are left, including the goal itself.</summary>
    [Authored] private int _endRevealCheckpointCount = 0;
    /// <summary>More checkpoints appear when this many or fewer are left ahead of the character.</summary>
    [Authored] private int _minimumCheckpointCount = 0;
    [Authored] private List<PathSet?>? _pathSets = null;
    [Authored] private Tag? _poolTagName = null;
    /// <summary>
    /// Distance of the checkpoints from the path in metres, alternately to the left and to the right.
    /// </summary>
    [Authored] private float _sideStepSpacing = 0;
    /// <summary>Number of checkpoints that appear at the start, and each time that more appear.</summary>
    [Authored] private int _visibleCheckpointCount = 0;

    public bool PulseCheckpoints => _pulseCheckpoints;
    public AssetReference? CheckpointAssetReference => _checkpointAssetReference;
    public float CheckpointPulseDuration => _checkpointPulseDuration;
    public float CheckpointPulseFrequency => _checkpointPulseFrequency;
    public float CheckpointSpacing => _checkpointSpacing;
    public string ContainerTagName => _containerTagName?.Value ?? "";
    public float CheckpointRevealRate => _checkpointRevealRate;
    public int EndRevealCheckpointCount => _endRevealCheckpointCount;
    public int MinimumCheckpointCount => _minimumCheckpointCount;
    public IReadOnlyList<PathSet?>? PathSets => _pathSets;
    public Tag? PoolTagName => _poolTagName;
    public float SideStepSpacing => _sideStepSpacing;
    public int VisibleCheckpointCount => _visibleCheckpointCount;
}

/// <summary>A start position with several paths that begin there.</summary>
[Known]
public sealed class PathSet
{
    /// <summary>Position of the point where the mission starts, and position of the NPC there.</summary>
    [Authored] private Vector3 _startingIndicator1 = default, _startingIndicator2 = default;
    /// <summary>Rotation of the NPC, in degrees.</summary>
    [Authored] private float _startingFloat1 = 0;
    [Authored] private List<AssetReference?>? _splinePathAssets = null;

    public Vector3 StartingIndicator1 => _startingIndicator1;
    public Vector3 StartingIndicator2 => _startingIndicator2;
    public float StartingFloat1 => _startingFloat1;
    public IReadOnlyList<AssetReference?>? SplinePathAssets => _splinePathAssets;
}

public interface IPath;
public interface IPathCheckpoint;

/// <summary>A path that is defined by a list of points.</summary>
/// <remarks>Not used by this app.</remarks>
[Known]
public sealed class Path : IPath
{
    [Authored] private List<Vector3> _pathPoints = [];

    public IReadOnlyList<Vector3> PathPoints => _pathPoints;
}

public sealed class PathAsset : SettingsAsset
{
    [Authored] private Path _path = new();

    public IPath Path => _path;
}
