using Kestry.Collections;
using Kestry.Patterns.Pooling;
using Kestry.Splines;
using Kestry.Splines.Extensions;
using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Skills;

/// <summary>
/// A trail of checkpoints for the player character. Only some checkpoints ahead of the character are visible.
/// </summary>
/// <remarks>
/// When the character touches a checkpoint, this completes it and all checkpoints before it. More checkpoints appear as
/// the character advances. If <see cref="FollowPathData.PulseCheckpoints"/> is true, the visible checkpoints are
/// highlighted one after the other while there is no progress. When the whole trail is complete, another path is
/// selected for the next trail.
/// </remarks>
public sealed class FollowPath : IDisposable
{
    private const float MinSpacing = 0.05f, MaxSplineRatio = 0.999f, MinLength = 0.00001f, MinStep = 0.00001f;
    private const float SecondsPerCheckpoint = 0.05f;
    private const int Resolution = 10;

    private readonly Handle<FollowPathData> _dataHandle;
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<List<SplineAsset>> _splinePaths = [];         // one list for each PathSet in _followPathData
    private readonly List<Handle<SplineAsset>> _splinePathHandles = [];
    private readonly List<PathCheckpoint> _activeCheckpoints = [];
    private ShuffleBag<int> _availableSets = null!;
    // One bag for each PathSet in _followPathData.
    private List<ShuffleBag<SplineAsset>> _availableSplinePaths = null!;
    private Handle<SceneObject>? _checkpointAssetHandle;
    private FollowPathData? _followPathData;
    private GameObjectPool? _checkpointPool;
    private Transform? _pathContainer;
    private StageTimer? _checkpointRevealingTimer;
    private RepeatingStageTimer? _blinkTimer;
    private SplineAsset? _nextSplinePathToUse;
    private int _assetsToLoadCount;
    private int _currentPathSet;
    private int _currentlyPulsingCheckpoint;
    // What the player sees: the first checkpoint that is not complete, and the last one that has appeared.
    private int _revealRangeStart, _revealRangeEnd = -1;
    // What the player should see: the first checkpoint ahead of the character, and the last one that should be visible.
    // The other range follows this one step by step.
    private int _showingRangeStart, _showingRangeEnd;
    private bool _finalCheckpointWasReplaced;

    /// <param name="data">Asset path of the <see cref="FollowPathData"/>, or a reference to it.</param>
    public FollowPath(object data)
    {
        _dataHandle = Content.Load<FollowPathData>(data);
        _dataHandle.Completed += OnDataLoaded;
    }

    /// <summary>Raised once for each completed checkpoint.</summary>
    public event Action? CheckpointCollided;
    /// <summary>Raised when everything has been loaded. Not raised if the data contains no usable path.</summary>
    public event Action<FollowPath>? DataLoaded;
    /// <summary>Raised when a checkpoint has appeared. Passes its index and the total number of checkpoints.</summary>
    public event Action<int, int>? CheckpointsRevealed;

    /// <summary>Invoked when the last checkpoint is touched.</summary>
    public EventWrapper PathCompleted { get; } = new();
    public bool IsActive { get; private set; }

    public int LastActiveCheckpointIndex => _activeCheckpoints.Count - 1;
    public int LastRevealedCheckpointIndex => _revealRangeEnd;
    /// <summary>
    /// True if the goal of the trail is visible. Some checkpoints on the way to the goal may still be hidden, because
    /// they appear one after the other.
    /// </summary>
    public bool IsGoalShown => _activeCheckpoints is [.., { CheckpointObject.ActiveSelf: true }];
    public PathCheckpoint? FirstShowingCheckpoint =>
        IsActive && _showingRangeStart < _activeCheckpoints.Count ? _activeCheckpoints[_showingRangeStart] : null;
    /// <summary>The end of the visible part of the trail. This checkpoint may not have appeared yet.</summary>
    public PathCheckpoint? LastShowingCheckpoint => _activeCheckpoints.ElementAtOrDefault(_showingRangeEnd);
    /// <summary>Position of the point where the mission starts.</summary>
    public Vector3 CurrentPathStartingIndicator1 => CurrentSet.StartingIndicator1;
    /// <summary>Position of the NPC.</summary>
    public Vector3 CurrentPathStartingIndicator2 => CurrentSet.StartingIndicator2;
    /// <summary>Rotation of the NPC, in degrees.</summary>
    public float CurrentPathStartingFloat1 => CurrentSet.StartingFloat1;

