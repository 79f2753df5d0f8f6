using Kestry.Core;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Moves the cameras of a room, which are children of this object. They show the characters from nearby. When the
/// player touches an item in a tray, the cameras move back and show the whole room, until edit mode ends.
/// </summary>
public sealed class DollhouseCameraDistance : Component
{
    private const float SmoothTime = 0.25f;                  // seconds

    /// <summary>
    /// Two positions of this object, relative to its parent: one shows the whole room, and the other one shows the
    /// characters from nearby.
    /// </summary>
    [Authored] private Vector3 _editModePosition = default, _closePosition = default;
    /// <summary>How far the cameras look down, in degrees.</summary>
    [Authored] private float _editModePitch = 0, _closePitch = 0;
    /// <summary>
    /// Replaces <see cref="_closePitch"/> while the trays are open, because they cover the lower part of the picture.
    /// </summary>
    [Authored] private float _closePitchAboveTrays = 0;

    [Authored] private DollhouseCameraTouchHandler? _touchHandler = null;

    private float _closeness, _closenessVelocity;            // 0 if the whole room is visible, 1 at the close position
    private float _pitch, _pitchVelocity;
    private bool _isEditMode, _isFurnishing, _hasShownCharacters;

    /// <summary>Position of this object when the cameras are close to the characters, in world space.</summary>
    public Vector3 ClosePosition => Transform.Parent?.ToWorld(_closePosition) ?? _closePosition;

    protected override void OnEnabled() => Place(1, _closePitch);

    protected override void Update()
    {
        var room = CoreServices.Get<IDollhouseService>();
        bool wasEditMode = _isEditMode;
        _isEditMode = room is { IsEnabled: true };
        _isFurnishing = _isEditMode && (_isFurnishing || room!.IsDragging);
        // Look at the characters when edit mode begins for the first time, usually when the player enters the room, and
        // whenever it ends. If edit mode begins again later, the cameras stay where the player has moved them.
        if (wasEditMode && !_isEditMode || _isEditMode && !_hasShownCharacters) LookAtCharacters();

        float closeness = _isFurnishing ? 0 : 1;
        float closePitch = _isEditMode ? _closePitchAboveTrays : _closePitch;
        float pitch = _isFurnishing ? _editModePitch : closePitch;
        if (_closeness != closeness || _pitch != pitch)
            Place(Approach(_closeness, closeness, ref _closenessVelocity), Approach(_pitch, pitch, ref _pitchVelocity));

        static float Approach(float from, float to, ref float velocity) =>
            Maths.SmoothDamp(from, to, ref velocity, SmoothTime, float.PositiveInfinity, Clock.Delta);
    }

    private void LookAtCharacters()
    {
        _hasShownCharacters = true;
        float left = float.PositiveInfinity, right = float.NegativeInfinity;
        foreach (var character in Objects.FindActive<FurniturePlacementAnimatedProp>())
        {
            float x = character.Transform.Position.X;
            (left, right) = (Math.Min(left, x), Math.Max(right, x));
        }
        if (left <= right) _touchHandler!.SetTargetPosition((left + right) / 2);
    }

    private void Place(float closeness, float pitch)
    {
        (_closeness, _pitch) = (closeness, pitch);
        Transform.LocalPosition = Vector3.Lerp(_editModePosition, _closePosition, closeness);
        Transform.LocalEuler = new(pitch, 0, 0);
    }
}
