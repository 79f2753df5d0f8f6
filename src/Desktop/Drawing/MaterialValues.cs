using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// A material's values for one compiled shader, worked out once for each change, so that using it costs a few calls and no look-ups.
/// </summary>
internal sealed class MaterialValues
{
    private const int FirstTextureSlot = 0;

    private readonly record struct Value(int Place, int Flag, int Slot, Vector4 Numbers, int Size, Texture? Texture);

    private readonly int version;
    private readonly Value[] values;

    public bool IsTransparent { get; }
    public int SourceBlend { get; }
    public int DestinationBlend { get; }

    public MaterialValues(Material material, PropertyBlock? block, GpuProgram program)
    {
        version = material.Version;
        IsTransparent = material.IsTransparent;
        SourceBlend = Factor(material.Get<float>("_SourceBlend"));
        DestinationBlend = Factor(material.Get<float>("_DestinationBlend"));
        var all = new List<Value>();
        int slot = FirstTextureSlot;
        foreach (var (property, first) in material.Shader.Properties)
        {
            int place = program[property];
            if (first is null or Texture)
            {
                var texture = block?.Get<Texture>(property) ?? material.Get<Texture>(property);
                if (place >= 0) all.Add(new(place, program["has" + property], slot++, default, 0, texture));
                if (program[property + "_Tiling"] is >= 0 and var tilingPlace)
                    all.Add(new(tilingPlace, -1, -1, material.GetTiling(property) is var (scale, offset) ? new(scale, offset.X, offset.Y) : default, 4, null));
            }
            else if (place >= 0 && first is float) all.Add(new(place, -1, -1, new(block?.Values.TryGetValue(property, out var own) == true && own is float number ? number : material.Get<float>(property)), 1, null));
            else if (place >= 0 && first is Color) all.Add(new(place, -1, -1, (block?.Values.TryGetValue(property, out var own) == true && own is Color color ? color : material.Get<Color>(property)).AsVector, 4, null));
        }
        values = [.. all];
    }

    public bool IsCurrent(Material material) => material.Version == version;

    public void Apply(GpuTextures textures, int frame)
    {
        foreach (ref readonly var value in values.AsSpan())
        {
            if (value.Slot >= 0)
            {
                Rlgl.ActiveTextureSlot(value.Slot);
                Rlgl.EnableTexture(textures.Get(value.Texture, frame));
                GpuProgram.Set(value.Place, value.Slot);
                GpuProgram.Set(value.Flag, value.Texture is null ? 0 : 1);
            }
            else if (value.Size == 1) GpuProgram.Set(value.Place, value.Numbers.X);
            else GpuProgram.Set(value.Place, value.Numbers);
        }
    }

    // Stored numbers, in the drawing library's words.
    private static int Factor(float stored) => (int)stored switch
    {
        0 => 0, 1 => 1, 2 => 0x306, 3 => 0x300, 4 => 0x307, 5 => 0x302, 6 => 0x301, 7 => 0x304, 8 => 0x305, 9 => 0x308, 10 => 0x303, _ => 1
    };
}
