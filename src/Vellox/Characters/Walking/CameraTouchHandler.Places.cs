namespace Kestry.Characters;

// The view follows the character, so a resting finger is soon above something else. This file remembers the place that
// was under the finger when it stopped.
public sealed partial class CameraTouchHandler
{
    private const float EdgeWidth = 0.05f;                  // of the screen, as a fraction of its width
    private const float WaitTime = 1;                       // seconds that the character waits in front of a house

    // The exit on which the finger has stopped, or the ground in front of the house, tree or prop on which it has
    // landed. Null if the finger only means a direction.
    private Vector3? _place;
    private Vector2 _stopPosition;                          // of the finger, on the screen
    private Vector3 _stopPoint;                             // what was below the finger, in the world
    private double _waitStart;                              // when the character has stopped in front of a house

    private bool IsOnExit => _place is { } place && ExitGate.FindAt(place) is not null;

    /// <summary>True if the finger has moved so far from the place that the player may mean another one.</summary>
    /// <remarks>
    /// False if the finger only follows the place while the view moves, or if the player taps again and aims badly.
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

    /// <summary>Remembers the place that is now under the finger.</summary>
    /// <param name="hasLanded">
    /// False if the finger has slid here over the ground. Then, it may only be passing over a gate or a house.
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
