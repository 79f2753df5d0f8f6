using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>Transform and tint of one copy of a mesh. X, Y and Z are the rows of a matrix, which is multiplied with a point (x, y, z, 1).</summary>
[StructLayout(LayoutKind.Sequential)]
internal struct Instance
{
    public Vector4 X, Y, Z, Tint;

    public void Set(in Matrix4x4 m, Color tint)
    {
        X = new(m.M11, m.M21, m.M31, m.M41);
        Y = new(m.M12, m.M22, m.M32, m.M42);
        Z = new(m.M13, m.M23, m.M33, m.M43);
        Tint = tint.AsVector;
    }
}

/// <summary>The copy of a <see cref="Mesh"/> in GPU memory. It is created when the mesh is first needed, and updated when the mesh has changed.</summary>
internal sealed unsafe class GpuMesh : IDisposable
{
    private const int Float = 0x1406, Byte = 0x1401, FirstInstanceRow = 8;

    [StructLayout(LayoutKind.Sequential, Pack = 1)]
    private struct Vertex
    {
        public Vector3 Position, Normal;
        public Color32 Color;
        public Vector2 Uv, Uv2;
    }

    /// <summary>Indices have only 16 bits, so a larger mesh is split into several pieces.</summary>
    private sealed class Piece
    {
        public uint Array, Vertices, Indices, Bones, Weights, Outline;
        public int VertexCapacity, IndexCapacity;
        // If the mesh has several materials, the indices in the index buffer are grouped by material. This array contains the end of each group.
        public int[] Ends = [];
        public long Bytes => VertexCapacity * sizeof(Vertex) + IndexCapacity * sizeof(ushort);
    }

    private static Vertex[] vertices = new Vertex[4096];
    private static ushort[] indices = new ushort[8192];

    private readonly int window = Gpu.Window;
    private Piece[] pieces = [];
    private int version = -1, triangleCount;

    /// <summary>
    /// For each part of the mesh: the last <see cref="VisibleSet"/> that contained the part, and the material and the batch of the part in that set.
    /// </summary>
    public (int View, Material? Material, int Batch)[] Gathered { get; private set; } = [];

    private GpuMesh() { }
    ~GpuMesh() => End();

    public static GpuMesh Of(Mesh mesh)
    {
        if (mesh.GpuResource is not GpuMesh existing || existing.window != Gpu.Window) mesh.GpuResource = existing = new GpuMesh();
        if (existing.version != mesh.Version) existing.Load(mesh);
        return existing;
    }

    /// <param name="part">Index of the mesh part, or -1 for the whole mesh.</param>
    /// <returns>The number of triangles drawn.</returns>
    public int Draw(int part, uint instances, int first, int copies)
    {
        int drawn = 0;
        foreach (var piece in pieces)
        {
            int from = part <= 0 ? 0 : piece.Ends[part - 1], to = part < 0 ? piece.Ends[^1] : piece.Ends[part];
            if (from == to) continue;
            Rlgl.EnableVertexArray(piece.Array);
            Rlgl.EnableVertexBuffer(instances);
            for (uint row = 0; row < 4; row++) Rlgl.SetVertexAttribute(FirstInstanceRow + row, 4, Float, false, sizeof(Instance), first * sizeof(Instance) + (int)row * sizeof(Vector4));
            Rlgl.DrawVertexArrayElementsInstanced(from, to - from, null, copies);
            drawn += (to - from) / 3 * copies;
        }
        return drawn;
    }

    // ---- Loading ----

    private void Load(Mesh mesh)
    {
        version = mesh.Version;
        int[] ends = mesh.PartEnds.Length > 0 ? mesh.PartEnds : [mesh.Triangles.Length];
        if (Gathered.Length != ends.Length) Gathered = new (int, Material?, int)[ends.Length];
        triangleCount = ends[^1] / 3;
        if (mesh.VertexCount <= ushort.MaxValue)
        {
            if (pieces.Length != 1)
            {
                End();
                pieces = [new Piece()];
            }
            LoadWhole(pieces[0], mesh, ends);
        }
        else
        {
            End();
            pieces = [.. Split(mesh, ends)];
        }
        Rlgl.DisableVertexArray();
    }

    private static void LoadWhole(Piece piece, Mesh mesh, int[] ends)
    {
        int vertexCount = mesh.VertexCount, indexCount = ends[^1];
        if (vertices.Length < vertexCount) vertices = new Vertex[vertexCount * 2];
        if (indices.Length < indexCount) indices = new ushort[indexCount * 2];
        for (int i = 0; i < vertexCount; i++) vertices[i] = VertexOf(mesh, i);
        for (int i = 0; i < indexCount; i++) indices[i] = (ushort)mesh.Triangles[i];
        bool isNew = piece.Array == 0;
        Upload(piece, vertexCount, indexCount);
        if (piece.Ends.Length == ends.Length) ends.CopyTo(piece.Ends, 0);
        else piece.Ends = [.. ends];
        if (isNew && mesh.BoneIndices.Length == vertexCount && vertexCount > 0)
        {
            piece.Bones = LoadAttribute(5, mesh.BoneIndices);
            piece.Weights = LoadAttribute(6, mesh.BoneWeights);
        }
        if (mesh.Uv4.Length == vertexCount && vertexCount > 0)
        {
            if (piece.Outline != 0) Rlgl.UnloadVertexBuffer(piece.Outline);
            piece.Outline = LoadAttribute(7, mesh.Uv4);
        }
    }

