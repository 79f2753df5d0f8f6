using System.Runtime.CompilerServices;

namespace Kestry.Cameras;

/// <summary>Fits cameras to the aspect ratio of the display.</summary>
public sealed class CameraSizeCalculator
{
    private const string AspectPath = "Prefabs/Cameras/CameraAspect";

    private sealed record Sizes(float Original, float Fitted);

    private readonly ConditionalWeakTable<Camera, Sizes> _sizes = [];
    private CameraAspect? _aspectLimits;
    private float? _orthographicSize;
    private float _aspectRatio;
    private Rect _viewPort = new(0, 0, 1, 1);

    public void CalculateAspect()
    {
        _orthographicSize = null;
        if ((_aspectLimits ??= Resources.Load<CameraAspect>(AspectPath)) is not { } limits) return;
        var screen = Display.Main.RenderingSize;
        float ratio = screen.X / screen.Y;
        limits.Get(out float min, out float max);
        _aspectRatio = Math.Clamp(ratio, min, max);
        // Displays that are too wide get bars at the sides, those that are too narrow get bars above and below.
        _viewPort = ratio > _aspectRatio
            ? new((1 - _aspectRatio / ratio) / 2, 0, _aspectRatio / ratio, 1)
            : new(0, (1 - ratio / _aspectRatio) / 2, 1, ratio / _aspectRatio);
        bool followsWidth = limits.FitTo == CameraDimension.Width ? ratio <= max : ratio < min;
        if (limits.ChangeOrthographicSize && followsWidth)
            _orthographicSize = limits.FixedCameraWidth / _aspectRatio / 2;
    }

    /// <summary>Leaves the camera unchanged if the app has no <see cref="CameraAspect"/>.</summary>
    public void ApplyAspect(Camera camera)
    {
        if (_aspectLimits is null) return;
        // The window may be resized again, so remember the camera's original size. If other code has changed the size
        // in the meantime, that value is the new original size.
        bool isUnchanged = _sizes.TryGetValue(camera, out var previous) && camera.OrthographicSize == previous.Fitted;
        float original = isUnchanged ? previous!.Original : camera.OrthographicSize;
        camera.OrthographicSize = _orthographicSize ?? original;
        _sizes.AddOrUpdate(camera, new(original, camera.OrthographicSize));
        camera.Aspect = _aspectRatio;
        camera.Viewport = _viewPort;
    }
}
