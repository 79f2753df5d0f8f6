using Kestry.Core;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Moves the cameras of a room, which are children of this object. In edit mode, they show the whole room. When edit mode ends, they move closer to the
/// characters.
/// </summary>
public sealed class DollhouseCameraDistance : Component
{
    private const float SmoothTime = 0.25f;                  // seconds

    /// <summary>Position of this object in edit mode and at other times, relative to its parent.</summary>
    [Authored] private Vector3 _editModePosition = default, _closePosition = default;
    /// <summary>How far the cameras look down, in degrees.</summary>
    [Authored] private float _editModePitch = 0, _closePitch = 0;

    [Authored] private DollhouseCameraTouchHandler? _touchHandler = null;

    private float _closeness, _velocity;                     // 0 in edit mode, 1 at the close position
    private bool _isEditMode;

    /// <summary>Position of this object when edit mode is off, in world space.</summary>
    public Vector3 ClosePosition => Transform.Parent?.ToWorld(_closePosition) ?? _closePosition;

    protected override void OnEnabled() => Place(1);

    protected override void Update()
    {
        bool wasEditMode = _isEditMode;
        _isEditMode = CoreServices.Get<IDollhouseService>() is { IsEnabled: true };
        if (wasEditMode && !_isEditMode) LookAtCharacters();
        float goal = _isEditMode ? 0 : 1;
        if (_closeness != goal) Place(Maths.SmoothDamp(_closeness, goal, ref _velocity, SmoothTime, float.PositiveInfinity, Clock.Delta));
    }

    private void LookAtCharacters()
    {
        float left = float.PositiveInfinity, right = float.NegativeInfinity;
        foreach (var character in Objects.FindActive<FurniturePlacementAnimatedProp>())
        {
            float x = character.Transform.Position.X;
            (left, right) = (Math.Min(left, x), Math.Max(right, x));
        }
        if (left <= right) _touchHandler!.SetTargetPosition((left + right) / 2);
    }

    private void Place(float closeness)
    {
        _closeness = closeness;
        Transform.LocalPosition = Vector3.Lerp(_editModePosition, _closePosition, closeness);
        Transform.LocalEuler = new(_editModePitch + (_closePitch - _editModePitch) * closeness, 0, 0);
    }
}
