namespace Desktop.Drawing;

/// <summary>
/// The lighting of a stage, converted for the shaders. Objects outside of stages, such as a 3D character on a button,
/// have a default lighting.
/// </summary>
internal readonly struct Daylight
{
    public readonly Vector3 SunDirection, Sun, Sky, Ground, Haze;
    public readonly Vector2 HazeRange;

    public Daylight(SceneLighting? lighting)
    {
        SunDirection = (lighting?.SunDirection ?? new(-0.6f, 1, -0.75f)).Normalized();
        Sun = Linear(lighting?.Sun ?? new Color32(0xFF, 0xF0, 0xD2, 255)) * (lighting?.SunPower ?? 0.88f);
        Sky = Linear(lighting?.Sky ?? new Color32(0xC4, 0xC6, 0xEE, 255)) * (lighting?.SkyPower ?? 0.76f);
        Ground = Linear(lighting?.Ground ?? new Color32(0xC7, 0x9A, 0x82, 255)) * (lighting?.SkyPower ?? 0.76f);
        Haze = Linear(lighting?.Haze ?? Color.White);
        HazeRange = lighting?.HazeRange ?? new(1e8f, 2e8f);
    }

    public static Vector3 Linear(Color c) => new(MathF.Pow(c.R, 2.2f), MathF.Pow(c.G, 2.2f), MathF.Pow(c.B, 2.2f));
}
