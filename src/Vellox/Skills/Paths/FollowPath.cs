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
/// A trail of marks to follow on foot. Some of them show ahead of the child; whoever touches one has passed it and all before it, and more come in
/// front. While nobody comes on they shine one after the other. It takes another way each time that one was followed to its end.
/// </summary>
public sealed class FollowPath : IDisposable
{
    private const float SmallestSpacing = 0.05f, WholeWay = 0.999f, NoLength = 0.00001f, SmallestStep = 0.00001f;
    private const float SecondsToMakeOne = 0.05f;
    private const int Resolution = 10;

    private readonly Handle<FollowPathData> _keyReferencesAssetHandle;
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<List<SplineAsset>> _splinePaths = [];         // of each set
    private readonly List<Handle<SplineAsset>> _splinePathHandles = [];
    private readonly List<PathCheckpoint> _activeCheckpoints = [];
    private ShuffleBag<int> _availableSets = null!;
    private List<ShuffleBag<SplineAsset>> _availableSplinePaths = null!;       // of each set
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
    private int _revealRangeStart, _revealRangeEnd = -1;    // the first that is not complete, the last that was revealed
    private int _showingRangeStart, _showingRangeEnd;
    private bool _finalCheckpointWasReplaced;

    /// <summary>One more was passed.</summary>
    public event Action? CheckpointCollided;
    /// <summary>There is a way, and all that it takes.</summary>
    public event Action<FollowPath>? DataLoaded;
    /// <summary>Which one, and of how many.</summary>
    public event Action<int, int>? CheckpointsRevealed;

    /// <param name="data">The path of its data, or a reference.</param>
    public FollowPath(object data)
    {
        _keyReferencesAssetHandle = Content.Load<FollowPathData>(data);
        _keyReferencesAssetHandle.Completed += OnDataLoaded;
    }

    /// <summary>The goal was touched.</summary>
    public EventWrapper PathCompleted { get; } = new();
    public bool IsActive { get; private set; }

    public int LastActiveCheckpointIndex => _activeCheckpoints.Count - 1;
    public int LastRevealedCheckpointIndex => _revealRangeEnd;
    /// <summary>It may come before marks on the way to it: when those that were passed are counted late.</summary>
    public bool IsGoalShown => _activeCheckpoints is [.., { CheckpointObject.ActiveSelf: true }];
    public PathCheckpoint? FirstShowingCheckpoint => IsActive && _showingRangeStart < _activeCheckpoints.Count ? _activeCheckpoints[_showingRangeStart] : null;
    public Vector3 CurrentPathStartingIndicator1 => CurrentSet.StartingIndicator1;
    public Vector3 CurrentPathStartingIndicator2 => CurrentSet.StartingIndicator2;
    public float CurrentPathStartingFloat1 => CurrentSet.StartingFloat1;

    private PathSet CurrentSet => _followPathData!.PathSets![_currentPathSet]!;

    // ---- It comes ----

    private void OnDataLoaded(Handle<FollowPathData> handle)
    {
        if (handle.Result is not { } data)
        {
            Log.Error("Path Data failed to load!");
            return;
        }
        _followPathData = data;
        if (data.PoolTagName is { } poolTag) _checkpointPool = _locator.GetNearest(poolTag, Vector3.Zero, Scene.Active)?.Get<GameObjectPool>();
        if (data.ContainerTagName.Length > 0) _pathContainer = _locator.GetNearest(data.ContainerTagName, Vector3.Zero)?.Transform;
        if (_checkpointPool is null) Log.Error($"\"{data.Name}\": nothing here carries the tag \"{data.PoolTagName}\" and a pool; there will be no trail");
        if (_checkpointPool is null || data.PathSets is not { } sets) return;

        _assetsToLoadCount = 1;                             // until all are asked for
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
        if (handle.Result is not { } template) return;      // no trail can be laid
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
        Log.Warning($"\"{spline.Name}\" has no length and is left out");
        return false;
    }

    private void OnAssetLoaded()
    {
        if (--_assetsToLoadCount > 0) return;
        if (_checkpointPool!.Prefab?.Get<PathCheckpoint>() is null)
        {
            Log.Error($"\"{_followPathData!.Name}\" has no marks to lay; there will be no trail");
            return;
        }
        if (_splinePaths.TrueForAll(static paths => paths.Count == 0))
        {
            Log.Warning($"\"{_followPathData!.Name}\" leads nowhere");
            return;
        }
        FillPool();
        _availableSets = new(Enumerable.Range(0, _splinePaths.Count).Where(j => _splinePaths[j].Count > 0));
        _availableSplinePaths = _splinePaths.ConvertAll(static paths => new ShuffleBag<SplineAsset>(paths));
        ChooseNewPath();
        Guard.Raise(DataLoaded, this);
    }

