using Kestry.TouchInput;

namespace Kestry.UI.Scrollers;

/// <summary>
/// Calculates the movement of scrollable content while a touch drags it, and while it glides on afterwards.
/// </summary>
internal sealed class Fling
{
    /// <summary>Speeds and distances below are measured in 1/768 of the screen height.</summary>
    /// <remarks>
    /// World units would not work: the same drag can be hundreds of units long on a canvas, but only a few metres in a
    /// stage.
    /// </remarks>
    private const float ScreenHeight = 768;
    private const float MaxSpeed = 300, MinGlideSpeed = 50, Deceleration = 400;
    private const float MinDragDistance = 10;                // because children's fingers don't keep still
    // If a touch rests for longer than this before it ends, the content doesn't glide on.
    private const float MaxRestSeconds = 0.1f;

    private float _touchPosition, _speed;                    // along the scroll axis
    private float _unitLength = 1;                           // length of 1/768 of the screen height, in world units
    private double _lastMoveTime;

    public bool IsDragging { get; private set; }
    public bool IsGliding { get; private set; }

    public void Begin(float touchPosition)
    {
        Stop();
        (_touchPosition, IsDragging) = (touchPosition, false);
    }

    /// <summary>Returns how far the content has to move to stay under the touch, in world units.</summary>
    public float Follow(float touchPosition, TouchHandler handler)
    {
        float pixelsPerUnit = Display.Main.RenderingSize.Y / ScreenHeight;
        float distance = (touchPosition - _touchPosition) / pixelsPerUnit;
        if (!IsDragging && Math.Abs(distance) <= MinDragDistance) return 0;
        float moved = IsDragging ? distance : 0, seconds = (float)(Clock.UnscaledTime - _lastMoveTime);
        if (seconds > 0) _speed = Math.Clamp(moved / seconds, -MaxSpeed, MaxSpeed);
        _touchPosition = touchPosition;
        _lastMoveTime = Clock.UnscaledTime;
        _unitLength = pixelsPerUnit * GetPixelLength(handler);
        IsDragging = true;
        return moved * _unitLength;
    }

    /// <summary>Returns the length of a pixel in world units.</summary>
    /// <remarks>A larger window has more pixels, but shows the same part of the world.</remarks>
    private static float GetPixelLength(TouchHandler handler)
    {
        if (handler is not { EventCamera: { } camera, Owner: { } owner }) return 1;
        return 1 / camera.PixelsPerUnitAt(owner.Transform.Position);
    }

    public void End()
    {
        IsGliding = Math.Abs(_speed) > MinGlideSpeed && Clock.UnscaledTime - _lastMoveTime < MaxRestSeconds;
        IsDragging = false;
    }

    /// <summary>Returns how far the content glides in this frame, in world units, and reduces its speed.</summary>
    public float Glide()
    {
        float speed = _speed - Math.Sign(_speed) * Deceleration * Clock.Delta;
        if (speed * _speed > 0) _speed = speed;
        else Stop();
        return _speed * _unitLength * Clock.Delta;
    }

    public void Stop() => (IsGliding, _speed) = (false, 0);
}
