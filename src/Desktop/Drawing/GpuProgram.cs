using System.Text;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>A compiled shader. Its values are set by name once and by place afterwards.</summary>
internal sealed unsafe class GpuProgram : IDisposable
{
    private readonly Dictionary<string, int> locations = [];

    public uint Id { get; }

    public GpuProgram(string file, params string[] defines) : this(file, file, defines) { }

    public GpuProgram(string vertexFile, string fragmentFile, string[] defines)
    {
        var header = "#version 330\n" + string.Concat(defines.Select(define => $"#define {define}\n"));
        fixed (byte* vertex = Source(vertexFile, ".vs", header))
        fixed (byte* fragment = Source(fragmentFile, ".fs", header))
            Id = Rlgl.LoadShaderCode((sbyte*)vertex, (sbyte*)fragment);
        if (Id == 0 || Id == Rlgl.GetShaderIdDefault()) throw new InvalidDataException($"the shader \"{fragmentFile}\" ({string.Join(", ", defines)}) does not compile");
    }

    public int this[string uniform]
    {
        get
        {
            if (locations.TryGetValue(uniform, out int known)) return known;
            fixed (byte* name = Encoding.ASCII.GetBytes(uniform + "\0")) return locations[uniform] = Rlgl.GetLocationUniform(Id, (sbyte*)name);
        }
    }

    public void Use() => Rlgl.EnableShader(Id);

    public static void Set(int place, float value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Float, 1); }
    public static void Set(int place, int value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Int, 1); }
    public static void Set(int place, Vector2 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec2, 1); }
    public static void Set(int place, Vector3 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec3, 1); }
    public static void Set(int place, Vector4 value) { if (place >= 0) Rlgl.SetUniform(place, &value, (int)ShaderUniformDataType.Vec4, 1); }

    // The library keeps its matrices the other way round.
    public static void Set(int place, in Matrix4x4 value) { if (place >= 0) Rlgl.SetUniformMatrix(place, Matrix4x4.Transpose(value)); }

    public static void Set(int place, Span<Matrix4x4> values)
    {
        if (place < 0) return;
        for (int i = 0; i < values.Length; i++) values[i] = Matrix4x4.Transpose(values[i]);
        fixed (Matrix4x4* first = values) Rlgl.SetUniformMatrices(place, first, values.Length);
    }

    public void Dispose() => Rlgl.UnloadShaderProgram(Id);

    private static byte[] Source(string name, string kind, string header)
    {
        var file = Files.At("Shaders/" + name).FirstOrDefault(f => f.Kind == kind) ?? throw new FileNotFoundException($"there is no shader file \"Shaders/{name}{kind}\"");
        return Encoding.UTF8.GetBytes(header + file.ReadText() + "\0");
    }
}