    private PathSet CurrentSet => _followPathData!.PathSets![_currentPathSet]!;

    // ---- Initialization ----

    private void OnDataLoaded(Handle<FollowPathData> handle)
    {
        if (handle.Result is not { } data)
        {
            Log.Error("Path Data failed to load!");
            return;
        }
        _followPathData = data;
        if (data.PoolTagName is { } poolTag)
            _checkpointPool = _locator.GetNearest(poolTag, Vector3.Zero, Scene.Active)?.Get<GameObjectPool>();
        if (data.ContainerTagName.Length > 0)
            _pathContainer = _locator.GetNearest(data.ContainerTagName, Vector3.Zero)?.Transform;
        if (_checkpointPool is null)
            Log.Error($"\"{data.Name}\": no object with the tag \"{data.PoolTagName}\" and a GameObjectPool found; the trail is disabled");
        if (_checkpointPool is null || data.PathSets is not { } sets) return;

        // Begin with 1, and subtract it at the end of this method. Otherwise, loading could be complete before all
        // assets have been requested.
        _assetsToLoadCount = 1;
        if (data.CheckpointAssetReference is { KeyIsValid: true } template)
        {
            _assetsToLoadCount++;
            _checkpointAssetHandle = Content.Load<SceneObject>(template);
            _checkpointAssetHandle.Completed += OnTemplateLoaded;
        }
        for (int j = 0; j < sets.Count; j++) LoadSet(j, sets[j]?.SplinePathAssets);
        OnAssetLoaded();
    }

    private void OnTemplateLoaded(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        // The error was logged above; without the template, the trail cannot be used.
        if (handle.Result is not { } template) return;
        _checkpointPool!.Prefab = template;
        OnAssetLoaded();
    }

    private void LoadSet(int j, IReadOnlyList<AssetReference?>? references)
    {
        _splinePaths.Add([]);
        if (references is null) Log.Warning($"Missing Spline Path Set detected at index {j}");
        for (int i = 0; i < references?.Count; i++)
        {
            if (references[i] is not { KeyIsValid: true } reference)
            {
                Log.Warning($"Missing Spline Path Set asset detected at index {j},{i}");
                continue;
            }
            _assetsToLoadCount++;
            var handle = Content.Load<SplineAsset>(reference);
            _splinePathHandles.Add(handle);
            handle.Completed += done =>
            {
                if (done.Error is { } error) Log.Exception(error);
                if (done.Result is { } spline && HasLength(spline)) _splinePaths[j].Add(spline);
                OnAssetLoaded();
            };
        }
    }

    private static bool HasLength(SplineAsset spline)
    {
        if (spline.ControlPointCount > 0 && spline.CalculateArcLength() > 0) return true;
        Log.Warning($"Spline \"{spline.Name}\" has no length and is ignored");
        return false;
    }

    private void OnAssetLoaded()
    {
        if (--_assetsToLoadCount > 0) return;
        if (_checkpointPool!.Prefab?.Get<PathCheckpoint>() is null)
        {
            Log.Error($"\"{_followPathData!.Name}\" has no checkpoint template with a PathCheckpoint component; the trail is disabled");
            return;
        }
        if (_splinePaths.TrueForAll(static paths => paths.Count == 0))
        {
            Log.Warning($"\"{_followPathData!.Name}\" has no usable spline; the trail is disabled");
            return;
        }
        FillPool();
        _availableSets = new(Enumerable.Range(0, _splinePaths.Count).Where(j => _splinePaths[j].Count > 0));
        _availableSplinePaths = _splinePaths.ConvertAll(static paths => new ShuffleBag<SplineAsset>(paths));
        ChooseNewPath();
        Guard.Raise(DataLoaded, this);
    }

    /// <summary>Creates the checkpoints in advance, one after the other.</summary>
    /// <remarks>Creating all of them in the same frame would be noticeable.</remarks>
    private void FillPool()
    {
        float spacing = Math.Max(_followPathData!.CheckpointSpacing, MinSpacing);
        float maxLength = _splinePaths.SelectMany(static paths => paths).Max(static path => path.CalculateArcLength());
        _checkpointPool!.TemporalFill((int)(maxLength / spacing) + 2, SecondsPerCheckpoint);
    }

