using Kestry.Vellox.Activities;

namespace Kestry.Vellox.UI;

/// <summary>For what the child is shown before all controls of a place: a question, the map or the way out comes before it all the same.</summary>
public sealed class HideBehindViews : Component
{
    private const float FarBack = 600;                      // behind them

    private float _depth;

    protected override void OnEnabled() => _depth = Transform.LocalPosition.Z;
    protected override void OnDisabled() => StandAt(_depth);
    protected override void Update() => StandAt(StageVisibility.IsStageVisible ? _depth : _depth + FarBack);

    private void StandAt(float depth) => Transform.LocalPosition = Transform.LocalPosition with { Z = depth };
}
