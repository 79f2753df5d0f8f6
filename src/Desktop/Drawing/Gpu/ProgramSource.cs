namespace Desktop.Drawing;

/// <summary>The files of a shader program, and the #defines that enable its features.</summary>
internal sealed record ProgramSource(string VertexFile, string FragmentFile, params string[] Defines)
{
    internal const string HeaderForOpenGL33 = "#version 330\n", HeaderForOpenGL31 = "#version 140\n#extension GL_ARB_explicit_attrib_location : require\n";

    // Shader programs for shadow maps, for the fuzz around woollen characters, and for post-processing.
    public static readonly ProgramSource Depth = new("toy", "depth", "DEPTH");
    public static readonly ProgramSource FadingDepth = new("toy", "depth", "DEPTH", "FADED");
    public static readonly ProgramSource SkinnedDepth = new("toy", "depth", "DEPTH", "SKINNED");
    public static readonly ProgramSource Wool = new("toy", "toy", "SKINNED", "WOOL", "LAMPS") { Shader = Shader.Toy };
    public static readonly ProgramSource TexturedWool =
        new("toy", "toy", "SKINNED", "WOOL", "PAINTED", "LAMPS") { Shader = Shader.Toy };
    public static readonly ProgramSource Sharp = new("post", "post");
    public static readonly ProgramSource Blurred = new("post", "post", "SOFT");
    public static readonly ProgramSource FinelyBlurred = new("post", "post", "SOFT", "FINE");

    /// <summary>The first lines of each shader.</summary>
    /// <remarks>They name the version of the language, which depends on the version of OpenGL.</remarks>
    public static string Header { get; set; } = HeaderForOpenGL33;

    /// <summary>Defines the material properties that this shader program needs. Null if it needs none.</summary>
    public Shader? Shader { get; init; }

    public string Vertex => Read(VertexFile, ".vs");
    public string Fragment => Read(FragmentFile, ".fs");

    private string Read(string name, string kind)
    {
        var files = Files.At("Shaders/" + name);
        var file = files.FirstOrDefault(candidate => candidate.Kind == kind)
            ?? throw new FileNotFoundException($"there is no shader file \"Shaders/{name}{kind}\"");
        // Code that the vertex shader and the fragment shader share.
        var common = files.FirstOrDefault(static candidate => candidate.Kind == ".glsl")?.ReadText();
        return Header + string.Concat(Defines.Select(static define => $"#define {define}\n")) + common + file.ReadText();
    }

    public override string ToString() => $"\"{FragmentFile}\" ({string.Join(", ", Defines)})";
}
