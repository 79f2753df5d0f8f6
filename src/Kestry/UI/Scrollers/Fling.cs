using Kestry.TouchInput;

namespace Kestry.UI.Scrollers;

/// <summary>How far something long goes while a finger drags it along, and on after that has flung it.</summary>
internal sealed class Fling
{
    private const float ScreenHeight = 768;                  // in the units of all that follows: in a place the same push is only some metres long
    private const float KMaxSpeed = 300, KAutoMoveSpeedTrigger = 50, Slowing = 400;
    private const float KMouvementTrigger = 10;              // small fingers do not keep still
    private const float LongestStop = 0.1f;                  // seconds; a finger that rests longer before it is lifted has stopped it

    private float _finger, _speed;                           // along the way
    private float _unit = 1;                                 // of the world
    private double _moved;

    public bool IsDragging { get; private set; }
    public bool IsGliding { get; private set; }

    public void Begin(float finger)
    {
        Stop();
        (_finger, IsDragging) = (finger, false);
    }

    /// <summary>As far in the world as the finger has gone in the picture.</summary>
    public float Follow(float finger, TouchHandler dragged)
    {
        float pixels = Display.Main.RenderingSize.Y / ScreenHeight, way = (finger - _finger) / pixels;
        if (!IsDragging && Math.Abs(way) <= KMouvementTrigger) return 0;
        float gone = IsDragging ? way : 0, time = (float)(Clock.UnscaledTime - _moved);
        if (time > 0) _speed = Math.Clamp(gone / time, -KMaxSpeed, KMaxSpeed);
        (_finger, _moved, _unit, IsDragging) = (finger, Clock.UnscaledTime, pixels * LengthOfPixel(dragged), true);
        return gone * _unit;
    }

    /// <summary>A large window has more pixels, and shows no more of the world.</summary>
    private static float LengthOfPixel(TouchHandler dragged) => dragged is { EventCamera: { } viewer, Owner: { } owner } ? 1 / viewer.PixelsPerUnitAt(owner.Transform.Position) : 1;

    public void End()
    {
        IsGliding = Math.Abs(_speed) > KAutoMoveSpeedTrigger && Clock.UnscaledTime - _moved < LongestStop;
        IsDragging = false;
    }

    /// <summary>A little slower with each frame.</summary>
    public float Glide()
    {
        float speed = _speed - Math.Sign(_speed) * Slowing * Clock.Delta;
        if (speed * _speed > 0) _speed = speed;
        else Stop();
        return _speed * _unit * Clock.Delta;
    }

    public void Stop() => (IsGliding, _speed) = (false, 0);
}
