using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>A mesh in the graphics card's memory. One with more vertices than a short index reaches is kept as loose triangles.</summary>
internal sealed unsafe class GpuMesh : IDisposable
{
    private const int Float = 0x1406, Byte = 0x1401;

    [StructLayout(LayoutKind.Sequential, Pack = 1)]
    private struct Vertex
    {
        public Vector3 Position, Normal;
        public Color32 Color;
        public Vector2 Uv, Uv2;
    }

    private readonly uint array;
    private readonly uint[] buffers;
    private readonly bool isIndexed;
    private readonly int count;
    private readonly int version;
    private readonly int[] partEnds;

    public int Triangles => count / 3;
    public int LastUsed { get; set; }

    public GpuMesh(Mesh mesh)
    {
        version = mesh.Version;
        isIndexed = mesh.VertexCount <= ushort.MaxValue;
        count = mesh.Triangles.Length;
        partEnds = mesh.PartEnds;
        array = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(array);
        int total = isIndexed ? mesh.VertexCount : count;
        var vertices = new Vertex[total];
        for (int i = 0; i < total; i++)
        {
            int from = isIndexed ? i : mesh.Triangles[i];
            vertices[i] = new Vertex
            {
                Position = mesh.Vertices[from], Normal = At(mesh.Normals, from, new(0, 0, -1)), Color = At(mesh.Colors, from, new(255, 255, 255, 255)),
                Uv = At(mesh.Uv, from, default), Uv2 = At(mesh.Uv2, from, new(2, 0))
            };
        }
        var made = new List<uint>();
        fixed (Vertex* first = vertices) made.Add(Rlgl.LoadVertexBuffer(first, total * sizeof(Vertex), false));
        Attribute(0, 3, Float, false, sizeof(Vertex), 0);
        Attribute(2, 3, Float, false, sizeof(Vertex), 12);
        Attribute(3, 4, Byte, true, sizeof(Vertex), 24);
        Attribute(1, 2, Float, false, sizeof(Vertex), 28);
        Attribute(4, 2, Float, false, sizeof(Vertex), 36);
        if (mesh.BoneIndices.Length == mesh.VertexCount && isIndexed && mesh.VertexCount > 0)
        {
            made.Add(Load(mesh.BoneIndices));
            Attribute(5, 4, Float, false, sizeof(Vector4), 0);
            made.Add(Load(mesh.BoneWeights));
            Attribute(6, 4, Float, false, sizeof(Vector4), 0);
        }
        if (isIndexed && count > 0)
        {
            var indices = Array.ConvertAll(mesh.Triangles, static index => (ushort)index);
            fixed (ushort* first = indices) made.Add(Rlgl.LoadVertexBufferElement(first, count * sizeof(ushort), false));
        }
        Rlgl.DisableVertexArray();
        buffers = [.. made];

        static T At<T>(T[] all, int index, T otherwise) => index < all.Length ? all[index] : otherwise;
        static uint Load(Vector4[] all) { fixed (Vector4* first = all) return Rlgl.LoadVertexBuffer(first, all.Length * sizeof(Vector4), false); }
    }

    public bool IsCurrent(Mesh mesh) => mesh.Version == version;

    /// <summary>Once for each of the matrices from that place on in the buffer; part -1 is the whole mesh.</summary>
    public void Draw(uint matrices, int first, int copies, int part = -1)
    {
        int from = part > 0 ? partEnds[part - 1] : 0, length = (part < 0 ? count : partEnds[part]) - from;
        if (length == 0) return;
        Rlgl.EnableVertexArray(array);
        Rlgl.EnableVertexBuffer(matrices);
        for (uint row = 0; row < 4; row++)
        {
            Rlgl.EnableVertexAttribute(8 + row);
            Rlgl.SetVertexAttribute(8 + row, 4, Float, false, sizeof(Matrix4x4), first * sizeof(Matrix4x4) + (int)row * sizeof(Vector4));
            Rlgl.SetVertexAttributeDivisor(8 + row, 1);
        }
        if (isIndexed) Rlgl.DrawVertexArrayElementsInstanced(from, length, null, copies);
        else Rlgl.DrawVertexArrayInstanced(from, length, copies);
    }

    public void Dispose()
    {
        Rlgl.UnloadVertexArray(array);
        foreach (uint buffer in buffers) Rlgl.UnloadVertexBuffer(buffer);
    }

    private static void Attribute(uint place, int size, int type, bool normalized, int stride, int offset)
    {
        Rlgl.SetVertexAttribute(place, size, type, normalized, stride, offset);
        Rlgl.EnableVertexAttribute(place);
    }
}
