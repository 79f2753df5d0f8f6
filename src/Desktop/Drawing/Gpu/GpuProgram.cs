using System.Text;

namespace Desktop.Drawing;

/// <summary>
/// A compiled shader. Remembers the property values of the last material, so that only different ones are sent to the
/// GPU.
/// </summary>
internal sealed unsafe class GpuProgram : IDisposable
{
    /// <summary>
    /// The texture slot of "_MainTex". Lower slots contain the grain and shadow textures, and higher ones the other
    /// textures of the material.
    /// </summary>
    public const int MainSlot = 4;

    private struct Property
    {
        // FlagLocation: the uniform that says whether there is a texture. Slot: the texture slot, or -1 if the shader
        // uses no such texture.
        public int Location, FlagLocation, TilingLocation, Slot;
        public Vector4 LastValue;
        public bool? LastFlag;
    }

    private readonly Dictionary<string, int> _locations = [];
    private readonly Property[] _properties;
    private readonly Shader? _shader;

    public GpuProgram(ProgramSource source)
    {
        Id = Link(Compile(Gl.VertexShader, source.Vertex), Compile(Gl.FragmentShader, source.Fragment));
        if (Id == 0) throw Gpu.Refuse($"the shader {source}");
        _shader = source.Shader;
        _properties = new Property[_shader?.Properties.Length ?? 0];
        Use();
        int slot = MainSlot;
        for (int i = 0; i < _properties.Length; i++)
        {
            var (name, _, kind, _) = _shader!.Properties[i];
            bool isTexture = kind == PropertyKind.Texture;
            _properties[i] = new Property
            {
                Location = this[name], FlagLocation = isTexture ? this["has" + name] : -1, TilingLocation = isTexture ? this[name + "_Tiling"] : -1, LastValue = new(float.NaN), Slot = -1
            };
            if (isTexture && _properties[i].Location >= 0) Set(_properties[i].Location, _properties[i].Slot = slot++);
        }
    }

    public uint Id { get; }
    /// <summary>
    /// The <see cref="VisibleSet.Number"/> of the set for which the camera, the light and the shadows were last sent to
    /// this program.
    /// </summary>
    public int PreparedFor { get; set; }
    /// <summary>
    /// The skeleton whose bones were last sent to the GPU, and the <see cref="Gpu.Frame"/> in which this happened.
    /// </summary>
    public (Rig? Rig, int Frame) Pose { get; set; }

    /// <summary>Returns 0 if the driver refuses the shader.</summary>
    private static uint Compile(uint kind, string code)
    {
        uint id = Gl.CreateShader(kind);
        int isCompiled;
        fixed (byte* text = Encoding.UTF8.GetBytes(code + "\0")) Gl.ShaderSource(id, 1, &text, null);
        Gl.CompileShader(id);
        Gl.GetShader(id, Gl.CompileStatus, &isCompiled);
        if (isCompiled != 0) return id;
        LogMessage(id, Gl.GetShaderInfoLog);
        Gl.DeleteShader(id);
        return 0;
    }

    /// <summary>Returns 0 if the driver refuses the program.</summary>
    private static uint Link(uint vertexShader, uint fragmentShader)
    {
        if (vertexShader == 0 || fragmentShader == 0) return 0;
        uint id = Gl.CreateProgram();
        foreach (uint shader in (ReadOnlySpan<uint>)[vertexShader, fragmentShader])
        {
            Gl.AttachShader(id, shader);
            Gl.DeleteShader(shader);                        // the program keeps it as long as necessary
        }
        int isLinked;
        Gl.LinkProgram(id);
        Gl.GetProgram(id, Gl.LinkStatus, &isLinked);
        if (isLinked != 0) return id;
        LogMessage(id, Gl.GetProgramInfoLog);
        Gl.DeleteProgram(id);
        return 0;
    }

    private static void LogMessage(uint id, delegate* unmanaged<uint, int, int*, byte*, void> read)
    {
        const int maxLength = 4096;
        byte* text = stackalloc byte[maxLength];
        int length;
        read(id, maxLength, &length, text);
        Log.Warning($"Shader: {Encoding.UTF8.GetString(text, length).Trim()}");
    }

    public int this[string uniform]
    {
        get
        {
            if (_locations.TryGetValue(uniform, out int existing)) return existing;
            fixed (byte* name = Encoding.ASCII.GetBytes(uniform + "\0"))
                return _locations[uniform] = Gl.GetUniformLocation(Id, name);
        }
    }

    public void Dispose() => Gl.DeleteProgram(Id);

    public void Use()
    {
        GpuStats.CountPass();
        Gl.UseProgram(Id);
    }

    /// <summary>
    /// Sends the properties of a material to the GPU. The property block can override some of them.
    /// <paramref name="ownTexture"/> is used if the material has no main texture.
    /// </summary>
    public void ApplyMaterial(Material material, PropertyBlock? block, Texture? ownTexture)
    {
        var values = material.Values;
        for (int i = 0; i < _properties.Length; i++)
        {
            ref var property = ref _properties[i];
            if (property.Location < 0) continue;
            var value = values[i];
            if (block is not null && block.Find(_shader!.Properties[i].Id, out var blockValue)) value = blockValue;
            if (property.Slot >= 0)
            {
                var texture = value.Texture ?? (i == 0 ? ownTexture : null);
                Gpu.Bind(property.Slot, GpuTexture.Get(texture));
                if (property.FlagLocation >= 0 && property.LastFlag != texture is not null)
                    Set(property.FlagLocation, (property.LastFlag = texture is not null).Value ? 1 : 0);
                if (property.TilingLocation >= 0 && property.LastValue != value.Number)
                    Set(property.TilingLocation, property.LastValue = value.Number);
            }
            else if (property.LastValue != value.Number)
            {
                property.LastValue = value.Number;
                if (_shader!.Properties[i].Kind == PropertyKind.Number) Set(property.Location, value.Number.X);
                else Set(property.Location, value.Number);
            }
        }
    }

    public static void Set(int location, float value) { if (location >= 0) Gl.SetFloat(location, value); }
    public static void Set(int location, int value) { if (location >= 0) Gl.SetInt(location, value); }
    public static void Set(int location, Vector2 v) { if (location >= 0) Gl.SetVector2(location, v.X, v.Y); }
    public static void Set(int location, Vector3 v) { if (location >= 0) Gl.SetVector3(location, v.X, v.Y, v.Z); }
    public static void Set(int location, Vector4 value) { if (location >= 0) Gl.SetVectors(location, 1, &value); }
    public static void Set(int location, Matrix4x4 value) { if (location >= 0) Gl.SetMatrices(location, 1, 0, &value); }

    public static void Set(int location, ReadOnlySpan<Vector4> values)
    {
        if (location < 0) return;
        fixed (Vector4* first = values) Gl.SetVectors(location, values.Length, first);
    }
}
