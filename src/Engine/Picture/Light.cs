namespace Engine;

/// <summary>
/// A lamp that can be switched. The toy world has its light from the <see cref="Mood"/> of a place, and the glow of lamps is painted on the
/// models: a lamp is only counted.
/// </summary>
public sealed class Light : Component
{
    [Authored] public Color Color { get; set; } = Color.White;
    [Authored] public float Intensity { get; set; } = 1;
    [Authored] public float Range { get; set; } = 10;
}
