namespace Kestry.Characters;

// The view follows the character, so a resting finger is soon above something else. This file remembers what was under
// the finger when it stopped.
public sealed partial class CameraTouchHandler
{
    private const float EdgeWidth = 0.05f;                  // of the screen, as a fraction of its width
    private const float WaitTime = 1;                       // seconds that the character waits in front of a house
    private const float StopTime = 0.3f;                    // seconds without movement after which a finger has stopped

    // The exit on which the finger has landed, or the ground in front of the house, tree or prop on which it has
    // landed. Null if it has landed on the ground, or has moved on.
    private Vector3? _place;
    private Vector2 _stopPosition;                          // of the finger, on the screen
    private Vector3 _stopPoint;                             // what was below the finger, in the world
    private double _stopStart;                              // when the finger has arrived at _stopPosition
    private double _waitStart;                              // when the character has stopped in front of a house

    private bool IsOnExit => _place is { } place && ExitGate.FindAt(place) is not null;

    /// <summary>
    /// The exit to which a finger has led the character, and on which it has stopped. Null while the finger moves,
    /// because it may only be passing over the exit.
    /// </summary>
    private Vector3? ExitAtStop => Clock.Time - _stopStart > StopTime ? ExitGate.FindBelow(_stopPoint) : null;

    /// <summary>True if the finger has moved so far that the player may mean something else.</summary>
    private bool HasMovedOn =>
        _place is null ? TapLimits.HasDrifted(_stopPosition, _touchPosition) : HasLeftPlace(isNewTap: false);

    /// <summary>Returns whether the player no longer means the place on which the finger has landed.</summary>
    /// <remarks>
    /// While the view moves, the finger may follow the place, or stay where the place was on the screen. In both cases,
    /// the player still means this place.
    /// </remarks>
    /// <param name="isNewTap">
    /// True for a further tap of a series. If it hits the ground close to the place, the player means this ground.
    /// </param>
    private bool HasLeftPlace(bool isNewTap)
    {
        var place = _camera!.WorldToScreen(_stopPoint).XY();
        var movement = _touchPosition - _stopPosition;
        return IsBeside(_touchPosition) && IsBeside(place + movement);

        bool IsBeside(Vector2 finger) =>
            !TapSeries.IsSamePosition(place, finger)
            || isNewTap && TapLimits.HasDrifted(place, finger) && IsOnOrdinaryGround(finger);
    }

    /// <summary>Returns whether a finger is neither on an object nor on an exit.</summary>
    private bool IsOnOrdinaryGround(Vector2 finger)
    {
        var touched = FindTouchedObject(_camera!, _camera!.ScreenRay(finger));
        return FindGroundBelow(touched, finger) is null
            && FindGround(finger, isHeld: true) is { } ground
            && ExitGate.FindAt(ground) is null;
    }

    /// <summary>Remembers what is now under the finger.</summary>
    /// <param name="hasLanded">
    /// False if the finger has slid here over the ground. Then, it may only be passing over a gate or a house.
    /// </param>
    private void FindPlace(bool hasLanded)
    {
        if (_camera == null) return;
        var ray = _camera.ScreenRay(_touchPosition);
        var touched = hasLanded ? FindTouchedObject(_camera, ray) : null;
        (_stopPosition, _stopStart) = (_touchPosition, Clock.Time);
        _stopPoint = (hasLanded ? touched?.Point : FindPassed(ray)) ?? ray.Origin + ray.Direction * SkyDistance;
        if (!hasLanded) _place = null;
        else if (FindGroundBelow(touched, _touchPosition) is null) _place = FindExit(_touchPosition);
        else _place = FindGround(_touchPosition, isHeld: false);
    }

    /// <summary>Returns the point below a finger that has slid over the ground.</summary>
    /// <remarks>
    /// Such a finger ignores objects, because it may only be passing over them. Only objects behind the gate of an exit
    /// count, such as stairs.
    /// </remarks>
    private Vector3? FindPassed(Ray ray)
    {
        var touched = FindTouchedObject(_camera!, ray);
        return touched is { } hit && ExitGate.FindBehind(hit.Point) is not null ? hit.Point : FindGroundOn(ray);
    }

    /// <summary>Returns the exit on which the finger was lifted.</summary>
    /// <remarks>
    /// The finger must also have stopped there, because the view may have moved the exit under a resting finger.
    /// </remarks>
    private Vector3? FindExitAtEnd()
    {
        if (!IsOnExit && ExitGate.FindAt(_stopPoint) is null) return null;
        if (_goal is { } goal && ExitGate.FindAt(goal) is { } exit) return exit;
        // Characters can't walk behind the gate, so the goal may be elsewhere.
        return FindPassed(_usedRay) is { } point ? ExitGate.FindBehind(point) : null;
    }

    /// <summary>Lets a finger that rests at the left or right edge of the screen lead the character on.</summary>
    /// <remarks>
    /// If the finger has landed on a house, the character first waits in front of it. A player who has only meant the
    /// house lifts the finger then.
    /// </remarks>
    private void LeadOnFromEdge(Navigator agent)
    {
        bool isAtEdge = Math.Abs(_touchPosition.X / Display.Main.RenderingSize.X - 0.5f) > 0.5f - EdgeWidth;
        if (!isAtEdge || !_hasSetDestination || agent.HasPath) _waitStart = Clock.Time;
        else if (Clock.Time - _waitStart > WaitTime) _place = null;
    }
}
