namespace Desktop.Drawing;

/// <summary>Selects the lights that are nearest to the camera, and converts them for the shaders.</summary>
internal sealed class NearestLights
{
    private const int MaxLights = 4;                        // size of the arrays in the shader

    private readonly Light?[] _nearest = new Light?[MaxLights];
    private readonly Vector4[] _positions = new Vector4[MaxLights], _colors = new Vector4[MaxLights];

    /// <summary>X, Y and Z are the position of a light, and W is the inverse square of its range.</summary>
    public ReadOnlySpan<Vector4> Positions => _positions;
    public ReadOnlySpan<Vector4> Colors => _colors;

    /// <returns>Whether there are any lights.</returns>
    public bool Choose(Vector3 eye)
    {
        int count = 0, limit = Math.Min(MaxLights, Quality.PixelLightCount);
        for (int i = 0; i < Light.All.Count; i++)
        {
            var light = Light.All[i];
            int index = count;
            while (index > 0 && Distance(light) < Distance(_nearest[index - 1]!)) index--;
            if (index >= limit) continue;
            if (count < limit) count++;
            for (int moved = count - 1; moved > index; moved--) _nearest[moved] = _nearest[moved - 1];
            _nearest[index] = light;
        }
        for (int i = 0; i < MaxLights; i++)
        {
            var light = i < count ? _nearest[i] : null;
            _nearest[i] = light;
            if (light is null)
            {
                _positions[i] = default;
                _colors[i] = default;
                continue;
            }
            float rangeSquared = Math.Max(0.01f, light.Range * light.Range);
            _positions[i] = new(light.Transform.VisualPosition, 1 / rangeSquared);
            _colors[i] = new(Daylight.Linear(light.Color) * light.Intensity, 0);
        }
        return count > 0;

        float Distance(Light light) => Vector3.DistanceSquared(light.Transform.VisualPosition, eye);
    }
}
