using System.Runtime.CompilerServices;

namespace Kestry.Cameras;

/// <summary>Works out how cameras fill the screen as it is now.</summary>
public sealed class CameraSizeCalculator
{
    private const string AspectPath = "Prefabs/Cameras/CameraAspect";

    private sealed record Sizes(float Own, float Fitted);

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
        // What is too wide gets bars beside the picture, what is too narrow above and below it.
        _viewPort = ratio > _aspectRatio
            ? new((1 - _aspectRatio / ratio) / 2, 0, _aspectRatio / ratio, 1)
            : new(0, (1 - ratio / _aspectRatio) / 2, 1, ratio / _aspectRatio);
        bool followsWidth = limits.FitTo == CameraDimension.Width ? ratio <= max : ratio < min;
        if (limits.ChangeOrthographicSize && followsWidth) _orthographicSize = limits.FixedCameraWidth / _aspectRatio / 2;
    }

    /// <summary>Without settings it stays as it is.</summary>
    public void ApplyAspect(Camera camera)
    {
        if (_aspectLimits is null) return;
        // A window may have this shape for a moment only. A size that somebody else has set meanwhile is the camera's own.
        float own = _sizes.TryGetValue(camera, out var before) && camera.OrthographicSize == before.Fitted ? before.Own : camera.OrthographicSize;
        camera.OrthographicSize = _orthographicSize ?? own;
        _sizes.AddOrUpdate(camera, new(own, camera.OrthographicSize));
        camera.Aspect = _aspectRatio;
        camera.Viewport = _viewPort;
    }
}