    private static IEnumerable<Piece> Split(Mesh mesh, int[] ends)
    {
        var newIndices = new Dictionary<int, ushort>();
        var result = new List<Piece>();
        int indexCount = 0, part = 0;
        var pieceEnds = new int[ends.Length];
        for (int i = 0; i < ends[^1]; i += 3)
        {
            while (i >= ends[part]) pieceEnds[part++] = indexCount;
            if (newIndices.Count > ushort.MaxValue - 3) Finish();
            for (int corner = 0; corner < 3; corner++)
            {
                int from = mesh.Triangles[i + corner];
                if (!newIndices.TryGetValue(from, out ushort index))
                {
                    newIndices[from] = index = (ushort)newIndices.Count;
                    if (vertices.Length <= index) Array.Resize(ref vertices, vertices.Length * 2);
                    vertices[index] = VertexOf(mesh, from);
                }
                if (indices.Length <= indexCount) Array.Resize(ref indices, indices.Length * 2);
                indices[indexCount++] = index;
            }
        }
        Finish();
        return result;

        void Finish()
        {
            for (int i = part; i < pieceEnds.Length; i++) pieceEnds[i] = indexCount;
            var piece = new Piece { Ends = pieceEnds };
            Upload(piece, newIndices.Count, indexCount);
            result.Add(piece);
            pieceEnds = new int[ends.Length];
            newIndices.Clear();
            indexCount = 0;
        }
    }

    private static Vertex VertexOf(Mesh mesh, int i)
    {
        return new Vertex
        {
            Position = mesh.Vertices[i], Normal = At(mesh.Normals, i, new(0, 0, -1)), Color = At(mesh.Colors, i, new(255, 255, 255, 255)),
            Uv = At(mesh.Uv, i, default), Uv2 = At(mesh.Uv2, i, default)
        };

        static T At<T>(T[] all, int index, T defaultValue) => index < all.Length ? all[index] : defaultValue;
    }

    private static void Upload(Piece piece, int vertexCount, int indexCount)
    {
        bool isNew = piece.Array == 0;
        GpuStats.CountBuffer(-piece.Bytes);
        GpuStats.CountVertices(vertexCount * sizeof(Vertex));
        GpuStats.CountIndices(indexCount * sizeof(ushort));
        if (isNew) piece.Array = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(piece.Array);
        fixed (Vertex* first = vertices)
            if (!isNew && vertexCount <= piece.VertexCapacity) Rlgl.UpdateVertexBuffer(piece.Vertices, first, vertexCount * sizeof(Vertex), 0);
            else
            {
                if (!isNew) Rlgl.UnloadVertexBuffer(piece.Vertices);
                piece.Vertices = Rlgl.LoadVertexBuffer(first, Math.Max(1, vertexCount) * sizeof(Vertex), !isNew);
                piece.VertexCapacity = vertexCount;
                Attribute(0, 3, Float, false, sizeof(Vertex), 0);
                Attribute(2, 3, Float, false, sizeof(Vertex), 12);
                Attribute(3, 4, Byte, true, sizeof(Vertex), 24);
                Attribute(1, 2, Float, false, sizeof(Vertex), 28);
                Attribute(4, 2, Float, false, sizeof(Vertex), 36);
            }
        fixed (ushort* first = indices)
            if (!isNew && indexCount <= piece.IndexCapacity) Rlgl.UpdateVertexBufferElements(piece.Indices, first, indexCount * sizeof(ushort), 0);
            else
            {
                if (!isNew) Rlgl.UnloadVertexBuffer(piece.Indices);
                piece.Indices = Rlgl.LoadVertexBufferElement(first, Math.Max(1, indexCount) * sizeof(ushort), !isNew);
                piece.IndexCapacity = indexCount;
            }
        GpuStats.CountBuffer(piece.Bytes);
        if (!isNew) return;
        for (uint row = 0; row < 4; row++)
        {
            Rlgl.EnableVertexAttribute(FirstInstanceRow + row);
            Rlgl.SetVertexAttributeDivisor(FirstInstanceRow + row, 1);
        }
    }

    private static uint LoadAttribute<T>(uint location, T[] values) where T : unmanaged
    {
        uint buffer;
        fixed (T* first = values) buffer = Rlgl.LoadVertexBuffer(first, values.Length * sizeof(T), false);
        Attribute(location, sizeof(T) / sizeof(float), Float, false, sizeof(T), 0);
        return buffer;
    }

    /// <param name="location">The "layout(location = ...)" of the input in the vertex shaders.</param>
    private static void Attribute(uint location, int size, int type, bool normalized, int stride, int offset)
    {
        Rlgl.SetVertexAttribute(location, size, type, normalized, stride, offset);
        Rlgl.EnableVertexAttribute(location);
    }

    public void Dispose()
    {
        End();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        foreach (var piece in pieces)
        {
            GpuStats.CountBuffer(-piece.Bytes);
            Gpu.Release(Rlgl.UnloadVertexArray, piece.Array, window);
            foreach (uint buffer in (ReadOnlySpan<uint>)[piece.Vertices, piece.Indices, piece.Bones, piece.Weights, piece.Outline]) Gpu.Release(Rlgl.UnloadVertexBuffer, buffer, window);
        }
        pieces = [];
        version = -1;
    }
}

/// <summary>
/// A GPU buffer with the transform and tint of each object to draw. Each change creates a new buffer, because the GPU may still be reading the previous one.
/// </summary>
internal sealed unsafe class InstanceBuffer
{
    public uint Id { get; private set; }

    public void Load(ReadOnlySpan<Instance> instances)
    {
        if (Id != 0) Rlgl.UnloadVertexBuffer(Id);
        fixed (Instance* first = instances) Id = instances.Length == 0 ? 0 : Rlgl.LoadVertexBuffer(first, instances.Length * sizeof(Instance), true);
    }
}
