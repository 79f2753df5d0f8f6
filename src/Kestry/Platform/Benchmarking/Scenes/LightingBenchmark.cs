namespace Kestry.Benchmarking;

/// <summary>
/// The shadow settings of one quality level. The lighting benchmark tests several levels, one after another.
/// </summary>
/// <remarks>Not used by this app.</remarks>
[Known]
public sealed class ShadowQualitySettings
{
    [Authored] public float ShadowCascade2Split { get; set; }
    [Authored] public Vector3 ShadowCascade4Split { get; set; }
    [Authored] public int ShadowCascades { get; set; }
    [Authored] public float ShadowDistance { get; set; }
    [Authored] public ShadowmaskMode ShadowmaskMode { get; set; }
    [Authored] public float ShadowNearPlaneOffset { get; set; }
    [Authored] public ShadowProjection ShadowProjection { get; set; }
    [Authored] public ShadowResolution ShadowResolution { get; set; }
    [Authored] public ShadowMode Shadows { get; set; }

    public static ShadowQualitySettings Read() => new()
    {
        ShadowCascade2Split = Quality.ShadowCascade2Split, ShadowCascade4Split = Quality.ShadowCascade4Split, ShadowCascades = Quality.ShadowCascades,
        ShadowDistance = Quality.ShadowDistance, ShadowmaskMode = Quality.ShadowmaskMode, ShadowNearPlaneOffset = Quality.ShadowNearPlaneOffset,
        ShadowProjection = Quality.ShadowProjection, ShadowResolution = Quality.ShadowResolution, Shadows = Quality.Shadows
    };

    public void Apply()
    {
        Quality.ShadowCascade2Split = ShadowCascade2Split;
        Quality.ShadowCascade4Split = ShadowCascade4Split;
        Quality.ShadowCascades = ShadowCascades;
        Quality.ShadowDistance = ShadowDistance;
        Quality.ShadowmaskMode = ShadowmaskMode;
        Quality.ShadowNearPlaneOffset = ShadowNearPlaneOffset;
        Quality.ShadowProjection = ShadowProjection;
        Quality.ShadowResolution = ShadowResolution;
        Quality.Shadows = Shadows;
    }
}

[Known]
public sealed class LightingBenchmarkSettings : FrameRateBenchmarkSettings
{
    /// <summary>The quality levels to test, lowest first.</summary>
    /// <remarks>The values of the first one are ignored: the benchmark starts with the current settings.</remarks>
    [Authored] public ShadowQualitySettings[] ShadowQualitySettings { get; set; } = [];
}

/// <summary>Measures which shadow quality the device can render smoothly.</summary>
public sealed class LightingBenchmarkAsset : BenchmarkSceneAsset<LightingBenchmarkBehaviour>
{
    [Authored] private LightingBenchmarkSettings _settings = new();

    public override string Units => "Shadow Quality";

    protected override void Configure(LightingBenchmarkBehaviour behaviour) => behaviour.Settings = _settings;
}

/// <summary>Tests one shadow quality after another, until the frame rate drops.</summary>
/// <remarks>In each test, the lights are turned on one by one.</remarks>
public sealed class LightingBenchmarkBehaviour : FrameRateBenchmarkBehaviour<LightingBenchmarkSettings>
{
    private const int PixelLights = 4, FramesPerStep = 30;

    [Authored] private Light[] _lights = [];

    private ShadowQualitySettings? _initialShadows;
    private int _initialPixelLights, _lightsIndex, _shadowQualitySettingsIndex;

    public override long Score => _shadowQualitySettingsIndex;
    public override string Units => "Shadow Quality";

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _initialShadows = ShadowQualitySettings.Read();
        _initialPixelLights = Quality.PixelLightCount;
        Quality.PixelLightCount = PixelLights;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Quality.PixelLightCount = _initialPixelLights;
        _initialShadows!.Apply();
    }

    public override void Run(bool force = false)
    {
        _lightsIndex = _shadowQualitySettingsIndex = 0;
        base.Run(force);
    }

    protected override bool IncreaseLoad()
    {
        if (FrameLoop.FrameCount % FramesPerStep != 0) return true;
        _lightsIndex = (_lightsIndex + 1) % (_lights.Length + 1);
        for (int i = 0; i < _lights.Length; i++) _lights[i].Enabled = i < _lightsIndex;
        if (_lightsIndex != 0) return true;
        if (_shadowQualitySettingsIndex >= Settings.ShadowQualitySettings.Length - 1) End();
        else Settings.ShadowQualitySettings[++_shadowQualitySettingsIndex].Apply();
        return true;
    }
}
