using Kestry.Cameras;

namespace Kestry.UI.Components.Scaling;

public enum ScaleToResolutionAnchor { None, Left, Right, Bottom, Top }

public enum ScaleToResolutionType { All, WidthOnly, HeightOnly }

/// <summary>
/// Scales and moves an object once at startup if the display's aspect ratio differs from the one for which the object
/// was laid out.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ScaleToResolution : Component
{
    [Authored] private Vector2 _defaultSize = new(1024, 768);
    [Authored] private ScaleToResolutionAnchor _anchor = ScaleToResolutionAnchor.None;
    [Authored] private ScaleToResolutionType _scaleType = ScaleToResolutionType.All;
    [Authored] private Camera? _cameraToUse = null;

    protected override void OnWake()
    {
        float ratio = ScreenUtility.Aspect * _defaultSize.Y / _defaultSize.X, scale = Math.Max(ratio, 1 / ratio);
        if (_anchor != ScaleToResolutionAnchor.None)
        {
            if (_cameraToUse == null) _cameraToUse = CameraManager.Instance.GUICamera;
            float shift = (scale - 1) * (_cameraToUse is { Orthographic: true } ? _cameraToUse.OrthographicSize : 1);
            Transform.LocalPosition += _anchor switch
            {
                ScaleToResolutionAnchor.Left => new Vector3(shift, 0, 0),
                ScaleToResolutionAnchor.Right => new Vector3(-shift, 0, 0),
                ScaleToResolutionAnchor.Bottom => new Vector3(0, shift, 0),
                _ => new Vector3(0, -shift, 0)
            };
        }
        float x = _scaleType == ScaleToResolutionType.HeightOnly ? 1 : scale;
        float y = _scaleType == ScaleToResolutionType.WidthOnly ? 1 : scale;
        Transform.LocalScale *= new Vector3(x, y, 1);
    }
}
