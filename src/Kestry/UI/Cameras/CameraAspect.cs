namespace Kestry.Cameras;

public enum CameraDimension { Width, Height }

/// <summary>The range of aspect ratios that the app's graphics are made for.</summary>
/// <remarks>Other displays get bars at the edges.</remarks>
public sealed class CameraAspect : SettingsAsset
{
    [Authored] private bool _changeOrthographicSize = true;
    [Authored] private Vector2 _screenSizeTallest = Vector2.One;
    [Authored] private Vector2 _screenSizeWidest = Vector2.One;
    [Authored] private CameraDimension _fitTo = CameraDimension.Width;
    [Authored] private float _fixedCameraWidth = 768;

    /// <summary>If false, cameras keep their own orthographic size on all displays.</summary>
    public bool ChangeOrthographicSize => _changeOrthographicSize;
    /// <summary>Whether cameras show the same width or the same height on all displays.</summary>
    public CameraDimension FitTo => _fitTo;
    /// <summary>Width in world units that cameras show on displays that are narrower than supported.</summary>
    /// <remarks>
    /// If <see cref="FitTo"/> is Width, cameras also show this width on all supported displays, but not on wider ones.
    /// </remarks>
    public float FixedCameraWidth => _fixedCameraWidth;

    /// <summary>Returns the smallest and the largest supported ratio of width to height.</summary>
    public void Get(out float min, out float max)
    {
        float tallest = _screenSizeTallest.X / _screenSizeTallest.Y, widest = _screenSizeWidest.X / _screenSizeWidest.Y;
        (min, max) = (Math.Min(tallest, widest), Math.Max(tallest, widest));
    }
}
