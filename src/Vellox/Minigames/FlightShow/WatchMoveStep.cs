using Kestry.Splines.Extensions;
using Kestry.Utilities;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The character flies to the figure that was just drawn, along the figure, and back to the start.</summary>
/// <remarks>
/// After the last figure of the show, the character does not return to the start, but flies to the middle of the stage.
/// </remarks>
public sealed class WatchMoveStep : FlightShowMinigameStep
{
    private const float MinMovementSquared = 1e-10f;

    // The remaining splines, beginning with the current one.
    private readonly List<SplineDefinition> _splineDefinitions = [];
    private readonly Queue<SplineAnimation> _currentSplineAnimations = [];
    private float _currentSplineLength, _currentRatio;
    private MoveEffect? _currentMoveEffect;

    public AssetReference? AmazingMoveEffectPrefabReference { get; set; }
    public AssetReference? GreatMoveEffectPrefabReference { get; set; }
    public AssetReference? OopsMoveEffectPrefabReference { get; set; }

    public override bool IsLoaded => Character is not null && _currentMoveEffect is not null;

    public override void Load()
    {
        var effect = GetScorePrefabReference(Data!.TraceScores.LastOrDefault());
        CreateAtTemplatePosition(effect, instance => _currentMoveEffect = instance.Need<MoveEffect>());
        LoadCharacter();
        base.Load();
    }

    /// <summary>Returns the template of the particles for a figure with this score.</summary>
    public AssetReference? GetScorePrefabReference(float traceScore) => Config!.Choose(
        traceScore,
        AmazingMoveEffectPrefabReference,
        GreatMoveEffectPrefabReference,
        OopsMoveEffectPrefabReference);

    public override void StartStep()
    {
        base.StartStep();
        var move = Data!.MoveDefinitions[0];
        bool isLast = Data.MoveDefinitions.Count == 1;
        _splineDefinitions.Add(move.StartSplineDefinition);
        _splineDefinitions.Add(move.MoveSplineDefinition);
        _splineDefinitions.Add(isLast ? move.ToCenterSplineDefinition : move.BackToStartSplineDefinition);
        _splineDefinitions.RemoveAll(static definition =>
            definition.Spline == null || definition.Spline.CalculateArcLength() <= 0);
        if (_splineDefinitions.Count == 0)
        {
            Abort($"the figure \"{move.ID}\" has no spline with a length");
            return;
        }
        var (first, next) = (_splineDefinitions[0].Spline!.GetPoint(0), _splineDefinitions[0].Spline!.GetPoint(0.01f));
        Character!.Transform.Position = first.Position with { Z = Character.Transform.Position.Z };
        Character.Transform.Rotation = Maths.Look(next.Position - first.Position, first.Normal);
        StartFirstSpline();
        UpdateRunner.UpdateCallback += OnUpdate;
    }

    /// <summary>
    /// Starts the first of the remaining splines. The particle effect only runs on the spline of the aerobatic figure
    /// itself, not on the splines before and after it.
    /// </summary>
    private void StartFirstSpline()
    {
        _currentSplineLength = _splineDefinitions[0].Spline!.CalculateArcLength();
        _currentSplineAnimations.Clear();
        foreach (var animation in _splineDefinitions[0].SplineAnimationData.SplineAnimations)
            _currentSplineAnimations.Enqueue(animation);
        if (_splineDefinitions[0] == Data!.MoveDefinitions[0].MoveSplineDefinition)
            _currentMoveEffect!.PlayEffect(Character!.Transform);
        else
            _currentMoveEffect!.StopEffect();
    }

    // ---- Flight ----

    private void OnUpdate()
    {
        if (Character == null) Abort("the character was destroyed during the flight");
        else if (Clock.Delta > 0) MoveCharacterOnSplines(Clock.Delta);
    }

    private void MoveCharacterOnSplines(float seconds)
    {
        _currentRatio += Config!.Speed * seconds / _currentSplineLength;
        TryTriggerSplineAnimation();
        if (_currentRatio >= 1 && _splineDefinitions.Count > 1) StartNextSpline();
        SetCharacterOnSpline();
        if (_currentRatio >= 1 && _splineDefinitions.Count == 1) EndStep();
    }

    /// <summary>Sets at most one trigger per frame.</summary>
    /// <remarks>If several triggers are set in a frame, the animator only follows the last one.</remarks>
    private void TryTriggerSplineAnimation()
    {
        if (!_currentSplineAnimations.TryPeek(out var next) || _currentRatio < next.Ratio) return;
        CharacterAnimator?.SetTrigger(next.AnimationParameter.Hash);
        _currentSplineAnimations.Dequeue();
    }

    /// <summary>
    /// Continues with the next spline. If the character has flown beyond the end of the previous spline, it starts that
    /// much further along the next one.
    /// </summary>
    private void StartNextSpline()
    {
        float excess = (_currentRatio - 1) * _currentSplineLength;
        _splineDefinitions.RemoveAt(0);
        StartFirstSpline();
        _currentRatio = excess / _currentSplineLength;
        TryTriggerSplineAnimation();
    }

    private void SetCharacterOnSpline()
    {
        var transform = Character!.Transform;
        var point = _splineDefinitions[0].Spline!.GetPoint(_currentRatio);
        var target = point.Position with { Z = transform.Position.Z };
        var direction = point.Position - transform.Position;
        if (Vector3.DistanceSquared(transform.Position, target) < MinMovementSquared)
        {
            // The character no longer moves, so it has reached the end of the spline. On an open spline, this happens
            // before the ratio is 1.
            _currentRatio = 1;
            return;
        }
        transform.Position = target;
        transform.Rotation = Maths.Look(direction, point.Normal);
    }

    public override void EndStep()
    {
        UpdateRunner.UpdateCallback -= OnUpdate;
        Data?.RemoveFirstMove();
        base.EndStep();
    }

    protected override void Release()
    {
        UpdateRunner.UpdateCallback -= OnUpdate;
        _currentMoveEffect = null;
        _splineDefinitions.Clear();
        _currentSplineAnimations.Clear();
        base.Release();
    }
}

public sealed class WatchMoveStepAsset : MinigameStepAsset
{
    [Authored] private AssetReference? _characterPrefabReference = null;
    [Authored] private Vector3 _characterStartPosition = default;
    [Authored] private AssetReference? _amazingMoveEffectPrefabReference = null;
    [Authored] private AssetReference? _greatMoveEffectPrefabReference = null;
    [Authored] private AssetReference? _oopsMoveEffectPrefabReference = null;

    public override IMinigameStep Instantiate() => new WatchMoveStep
    {
        CharacterPrefabReference = _characterPrefabReference, CharacterStartPosition = _characterStartPosition, AmazingMoveEffectPrefabReference = _amazingMoveEffectPrefabReference,
        GreatMoveEffectPrefabReference = _greatMoveEffectPrefabReference, OopsMoveEffectPrefabReference = _oopsMoveEffectPrefabReference
    };
}
