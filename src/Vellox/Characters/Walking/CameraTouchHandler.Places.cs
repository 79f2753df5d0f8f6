namespace Kestry.Characters;

// The view follows the character, so a still finger is soon above something else. What counts is where it has stopped.
// This file remembers which place the finger means there.
public sealed partial class CameraTouchHandler
{
    // The exit on which the finger has stopped, or the ground in front of the house, tree or prop on which it has
    // landed. Null if the finger only means a direction.
    private Vector3? _place;
    private Vector2 _stopPosition;                          // of the finger, on the screen
    private Vector3 _stopPoint;                             // what was below the finger, in the world

    private bool IsOnExit => _place is { } place && ExitGate.FindAt(place) is not null;

    /// <summary>True if the finger is so far from where it has stopped that it may mean something else.</summary>
    /// <remarks>
    /// It still means the same place if it follows this place while the view moves, or if the player taps again without
    /// aiming well.
    /// </remarks>
    private bool HasMovedOn
    {
        get
        {
            if (_place is null) return TapLimits.HasDrifted(_stopPosition, _touchPosition);
            var stopPoint = _camera!.WorldToScreen(_stopPoint).XY();
            return !TapSeries.IsSamePosition(_stopPosition, _touchPosition)
                && !TapSeries.IsSamePosition(stopPoint, _touchPosition);
        }
    }

    /// <summary>Remembers which place the finger means if it stays where it is.</summary>
    /// <param name="hasLanded">
    /// False if the finger has come over the ground. Then, it may only be passing over a gate or a house.
    /// </param>
    private void FindPlace(bool hasLanded)
    {
        if (_camera == null) return;
        var ray = _camera.ScreenRay(_touchPosition);
        var touched = FindTouchedObject(_camera, ray);
        _stopPosition = _touchPosition;
        _stopPoint = touched?.Point ?? ray.Origin + ray.Direction * SkyDistance;
        if (!hasLanded) _place = FindGroundOn(ray) is { } ground ? ExitGate.FindAhead(ground, CharacterPosition) : null;
        else if (FindGroundBelow(touched, _touchPosition) is null) _place = FindExit(_touchPosition);
        else _place = FindGround(_touchPosition, isHeld: false);
    }
}