    // ---- Path selection ----

    /// <summary>Selects a start position and a path at random.</summary>
    /// <remarks>Neither is repeated before all others have been used.</remarks>
    private void ChooseNewPath()
    {
        _currentPathSet = _availableSets.GetNext();
        _nextSplinePathToUse = _availableSplinePaths[_currentPathSet].GetNext();
    }

    // ---- Placement ----

    public void StartPath()
    {
        var data = _followPathData!;
        PlaceCheckpointsAlongPathSpline(
            _activeCheckpoints,
            _checkpointPool!,
            _pathContainer,
            _nextSplinePathToUse!,
            data.CheckpointSpacing,
            data.SideStepSpacing);
        ClearPathProperties();
        _showingRangeEnd = Math.Min(data.VisibleCheckpointCount - 1, LastActiveCheckpointIndex);
        _blinkTimer = new(this, data.CheckpointPulseFrequency);
        _blinkTimer.Completed += BlinkNextCheckpoint;
        _checkpointRevealingTimer = new(this, data.CheckpointRevealRate);
        _checkpointRevealingTimer.Completed += RevealNextCheckpoint;
        _currentlyPulsingCheckpoint = _showingRangeStart;
        _checkpointRevealingTimer.Start();
        foreach (var checkpoint in _activeCheckpoints)
        {
            checkpoint.Collided += OnCheckpointCollided;
            checkpoint.CheckpointObject.SetActive(false);
        }
        IsActive = true;
    }

    private void ClearPathProperties()
    {
        _finalCheckpointWasReplaced = false;
        (_revealRangeEnd, _revealRangeStart, _showingRangeStart) = (-1, 0, 0);
    }

    /// <summary>Places checkpoints at regular distances, beginning at the start of the spline.</summary>
    /// <remarks>There may be no checkpoint exactly at its end.</remarks>
    public static void PlaceCheckpointsAlongPathSpline(
        List<PathCheckpoint> checkpoints,
        GameObjectPool pool,
        Transform? container,
        SplineAsset spline,
        float checkpointSpacing,
        float sideStepSpacing)
    {
        float spacing = Math.Max(checkpointSpacing, MinSpacing);
        float step = GetSplineRatioSpacing(spline, spacing, Resolution);
        var previous = spline.GetPoint(0).Position;
        Add(previous, Direction(previous, spline.GetPoint(0.001f).Position), leftStep: true);
        if (!(step <= MaxSplineRatio)) return;              // written with a negation, because the step can be NaN

        float accumulated = 0;
        bool isLeftStep = false;
        for (float t = step; t <= MaxSplineRatio; t += step)
        {
            var sample = spline.GetPoint(t).Position;
            accumulated += Vector3.Distance(sample, previous);
            while (accumulated >= spacing)
            {
                accumulated -= spacing;
                var position = sample + accumulated * Direction(sample, previous);
                Add(position, Direction(previous, position), isLeftStep);
                isLeftStep = !isLeftStep;
                previous = position;
            }
            previous = sample;
        }

        void Add(Vector3 position, Vector3 direction, bool leftStep) =>
            checkpoints.Add(CreateCheckpoint(pool, container, position, direction, sideStepSpacing, leftStep));
    }

    private static Vector3 Direction(Vector3 from, Vector3 to)
    {
        var offset = to - from;
        return offset.Length() > MinLength ? Vector3.Normalize(offset) : Vector3.Zero;
    }

    /// <summary>Returns the distance between two samples of the spline, as a fraction of its length.</summary>
    /// <remarks>
    /// Returns infinity for a very short spline, which only has a checkpoint at the start.
    /// A spline is very short if the squared distances between its control points add up to 3 or less.
    /// <para>Uses squared distances instead of lengths: the checkpoints of all existing trails depend on that.</para>
    /// </remarks>
    private static float GetSplineRatioSpacing(SplineAsset spline, float checkpointSpacing, int resolution)
    {
        float squares = 0, total = 0;
        for (int i = 1; i < spline.ControlPointCount; i++)
        {
            var point = spline.GetControlPoint(i).Position;
            squares += Vector3.DistanceSquared(spline.GetControlPoint(i - 1).Position, point);
        }
        float coarse = Math.Max(1 / (squares / 3), MinStep);
        if (coarse < 1)
        {
            var previous = spline.GetPoint(0).Position;
            for (float t = coarse; t < 1; t += coarse)
            {
                var sample = spline.GetPoint(t).Position;
                total += Vector3.DistanceSquared(sample, previous);
                previous = sample;
            }
        }
        return Math.Max(1 / (total / checkpointSpacing) / resolution, MinStep);
    }

