namespace Engine;

/// <summary>
/// A point light without shadows. Illuminates nearby objects in addition to the <see cref="SceneLighting"/>.
/// </summary>
/// <remarks>
/// If there are more lights than <see cref="Quality.PixelLightCount"/>, only those nearest to the camera are rendered.
/// </remarks>
public sealed class Light : Component
{
    private static readonly List<Light> s_all = [];

    static Light() => Statics.Resetting += s_all.Clear;

    /// <summary>Contains a light only while it is enabled.</summary>
    public static IReadOnlyList<Light> All => s_all;

    [Authored] public Color Color { get; set; } = Color.White;
    [Authored] public float Intensity { get; set; } = 1;
    /// <summary>Distance at which the light has faded completely, in metres.</summary>
    [Authored] public float Range { get; set; } = 10;

    protected internal override void OnEnabled() => s_all.Add(this);
    protected internal override void OnDisabled() => s_all.Remove(this);
}
