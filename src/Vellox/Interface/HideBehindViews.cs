using Kestry.Vellox.Activities;

namespace Kestry.Vellox.UI;

/// <summary>
/// Keeps an object in front of the UI of the stage, but moves it behind all views that cover the stage, such as the
/// map.
/// </summary>
public sealed class HideBehindViews : Component
{
    private const float HiddenOffset = 600;                 // in units of the parent

    private float _depth;

    protected override void OnEnabled() => _depth = Transform.LocalPosition.Z;
    protected override void OnDisabled() => SetDepth(_depth);
    protected override void Update() => SetDepth(StageVisibility.IsStageVisible ? _depth : _depth + HiddenOffset);

    private void SetDepth(float depth) => Transform.LocalPosition = Transform.LocalPosition with { Z = depth };
}
