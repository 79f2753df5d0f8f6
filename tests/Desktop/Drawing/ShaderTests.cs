using System.Collections.Concurrent;
using System.Diagnostics;
using System.Globalization;
using System.Reflection;
using System.Text.RegularExpressions;
using System.Threading.Tasks;
using Desktop.Drawing;

namespace Desktop.Tests;

/// <summary>
/// Checks the shaders without a driver. Each driver accepts different mistakes, so a shader that works on this machine
/// may fail on another.
/// </summary>
public sealed partial class ShaderTests
{
    private static readonly string[] s_keywords = ["", "USE_GRAYSCALE_COLORING", "USE_VERTEX_COLORS", "USE_GRAYSCALE_COLORING USE_VERTEX_COLORS USE_INTERFACE"];

    [GeneratedRegex(@"smoothstep\(\s*(?<from>-?[\d.]+)\s*,\s*(?<to>-?[\d.]+)\s*,", RegexOptions.ExplicitCapture)]
    private static partial Regex SmoothSteps { get; }

    private static IEnumerable<ProgramSource> AllSources()
    {
        bool[] either = [false, true];
        const BindingFlags constants = BindingFlags.Public | BindingFlags.Static;
        foreach (var field in typeof(ProgramSource).GetFields(constants))
            yield return (ProgramSource)field.GetValue(null)!;
        foreach (var field in typeof(Shader).GetFields(constants))
            foreach (var shape in Enum.GetValues<Shape>())
            {
                var variant = new ShaderVariant((Shader)field.GetValue(null)!, shape);
                if (!variant.IsToy)
                    foreach (var enabled in variant.Shader == Shader.Grayscale ? s_keywords : [""])
                        yield return ShaderPrograms.SourceOf(variant with { Keywords = enabled }, ShadingQuality.High);
                else
                    foreach (var quality in Enum.GetValues<ShadingQuality>())
                        foreach (bool isTextured in either)
                            foreach (bool hasLamps in either)
                                foreach (bool isFaded in either)
                                {
                                    ShaderVariant toy = new(variant.Shader, shape, isTextured, hasLamps, isFaded);
                                    yield return ShaderPrograms.SourceOf(toy, quality);
                                }
            }
    }

    /// <summary>Needs the validator of the Khronos Group, which "./test" installs as "glslang-tools".</summary>
    [Fact]
    public void Every_shader_variant_is_valid_with_and_without_extensions()
    {
        var folder = Directory.CreateTempSubdirectory().FullName;
        var errors = new ConcurrentBag<string>();
        var programs = AllSources()
            .SelectMany(WithAndWithoutExtensions)
            .DistinctBy(static program => (program.Vertex, program.Fragment))
            .ToArray();
        Parallel.For(0, programs.Length, i =>
        {
            var (name, vertex, fragment) = programs[i];
            var file = Path.Combine(folder, i.ToString(CultureInfo.InvariantCulture));
            File.WriteAllText(file + ".vert", vertex);
            File.WriteAllText(file + ".frag", fragment);
            string[] arguments = ["-l", file + ".vert", file + ".frag"];
            var start = new ProcessStartInfo("glslangValidator", arguments) { RedirectStandardOutput = true };
            using var validator = Process.Start(start)!;
            var output = validator.StandardOutput.ReadToEnd();
            validator.WaitForExit();
            if (validator.ExitCode != 0) errors.Add($"{name}: {output}");
        });
        Directory.Delete(folder, recursive: true);
        Assert.True(errors.IsEmpty, string.Join('\n', errors));
    }

    /// <summary>An extension with an unknown name is ignored, like any extension that the driver lacks.</summary>
    private static (string Name, string Vertex, string Fragment)[] WithAndWithoutExtensions(ProgramSource source)
    {
        return
        [
            (source.ToString(), source.Vertex, source.Fragment),
            (source + " without extensions", WithoutExtensions(source.Vertex), WithoutExtensions(source.Fragment)),
            (source + " for OpenGL 3.1", ForOpenGL31(source.Vertex), ForOpenGL31(source.Fragment))
        ];

        static string WithoutExtensions(string shader) => shader.Replace("GL_ARB_", "GL_UNKNOWN_");
        static string ForOpenGL31(string shader) =>
            WithoutExtensions(shader).Replace(ProgramSource.HeaderForOpenGL33, ProgramSource.HeaderForOpenGL31);
    }

    /// <summary>
    /// The result of a smoothstep whose first edge is not below the second is undefined, and differs between GPUs.
    /// </summary>
    [Fact]
    public void Edges_of_each_smoothstep_are_in_ascending_order()
    {
        foreach (var file in Files.Below("Shaders"))
            foreach (Match match in SmoothSteps.Matches(file.ReadText()))
                Assert.True(Edge(match, "from") < Edge(match, "to"), $"{file}: the edges of \"{match.Value}\" are reversed or equal");

        static float Edge(Match match, string name) =>
            float.Parse(match.Groups[name].Value, CultureInfo.InvariantCulture);
    }
}
