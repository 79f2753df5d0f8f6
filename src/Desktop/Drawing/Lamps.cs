namespace Desktop.Drawing;

/// <summary>The lamps that count for a view, as the shaders want them.</summary>
internal sealed class Lamps
{
    private const int Most = 4;                              // as many as the shader has room for

    private readonly Light?[] nearest = new Light?[Most];
    private readonly Vector4[] places = new Vector4[Most], colors = new Vector4[Most];

    /// <summary>With how fast its light fades behind it.</summary>
    public ReadOnlySpan<Vector4> Positions => places;
    public ReadOnlySpan<Vector4> Colors => colors;

    /// <returns>Whether there are any.</returns>
    public bool Choose(Vector3 eye)
    {
        int count = 0, wanted = Math.Min(Most, Quality.PixelLightCount);
        for (int i = 0; i < Light.All.Count; i++)
        {
            var lamp = Light.All[i];
            int place = count;
            while (place > 0 && Distance(lamp) < Distance(nearest[place - 1]!)) place--;
            if (place >= wanted) continue;
            if (count < wanted) count++;
            for (int moved = count - 1; moved > place; moved--) nearest[moved] = nearest[moved - 1];
            nearest[place] = lamp;
        }
        for (int i = 0; i < Most; i++)
        {
            if (i >= count) nearest[i] = null;
            var lamp = nearest[i];
            places[i] = lamp is null ? default : new(lamp.Transform.VisualPosition, 1 / Math.Max(0.01f, lamp.Range * lamp.Range));
            colors[i] = lamp is null ? default : new(Daylight.Linear(lamp.Color) * lamp.Intensity, 0);
        }
        return count > 0;

        float Distance(Light lamp) => Vector3.DistanceSquared(lamp.Transform.VisualPosition, eye);
    }
}