    private static PathCheckpoint CreateCheckpoint(
        GameObjectPool pool,
        Transform? container,
        Vector3 position,
        Vector3 direction,
        float sideStepSpacing,
        bool leftStep)
    {
        var checkpoint = pool.Get()!.Transform;
        if (container is not null) checkpoint.SetParent(container);
        float sideStep = leftStep ? -sideStepSpacing : sideStepSpacing;
        checkpoint.Position = position + sideStep * Vector3.Cross(direction, Vector3.UnitY);
        if (direction != Vector3.Zero) checkpoint.LookAlong(direction);
        return checkpoint.Object.Get<PathCheckpoint>()
            ?? throw new MissingComponentException(checkpoint.Object, typeof(PathCheckpoint));
    }

    /// <summary>
    /// Replaces the last checkpoint by another one, such as the haystack at the end of a critter rescue.
    /// </summary>
    public void ReplaceFinalCheckpoint(PathCheckpoint checkpoint)
    {
        ArgumentNullException.ThrowIfNull(checkpoint);
        if (!IsActive) return;
        var replaced = _activeCheckpoints[^1];
        if (_pathContainer is not null) checkpoint.CheckpointObject.Transform.SetParent(_pathContainer);
        checkpoint.CheckpointObject.Transform.Position = replaced.CheckpointObject.Transform.Position;
        checkpoint.CheckpointObject.SetActive(false);
        ReturnToPool(replaced);
        _activeCheckpoints[^1] = checkpoint;
        checkpoint.Collided += OnCheckpointCollided;
        _finalCheckpointWasReplaced = true;
    }

    // ---- Visibility ----

    public void SetCheckpointsActive(int startIndex, int count, bool isActive)
    {
        for (int i = startIndex; i < startIndex + count && i < _activeCheckpoints.Count; i++)
            _activeCheckpoints[i].CheckpointObject.SetActive(isActive);
    }

    /// <summary>
    /// Processes one checkpoint per call. Completes a checkpoint that the character has passed, or shows a new one if
    /// there is no such checkpoint.
    /// </summary>
    private void RevealNextCheckpoint(ITimer timer)
    {
        int last = LastActiveCheckpointIndex;
        if (last < 0) return;
        if (_revealRangeStart < _showingRangeStart)
        {
            int completed = _revealRangeStart;
            _revealRangeStart = Math.Min(completed + 1, last);
            _activeCheckpoints[completed].SetCheckpointComplete();
            Guard.Raise(CheckpointCollided);
        }
        else if (_revealRangeEnd < _showingRangeEnd)
        {
            _revealRangeEnd = Math.Min(_revealRangeEnd + 1, last);
            _activeCheckpoints[_revealRangeEnd].CheckpointObject.SetActive(true);
            Guard.Raise(CheckpointsRevealed, _revealRangeEnd, _activeCheckpoints.Count);
        }
        if (!IsActive) return;                              // aborted by an event handler

        var goal = _activeCheckpoints[last].CheckpointObject;
        bool isNearGoal = _activeCheckpoints.Count - _revealRangeStart <= _followPathData!.EndRevealCheckpointCount;
        if (isNearGoal && !goal.ActiveSelf) goal.SetActive(true);
        if (_revealRangeStart != _showingRangeStart || _revealRangeEnd != _showingRangeEnd) timer.Start();
        else if (_followPathData!.PulseCheckpoints) _blinkTimer!.Start();
    }

    private void BlinkNextCheckpoint(ITimer timer)
    {
        _activeCheckpoints[_currentlyPulsingCheckpoint].HighlightCheckpoint(_followPathData!.CheckpointPulseDuration);
        if (++_currentlyPulsingCheckpoint > _showingRangeEnd) _currentlyPulsingCheckpoint = _showingRangeStart;
    }

    // ---- Progress ----

