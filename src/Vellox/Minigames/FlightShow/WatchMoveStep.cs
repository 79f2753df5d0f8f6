using Kestry.Splines.Extensions;
using Kestry.Utilities;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The friend flies the figure that was just drawn: there, along it, and back or, after the last one, to the middle of the stage.</summary>
public sealed class WatchMoveStep : FlightShowMinigameStep
{
    private const float StillDistanceSquared = 1e-10f;

    private readonly List<SplineDefinition> _splineDefinitions = [];           // still to be flown, the one under way first
    private readonly Queue<SplineAnimation> _currentSplineAnimations = [];
    private float _currentSplineLength, _currentRatio;
    private MoveEffect? _currentMoveEffect;

    public AssetReference? AmazingMoveEffectPrefabReference { get; set; }
    public AssetReference? GreatMoveEffectPrefabReference { get; set; }
    public AssetReference? OopsMoveEffectPrefabReference { get; set; }

    public override bool IsLoaded => Character is not null && _currentMoveEffect is not null;

    public override void Load()
    {
        PlaceAsMade(GetScorePrefabReference(Data!.TraceScores.LastOrDefault()), made => _currentMoveEffect = made.Need<MoveEffect>());
        LoadCharacter();
        base.Load();
    }

    public AssetReference? GetScorePrefabReference(float traceScore) =>
        Config!.Choose(traceScore, AmazingMoveEffectPrefabReference, GreatMoveEffectPrefabReference, OopsMoveEffectPrefabReference);

    public override void StartStep()
    {
        base.StartStep();
        var move = Data!.MoveDefinitions[0];
        _splineDefinitions.AddRange([move.StartSplineDefinition, move.MoveSplineDefinition, Data.MoveDefinitions.Count == 1 ? move.ToCenterSplineDefinition : move.BackToStartSplineDefinition]);
        _splineDefinitions.RemoveAll(static way => way.Spline == null || way.Spline.CalculateArcLength() <= 0);
        if (_splineDefinitions.Count == 0)
        {
            GiveUp($"\"{move.ID}\" has no way to fly");
            return;
        }
        var (first, next) = (_splineDefinitions[0].Spline!.GetPoint(0), _splineDefinitions[0].Spline!.GetPoint(0.01f));
        Character!.Transform.Position = first.Position with { Z = Character.Transform.Position.Z };
        Character.Transform.Rotation = Maths.Look(next.Position - first.Position, first.Normal);
        TakeUpFirstSpline();
        UpdateRunner.UpdateCallback += OnUpdate;
    }

    /// <summary>Only the figure itself leaves something in the air, not the ways there and back.</summary>
    private void TakeUpFirstSpline()
    {
        _currentSplineLength = _splineDefinitions[0].Spline!.CalculateArcLength();
        _currentSplineAnimations.Clear();
        foreach (var animation in _splineDefinitions[0].SplineAnimationData.SplineAnimations) _currentSplineAnimations.Enqueue(animation);
        if (_splineDefinitions[0] == Data!.MoveDefinitions[0].MoveSplineDefinition) _currentMoveEffect!.PlayEffect(Character!.Transform);
        else _currentMoveEffect!.StopEffect();
    }

    // ---- In the air ----

    private void OnUpdate()
    {
        if (Character == null) GiveUp("the friend has left in the middle of the flight");
        else if (Clock.Delta > 0) MoveCharacterOnSplines(Clock.Delta);
    }

    private void MoveCharacterOnSplines(float seconds)
    {
        _currentRatio += Config!.Speed * seconds / _currentSplineLength;
        TryTriggerSplineAnimation();
        if (_currentRatio >= 1 && _splineDefinitions.Count > 1) BeginNextSpline();
        SetCharacterOnSpline();
        if (_currentRatio >= 1 && _splineDefinitions.Count == 1) EndStep();
    }

    /// <summary>At most one a frame: an animator that is told two things at once does only the last.</summary>
    private void TryTriggerSplineAnimation()
    {
        if (!_currentSplineAnimations.TryPeek(out var next) || _currentRatio < next.Ratio) return;
        CharacterAnimator?.SetTrigger(next.AnimationParameter.Hash);
        _currentSplineAnimations.Dequeue();
    }

    /// <summary>What was flown beyond the end counts for the next one.</summary>
    private void BeginNextSpline()
    {
        float beyond = (_currentRatio - 1) * _currentSplineLength;
        _splineDefinitions.RemoveAt(0);
        TakeUpFirstSpline();
        _currentRatio = beyond / _currentSplineLength;
        TryTriggerSplineAnimation();
    }

    private void SetCharacterOnSpline()
    {
        var friend = Character!.Transform;
        var point = _splineDefinitions[0].Spline!.GetPoint(_currentRatio);
        var target = point.Position with { Z = friend.Position.Z };
        var way = point.Position - friend.Position;
        if (Vector3.DistanceSquared(friend.Position, target) < StillDistanceSquared)
        {
            _currentRatio = 1;                               // an open curve rests at its end for a while
            return;
        }
        friend.Position = target;
        friend.Rotation = Maths.Look(way, point.Normal);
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