    /// <summary>The marks are made one by one while nobody needs them yet: all at once would be felt.</summary>
    private void FillPool()
    {
        float spacing = Math.Max(_followPathData!.CheckpointSpacing, SmallestSpacing), longest = _splinePaths.SelectMany(static paths => paths).Max(static path => path.CalculateArcLength());
        _checkpointPool!.TemporalFill((int)(longest / spacing) + 2, SecondsToMakeOne);
    }

    // ---- Which way ----

    /// <summary>All starts come up once before any does again, and so do the ways from each.</summary>
    private void ChooseNewPath()
    {
        _currentPathSet = _availableSets.GetNext();
        _nextSplinePathToUse = _availableSplinePaths[_currentPathSet].GetNext();
    }

    // ---- It is laid ----

    public void StartPath()
    {
        var data = _followPathData!;
        PlaceCheckpointsAlongPathSpline(_activeCheckpoints, _checkpointPool!, _pathContainer, _nextSplinePathToUse!, data.CheckpointSpacing, data.SideStepSpacing);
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

    /// <summary>At even steps, beginning at the very start; none is forced onto the end.</summary>
    public static void PlaceCheckpointsAlongPathSpline(List<PathCheckpoint> checkpoints, GameObjectPool pool, Transform? container, SplineAsset spline, float checkpointSpacing, float sideStepSpacing)
    {
        float spacing = Math.Max(checkpointSpacing, SmallestSpacing), step = GetSplineRatioSpacing(spline, spacing, Resolution);
        var previous = spline.GetPoint(0).Position;
        checkpoints.Add(CreateCheckpoint(pool, container, previous, Direction(previous, spline.GetPoint(0.001f).Position), sideStepSpacing, leftStep: true));
        if (!(step <= WholeWay)) return;                    // also for what is no number

        float accumulated = 0;
        bool isLeft = false;
        for (float t = step; t <= WholeWay; t += step)
        {
            var sample = spline.GetPoint(t).Position;
            accumulated += Vector3.Distance(sample, previous);
            while (accumulated >= spacing)
            {
                accumulated -= spacing;
                var at = sample + accumulated * Direction(sample, previous);
                checkpoints.Add(CreateCheckpoint(pool, container, at, Direction(previous, at), sideStepSpacing, isLeft));
                isLeft = !isLeft;
                previous = at;
            }
            previous = sample;
        }
    }

    private static Vector3 Direction(Vector3 from, Vector3 to) => (to - from) is var way && way.Length() > NoLength ? Vector3.Normalize(way) : Vector3.Zero;

    /// <summary>
    /// How fine to look at the curve. Lengths are squared on both ways: rough where control points lie close, and fine where they lie far apart.
    /// </summary>
    private static float GetSplineRatioSpacing(SplineAsset spline, float checkpointSpacing, int resolution)
    {
        float squares = 0, total = 0;
        for (int i = 1; i < spline.ControlPointCount; i++)
            squares += Vector3.DistanceSquared(spline.GetControlPoint(i - 1).Position, spline.GetControlPoint(i).Position);
        float coarse = Math.Max(1 / (squares / 3), SmallestStep);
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
        return Math.Max(1 / (total / checkpointSpacing) / resolution, SmallestStep);
    }

    private static PathCheckpoint CreateCheckpoint(GameObjectPool pool, Transform? container, Vector3 position, Vector3 direction, float sideStepSpacing, bool leftStep)
    {
        var made = pool.Get()!.Transform;
        if (container is not null) made.SetParent(container);
        made.Position = position + (leftStep ? -sideStepSpacing : sideStepSpacing) * Vector3.Cross(direction, Vector3.UnitY);
        if (direction != Vector3.Zero) made.LookAlong(direction);
        return made.Object.Get<PathCheckpoint>() ?? throw new MissingComponentException(made.Object, typeof(PathCheckpoint));
    }

    /// <summary>Puts the goal in place of the last mark.</summary>
    public void ReplaceFinalCheckpoint(PathCheckpoint checkpoint)
    {
        ArgumentNullException.ThrowIfNull(checkpoint);
        if (!IsActive) return;
        var replaced = _activeCheckpoints[^1];
        if (_pathContainer is not null) checkpoint.CheckpointObject.Transform.SetParent(_pathContainer);
        checkpoint.CheckpointObject.Transform.Position = replaced.CheckpointObject.Transform.Position;
        checkpoint.CheckpointObject.SetActive(false);
        GiveBack(replaced);
        _activeCheckpoints[^1] = checkpoint;
        checkpoint.Collided += OnCheckpointCollided;
        _finalCheckpointWasReplaced = true;
    }

    // ---- It shows ----

    public void SetCheckpointsActive(int startIndex, int count, bool isActive)
    {
        for (int i = startIndex; i < startIndex + count && i < _activeCheckpoints.Count; i++) _activeCheckpoints[i].CheckpointObject.SetActive(isActive);
    }

    /// <summary>One at a time: first those that were passed are complete, then new ones come.</summary>
    private void RevealNextCheckpoint(ITimer timer)
    {
        int last = LastActiveCheckpointIndex;
        if (last < 0) return;
        if (_revealRangeStart < _showingRangeStart)
        {
            int passed = _revealRangeStart;
            _revealRangeStart = Math.Min(passed + 1, last);
            _activeCheckpoints[passed].SetCheckpointComplete();
            Guard.Raise(CheckpointCollided);
        }
        else if (_revealRangeEnd < _showingRangeEnd)
        {
            _revealRangeEnd = Math.Min(_revealRangeEnd + 1, last);
            _activeCheckpoints[_revealRangeEnd].CheckpointObject.SetActive(true);
            Guard.Raise(CheckpointsRevealed, _revealRangeEnd, _activeCheckpoints.Count);
        }
        if (!IsActive) return;                              // somebody who heard of it has called it off

        var goal = _activeCheckpoints[last].CheckpointObject;
        if (!goal.ActiveSelf && _activeCheckpoints.Count - _revealRangeStart <= _followPathData!.EndRevealCheckpointCount) goal.SetActive(true);
        if (_revealRangeStart != _showingRangeStart || _revealRangeEnd != _showingRangeEnd) timer.Start();
        else if (_followPathData!.PulseCheckpoints) _blinkTimer!.Start();
    }

    private void BlinkNextCheckpoint(ITimer timer)
    {
        _activeCheckpoints[_currentlyPulsingCheckpoint].HighlightCheckpoint(_followPathData!.CheckpointPulseDuration);
        if (++_currentlyPulsingCheckpoint > _showingRangeEnd) _currentlyPulsingCheckpoint = _showingRangeStart;
    }

    // ---- Somebody follows it ----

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
        // A goal of its own comes with the end of the way, not with the marks before it.
        bool goalComesLater = _finalCheckpointWasReplaced && last - _showingRangeStart > _followPathData.EndRevealCheckpointCount;
        _showingRangeEnd = goalComesLater ? last - 1 : last;
    }

