namespace Engine;

/// <summary>The light of a place. The one enabled last counts; shadows, haze and softness are for perspective cameras.</summary>
public sealed class SceneLighting : Component
{
    private static readonly List<SceneLighting> all = [];

    static SceneLighting() => Statics.Resetting += all.Clear;

    public static SceneLighting? Current => all.Count > 0 ? all[^1] : null;

    [Authored] public Color Sun { get; set; } = new Color32(0xFF, 0xF0, 0xD2, 255);
    /// <summary>Light from above, cool.</summary>
    [Authored] public Color Sky { get; set; } = new Color32(0xC4, 0xC6, 0xEE, 255);
    /// <summary>Light from below, warm.</summary>
    [Authored] public Color Ground { get; set; } = new Color32(0xC7, 0x9A, 0x82, 255);
    /// <summary>Distance and background.</summary>
    [Authored] public Color Haze { get; set; } = new Color32(0xCF, 0xE6, 0xE8, 255);
    [Authored] public float SunPower { get; set; } = 0.88f;
    [Authored] public float SkyPower { get; set; } = 0.76f;
    /// <summary>From the ground towards the sun.</summary>
    [Authored] public Vector3 SunDirection { get; set; } = new(-0.6f, 1, -0.75f);
    /// <summary>Metres from the camera at which the haze begins and is full.</summary>
    [Authored] public Vector2 HazeRange { get; set; } = new(20, 52);
    /// <summary>Half the width of what shadows cover, in metres.</summary>
    [Authored] public float ShadowRange { get; set; } = 13;
    /// <summary>Softness in front and behind, as of a photographed toy.</summary>
    [Authored] public float Miniature { get; set; } = 1;

    protected internal override void OnEnabled() => all.Add(this);
    protected internal override void OnDisabled() => all.Remove(this);
}
