namespace Desktop.Drawing;

/// <summary>Selects the lights that are nearest to the camera, and converts them for the shaders.</summary>
internal sealed class NearestLights
{
    private const int MaxLights = 4;                        // size of the arrays in the shader

    private readonly Light?[] nearest = new Light?[MaxLights];
    private readonly Vector4[] positions = new Vector4[MaxLights], colors = new Vector4[MaxLights];

    /// <summary>X, Y and Z are the position of a light, and W is the inverse square of its range.</summary>
    public ReadOnlySpan<Vector4> Positions => positions;
    public ReadOnlySpan<Vector4> Colors => colors;

    /// <returns>Whether there are any lights.</returns>
    public bool Choose(Vector3 eye)
    {
        int count = 0, limit = Math.Min(MaxLights, Quality.PixelLightCount);
        for (int i = 0; i < Light.All.Count; i++)
        {
            var light = Light.All[i];
            int index = count;
            while (index > 0 && Distance(light) < Distance(nearest[index - 1]!)) index--;
            if (index >= limit) continue;
            if (count < limit) count++;
            for (int moved = count - 1; moved > index; moved--) nearest[moved] = nearest[moved - 1];
            nearest[index] = light;
        }
        for (int i = 0; i < MaxLights; i++)
        {
            if (i >= count) nearest[i] = null;
            var light = nearest[i];
            positions[i] = light is null ? default : new(light.Transform.VisualPosition, 1 / Math.Max(0.01f, light.Range * light.Range));
            colors[i] = light is null ? default : new(Daylight.Linear(light.Color) * light.Intensity, 0);
        }
        return count > 0;

        float Distance(Light light) => Vector3.DistanceSquared(light.Transform.VisualPosition, eye);
    }
}