    public Vector3 GetCheckpointPosition(int checkpointIndex)
    {
        if (checkpointIndex < 0) Log.Warning($"Invalid checkpoint index [{checkpointIndex}]. Returning first checkpoint.");
        return _activeCheckpoints[Math.Clamp(checkpointIndex, 0, LastActiveCheckpointIndex)].CheckpointObject.Transform.Position;
    }

    /// <summary>To whatever of the trail has shown. At the goal nobody is too far away.</summary>
    public float SqrMagnitudeToClosestShowingCheckpoint(Vector3 position)
    {
        if (!IsActive || _showingRangeStart == LastActiveCheckpointIndex) return 0;
        float nearest = float.MaxValue;
        for (int i = 0; i < _showingRangeEnd; i++)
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
            nearest = Math.Min(nearest, Vector3.DistanceSquared(position, _activeCheckpoints[i].CheckpointObject.Transform.Position));
        }
        return nearest;
    }

    // ---- It goes ----

    /// <summary>The same way is offered again.</summary>
    public void AbortPath() => CleanUp();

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
        _keyReferencesAssetHandle.Release();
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
        foreach (var checkpoint in _activeCheckpoints) GiveBack(checkpoint);
        _activeCheckpoints.Clear();
        _checkpointRevealingTimer?.Dispose();
        _blinkTimer?.Dispose();
        (_checkpointRevealingTimer, _blinkTimer) = (null, null);
        ClearPathProperties();
        IsActive = false;
    }

    private void GiveBack(PathCheckpoint checkpoint)
    {
        checkpoint.Collided -= OnCheckpointCollided;
        if (checkpoint != null && _checkpointPool != null) _checkpointPool.Release(checkpoint.CheckpointObject);
    }
}
