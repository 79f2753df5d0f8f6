using System.Text;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// A compiled shader. It remembers the values of a material's properties that it has, so that only those which differ are handed over.
/// </summary>
internal sealed unsafe class GpuProgram : IDisposable
{
    /// <summary>Of "_MainTex". Other textures of materials follow; below lie the grain and the shadows.</summary>
    public const int MainSlot = 4;

    private struct Property
    {
        public int Place, Flag, Tiling, Slot;
        public Vector4 Last;
        public bool? LastFlag;
    }

    private readonly Dictionary<string, int> places = [];
    private readonly Property[] properties;
    private readonly Shader? shader;

    public uint Id { get; }
    /// <summary>The view for which it has light, camera and shadows.</summary>
    public int PreparedFor { get; set; }
    /// <summary>The bones that it holds.</summary>
    public (Rig? Rig, int Frame) Pose { get; set; }

    /// <param name="shader">Whose properties it takes from materials.</param>
    public GpuProgram(string vertexFile, string fragmentFile, string[] defines, Shader? shader = null)
    {
        var header = "#version 330\n" + string.Concat(defines.Select(define => $"#define {define}\n"));
        fixed (byte* vertex = Source(vertexFile, ".vs", header))
        fixed (byte* fragment = Source(fragmentFile, ".fs", header))
            Id = Rlgl.LoadShaderCode((sbyte*)vertex, (sbyte*)fragment);
        if (Id == 0 || Id == Rlgl.GetShaderIdDefault()) throw new InvalidDataException($"the shader \"{fragmentFile}\" ({string.Join(", ", defines)}) does not compile");
        this.shader = shader;
        properties = new Property[shader?.Properties.Length ?? 0];
        Use();
        int slot = MainSlot;
        for (int i = 0; i < properties.Length; i++)
        {
            var (name, _, kind, _) = shader!.Properties[i];
            bool isTexture = kind == PropertyKind.Texture;
            properties[i] = new Property
            {
                Place = this[name], Flag = isTexture ? this["has" + name] : -1, Tiling = isTexture ? this[name + "_Tiling"] : -1, Last = new(float.NaN), Slot = -1
            };
            if (isTexture && properties[i].Place >= 0) Set(properties[i].Place, properties[i].Slot = slot++);
        }
    }

    public int this[string uniform]
    {
        get
        {
            if (places.TryGetValue(uniform, out int known)) return known;
            fixed (byte* name = Encoding.ASCII.GetBytes(uniform + "\0")) return places[uniform] = Rlgl.GetLocationUniform(Id, (sbyte*)name);
        }
    }

    public void Dispose() => Rlgl.UnloadShaderProgram(Id);

    public void Use()
    {
        GpuStats.CountPass();
        Rlgl.EnableShader(Id);
    }

    /// <summary>Hands over what a material says, and what counts for one renderer only.</summary>
    public void ApplyMaterial(Material material, PropertyBlock? block, Texture? ownTexture)
    {
        var values = material.Values;
        for (int i = 0; i < properties.Length; i++)
        {
            ref var property = ref properties[i];
            if (property.Place < 0) continue;
            var value = values[i];
            if (block is not null && block.Find(shader!.Properties[i].Id, out var other)) value = other;
            if (property.Slot >= 0)
            {
                var texture = value.Texture ?? (i == 0 ? ownTexture : null);
                Gpu.Bind(property.Slot, GpuTexture.Get(texture));
                if (property.Flag >= 0 && property.LastFlag != texture is not null) Set(property.Flag, (property.LastFlag = texture is not null).Value ? 1 : 0);
                if (property.Tiling >= 0 && property.Last != value.Number) Set(property.Tiling, property.Last = value.Number);
            }
            else if (property.Last != value.Number)
            {
                property.Last = value.Number;
                if (shader!.Properties[i].Kind == PropertyKind.Number) Set(property.Place, value.Number.X);
                else Set(property.Place, value.Number);
            }
        }
    }

    public static void Set(int place, float value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Float, 1); }
    public static void Set(int place, int value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Int, 1); }
    public static void Set(int place, Vector2 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec2, 1); }
    public static void Set(int place, Vector3 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec3, 1); }
    public static void Set(int place, Vector4 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec4, 1); }

    // The library keeps its matrices the other way round.
    public static void Set(int place, in Matrix4x4 value) { if (place >= 0) Rlgl.SetUniformMatrix(place, Matrix4x4.Transpose(value)); }

    public static void Set(int place, ReadOnlySpan<Vector4> values)
    {
        if (place < 0) return;
        fixed (Vector4* first = values) Rlgl.SetUniform(place, first, (int)ShaderUniformDataType.Vec4, values.Length);
    }

    private static byte[] Source(string name, string kind, string header)
    {
        var files = Files.At("Shaders/" + name);
        var file = files.FirstOrDefault(f => f.Kind == kind) ?? throw new FileNotFoundException($"there is no shader file \"Shaders/{name}{kind}\"");
        var common = files.FirstOrDefault(static f => f.Kind == ".glsl")?.ReadText();      // what both stages use
        return Encoding.UTF8.GetBytes(header + common + file.ReadText() + "\0");
    }
}
