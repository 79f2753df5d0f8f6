namespace Engine;

/// <summary>
/// A lamp: it shines on what stands near, besides the <see cref="SceneLighting"/> of the place, and throws no shadows. Of many only the nearest to the
/// viewer count, as many as <see cref="Quality.PixelLightCount"/> says.
/// </summary>
public sealed class Light : Component
{
    private static readonly List<Light> all = [];

    static Light() => Statics.Resetting += all.Clear;

    /// <summary>Those that are on.</summary>
    public static IReadOnlyList<Light> All => all;

    [Authored] public Color Color { get; set; } = Color.White;
    [Authored] public float Intensity { get; set; } = 1;
    /// <summary>Metres that it reaches.</summary>
    [Authored] public float Range { get; set; } = 10;

    protected internal override void OnEnabled() => all.Add(this);
    protected internal override void OnDisabled() => all.Remove(this);
}
