namespace Desktop.Drawing;

/// <summary>The light of a place, as the shaders want it. Things shown outside of places, such as a creature on a button, have one of their own.</summary>
internal readonly struct Daylight
{
    public readonly Vector3 SunDirection, Sun, Sky, Ground, Haze;
    public readonly Vector2 HazeRange;

    public Daylight(SceneLighting? mood)
    {
        SunDirection = (mood?.SunDirection ?? new(-0.6f, 1, -0.75f)).Normalized();
        Sun = Linear(mood?.Sun ?? new Color32(0xFF, 0xF0, 0xD2, 255)) * (mood?.SunPower ?? 0.88f);
        Sky = Linear(mood?.Sky ?? new Color32(0xC4, 0xC6, 0xEE, 255)) * (mood?.SkyPower ?? 0.76f);
        Ground = Linear(mood?.Ground ?? new Color32(0xC7, 0x9A, 0x82, 255)) * (mood?.SkyPower ?? 0.76f);
        Haze = Linear(mood?.Haze ?? Color.White);
        HazeRange = mood?.HazeRange ?? new(1e8f, 2e8f);
    }

    public static Vector3 Linear(Color c) => new(MathF.Pow(c.R, 2.2f), MathF.Pow(c.G, 2.2f), MathF.Pow(c.B, 2.2f));
}
