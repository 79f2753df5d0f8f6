namespace Kestry.Vellox.Cameras;

public enum AspectRatio { FourThree, SixteenNine, Unknown }

/// <summary>Angle and field of view of a camera, for one aspect ratio of the screen.</summary>
[Known]
public sealed class AspectRatioSettings
{
    [Authored] public AspectRatio Ratio { get; set; }
    /// <summary>Downward angle in degrees.</summary>
    [Authored] public float Angle { get; set; }
    /// <summary>Vertical, in degrees.</summary>
    [Authored] public float FieldOfView { get; set; }
}

public sealed class AspectRatioSettingsData : SettingsAsset
{
    [Authored] private AspectRatioSettings? _fourThree = null;
    [Authored] private AspectRatioSettings? _sixteenNine = null;

    public AspectRatioSettings? FourThree => _fourThree;
    public AspectRatioSettings? SixteenNine => _sixteenNine;
}

/// <summary>
/// Sets the angle and the field of view of a virtual camera to the values for the aspect ratio of the screen.
/// </summary>
public sealed class AspectRatioSettingsHandler : Component
{
    [Authored] private AspectRatioSettingsData? _settingsData = null;
    [Authored] private VirtualCamera? _virtualCamera = null;

    public float Angle
    {
        get => Transform.LocalEuler.X;
        set => Transform.LocalEuler = Transform.LocalEuler.WithX(value);
    }

    public float FieldOfView
    {
        get => Referenced.FieldOfView;
        set => Referenced.FieldOfView = value;
    }

    private VirtualCamera Referenced =>
        _virtualCamera == null ? throw new NullReferenceException("No referenced virtual camera.") : _virtualCamera;

    protected override void OnWake()
    {
        ApplySettings();
        App.DisplaysChanged += ApplySettings;
    }

    protected override void OnDestroyed() => App.DisplaysChanged -= ApplySettings;

    private void ApplySettings()
    {
        var settings = GetAspectRatio(Camera.Main) switch
        {
            AspectRatio.FourThree => _settingsData?.FourThree,
            AspectRatio.SixteenNine => _settingsData?.SixteenNine,
            _ => null
        };
        if (settings is null) return;
        Angle = settings.Angle;
        FieldOfView = settings.FieldOfView;
    }

    /// <summary>Returns the supported aspect ratio that is closest to that of the camera.</summary>
    private static AspectRatio GetAspectRatio(Camera? camera)
    {
        if (camera is null) return AspectRatio.Unknown;
        bool isFourThree = Math.Abs(camera.Aspect - 4 / 3f) <= Math.Abs(camera.Aspect - 16 / 9f);
        return isFourThree ? AspectRatio.FourThree : AspectRatio.SixteenNine;
    }
}