    private void OnCheckpointCollided(PathCheckpoint checkpoint)
    {
        int i = _activeCheckpoints.IndexOf(checkpoint), last = LastActiveCheckpointIndex;
        if (i == last) PathCompleted.Invoke();
        else if (i >= _showingRangeStart && i <= _showingRangeEnd)
        {
            _showingRangeStart = Math.Min(i + 1, last);
            if (_showingRangeEnd - _showingRangeStart < _followPathData!.MinimumCheckpointCount) ShowMore(last);
            _blinkTimer!.Stop();
            _checkpointRevealingTimer!.Start();
        }
        _currentlyPulsingCheckpoint = Math.Max(_currentlyPulsingCheckpoint, _showingRangeStart);
    }

    private void ShowMore(int last)
    {
        _showingRangeEnd += _followPathData!.VisibleCheckpointCount;
        if (_showingRangeEnd < last) return;
        // A goal that replaces the last checkpoint only appears when the character is near the end of the trail.
        bool isNearGoal = last - _showingRangeStart <= _followPathData.EndRevealCheckpointCount;
        _showingRangeEnd = _finalCheckpointWasReplaced && !isNearGoal ? last - 1 : last;
    }

    public Vector3 GetCheckpointPosition(int checkpointIndex)
    {
        if (checkpointIndex < 0)
            Log.Warning($"Invalid checkpoint index [{checkpointIndex}]. Returning first checkpoint.");
        int index = Math.Clamp(checkpointIndex, 0, LastActiveCheckpointIndex);
        return _activeCheckpoints[index].CheckpointObject.Transform.Position;
    }

    /// <summary>Returns the squared distance to the nearest checkpoint that has appeared or is about to.</summary>
    /// <remarks>
    /// Ignores the last of these checkpoints, unless it is the only one.
    /// Returns 0 if the trail is not active, or if only the goal is left.
    /// </remarks>
    public float SqrMagnitudeToClosestShowingCheckpoint(Vector3 position)
    {
        if (!IsActive || _showingRangeStart == LastActiveCheckpointIndex) return 0;
        float nearest = float.MaxValue;
        for (int i = 0; i < Math.Max(1, _showingRangeEnd); i++)
        {
            if (i >= _activeCheckpoints.Count)
            {
                Log.Warning("Tried getting the sqrMagnitude to an active checkpoint when the showing range is not valid.");
                break;
            }
            if (_activeCheckpoints[i] == null)
            {
                Log.Warning("Found a null active checkpoint; was _activeCheckpoints cleaned up?");
                break;
            }
            var checkpointPosition = _activeCheckpoints[i].CheckpointObject.Transform.Position;
            nearest = Math.Min(nearest, Vector3.DistanceSquared(position, checkpointPosition));
        }
        return nearest;
    }

    // ---- Cleanup ----

    /// <summary>Removes the trail, but keeps the path on which it appeared.</summary>
    /// <remarks>The next trail appears on the same path.</remarks>
    public void AbortPath() => CleanUp();

    /// <summary>Removes the trail, and selects another path for the next one.</summary>
    public void EndPath()
    {
        CleanUp();
        ChooseNewPath();
    }

    public void Dispose()
    {
        CleanUp();
        foreach (var handle in _splinePathHandles) handle.Release();
        _checkpointAssetHandle?.Release();
        _dataHandle.Release();
    }

    private void CleanUp()
    {
        if (_finalCheckpointWasReplaced && _activeCheckpoints.Count > 0)
        {
            var goal = _activeCheckpoints[^1];
            goal.Collided -= OnCheckpointCollided;
            if (goal != null) Objects.Destroy(goal.CheckpointObject);
            _activeCheckpoints.RemoveAt(LastActiveCheckpointIndex);
        }
        foreach (var checkpoint in _activeCheckpoints) ReturnToPool(checkpoint);
        _activeCheckpoints.Clear();
        _checkpointRevealingTimer?.Dispose();
        _blinkTimer?.Dispose();
        (_checkpointRevealingTimer, _blinkTimer) = (null, null);
        ClearPathProperties();
        IsActive = false;
    }

    private void ReturnToPool(PathCheckpoint checkpoint)
    {
        checkpoint.Collided -= OnCheckpointCollided;
        if (checkpoint != null && _checkpointPool != null) _checkpointPool.Release(checkpoint.CheckpointObject);
    }
}
