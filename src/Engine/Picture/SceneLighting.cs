namespace Engine;

/// <summary>The lighting of a stage. If there are several components, the one that was enabled last is used.</summary>
/// <remarks>
/// Only affects perspective cameras. Orthographic cameras have a default light without shadows, haze and blur.
/// </remarks>
public sealed class SceneLighting : Component
{
    private static readonly List<SceneLighting> s_all = [];

    static SceneLighting() => Statics.Resetting += s_all.Clear;

    public static SceneLighting? Current => s_all.Count > 0 ? s_all[^1] : null;

    [Authored] public Color Sun { get; set; } = new Color32(0xFF, 0xF0, 0xD2, 255);
    /// <summary>Ambient light from above, usually cool.</summary>
    [Authored] public Color Sky { get; set; } = new Color32(0xC4, 0xC6, 0xEE, 255);
    /// <summary>Ambient light from below, usually warm.</summary>
    [Authored] public Color Ground { get; set; } = new Color32(0xC7, 0x9A, 0x82, 255);
    /// <summary>Colour of the background, and of objects in the distance.</summary>
    [Authored] public Color Haze { get; set; } = new Color32(0xCF, 0xE6, 0xE8, 255);
    [Authored] public float SunPower { get; set; } = 0.88f;
    [Authored] public float SkyPower { get; set; } = 0.76f;
    /// <summary>Direction from the ground to the sun.</summary>
    [Authored] public Vector3 SunDirection { get; set; } = new(-0.6f, 1, -0.75f);
    /// <summary>Distances from the camera at which the haze begins and is strongest, in metres.</summary>
    [Authored] public Vector2 HazeRange { get; set; } = new(20, 52);
    /// <summary>Half the width of the area with shadows, in metres.</summary>
    [Authored] public float ShadowRange { get; set; } = 13;
    /// <summary>
    /// Strength of the blur in the foreground and background, which makes the world look like a photographed toy.
    /// </summary>
    [Authored] public float Miniature { get; set; } = 1;

    protected internal override void OnEnabled() => s_all.Add(this);
    protected internal override void OnDisabled() => s_all.Remove(this);
}
