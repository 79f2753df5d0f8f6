using System.Runtime.InteropServices;

namespace Desktop.Drawing;

/// <summary>Transform and tint of one copy of a mesh.</summary>
/// <remarks>X, Y and Z are the rows of a matrix, which is multiplied with a point (x, y, z, 1).</remarks>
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

/// <summary>The copy of a <see cref="Mesh"/> in GPU memory.</summary>
/// <remarks>It is created when the mesh is first needed, and updated when the mesh has changed.</remarks>
internal sealed unsafe class GpuMesh : IDisposable
{
    private const uint FirstInstanceRow = 8;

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
        // If the mesh has several materials, the indices in the index buffer are grouped by material. This array
        // contains the end of each group.
        public int[] Ends = [];
        public long Bytes => VertexCapacity * sizeof(Vertex) + IndexCapacity * sizeof(ushort);
    }

    private static Vertex[] s_vertices = new Vertex[4096];
    private static ushort[] s_indices = new ushort[8192];

    private readonly int _window = Gpu.Window;
    private Piece[] _pieces = [];
    private int _version = -1, _triangleCount;

    private GpuMesh() { }

    /// <summary>
    /// For each part of the mesh: the last <see cref="VisibleSet"/> that contained the part, and the material and the
    /// batch of the part in that set.
    /// </summary>
    public (int View, Material? Material, int Batch)[] Gathered { get; private set; } = [];

    ~GpuMesh() => End();

    public static GpuMesh Of(Mesh mesh)
    {
        if (mesh.GpuResource is not GpuMesh existing || existing._window != Gpu.Window)
            mesh.GpuResource = existing = new GpuMesh();
        if (existing._version != mesh.Version) existing.Load(mesh);
        return existing;
    }

    /// <param name="part">Index of the mesh part, or -1 for the whole mesh.</param>
    /// <returns>The number of triangles drawn.</returns>
    public int Draw(int part, uint instances, int first, int copies)
    {
        int drawn = 0;
        foreach (var piece in _pieces)
        {
            int from = part <= 0 ? 0 : piece.Ends[part - 1], to = part < 0 ? piece.Ends[^1] : piece.Ends[part];
            if (from == to) continue;
            Gl.BindVertexArray(piece.Array);
            Gl.BindBuffer(Gl.Vertices, instances);
            for (uint row = 0; row < 4; row++)
            {
                int offset = first * sizeof(Instance) + (int)row * sizeof(Vector4);
                Gl.VertexAttribPointer(FirstInstanceRow + row, 4, Gl.Float, 0, sizeof(Instance), offset);
            }
            Gl.DrawElementsInstanced(Gl.Triangles, to - from, Gl.Short, from * sizeof(ushort), copies);
            drawn += (to - from) / 3 * copies;
        }
        return drawn;
    }

    // ---- Loading ----

    private void Load(Mesh mesh)
    {
        _version = mesh.Version;
        int[] ends = mesh.PartEnds.Length > 0 ? mesh.PartEnds : [mesh.Triangles.Length];
        if (Gathered.Length != ends.Length) Gathered = new (int, Material?, int)[ends.Length];
        _triangleCount = ends[^1] / 3;
        if (mesh.VertexCount <= ushort.MaxValue)
        {
            if (_pieces.Length != 1)
            {
                End();
                _pieces = [new Piece()];
            }
            LoadWhole(_pieces[0], mesh, ends);
        }
        else
        {
            End();
            _pieces = [.. Split(mesh, ends)];
        }
        Gl.BindVertexArray(0);
    }

    private static void LoadWhole(Piece piece, Mesh mesh, int[] ends)
    {
        int vertexCount = mesh.VertexCount, indexCount = ends[^1];
        if (s_vertices.Length < vertexCount) s_vertices = new Vertex[vertexCount * 2];
        if (s_indices.Length < indexCount) s_indices = new ushort[indexCount * 2];
        for (int i = 0; i < vertexCount; i++) s_vertices[i] = VertexOf(mesh, i);
        for (int i = 0; i < indexCount; i++) s_indices[i] = (ushort)mesh.Triangles[i];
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
            if (piece.Outline != 0) Gl.DeleteBuffer(piece.Outline);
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
                    if (s_vertices.Length <= index) Array.Resize(ref s_vertices, s_vertices.Length * 2);
                    s_vertices[index] = VertexOf(mesh, from);
                }
                if (s_indices.Length <= indexCount) Array.Resize(ref s_indices, s_indices.Length * 2);
                s_indices[indexCount++] = index;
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
        if (isNew) piece.Array = Gl.NewVertexArray();
        Gl.BindVertexArray(piece.Array);
        fixed (Vertex* first = s_vertices)
            if (!isNew && vertexCount <= piece.VertexCapacity)
                Update(Gl.Vertices, piece.Vertices, first, vertexCount * sizeof(Vertex));
            else
            {
                if (!isNew) Gl.DeleteBuffer(piece.Vertices);
                piece.Vertices = Gl.NewBuffer(Gl.Vertices, first, Math.Max(1, vertexCount) * sizeof(Vertex), !isNew);
                piece.VertexCapacity = vertexCount;
                Attribute(0, 3, Gl.Float, false, sizeof(Vertex), 0);
                Attribute(2, 3, Gl.Float, false, sizeof(Vertex), 12);
                Attribute(3, 4, Gl.Byte, true, sizeof(Vertex), 24);
                Attribute(1, 2, Gl.Float, false, sizeof(Vertex), 28);
                Attribute(4, 2, Gl.Float, false, sizeof(Vertex), 36);
            }
        fixed (ushort* first = s_indices)
            if (!isNew && indexCount <= piece.IndexCapacity)
                Update(Gl.Indices, piece.Indices, first, indexCount * sizeof(ushort));
            else
            {
                if (!isNew) Gl.DeleteBuffer(piece.Indices);
                piece.Indices = Gl.NewBuffer(Gl.Indices, first, Math.Max(1, indexCount) * sizeof(ushort), !isNew);
                piece.IndexCapacity = indexCount;
            }
        GpuStats.CountBuffer(piece.Bytes);
        if (!isNew) return;
        for (uint row = 0; row < 4; row++)
        {
            Gl.EnableVertexAttribArray(FirstInstanceRow + row);
            Gl.VertexAttribDivisor(FirstInstanceRow + row, 1);
        }
    }

    private static void Update(uint target, uint buffer, void* data, int bytes)
    {
        Gl.BindBuffer(target, buffer);
        Gl.BufferSubData(target, 0, bytes, data);
    }

    private static uint LoadAttribute<T>(uint location, T[] values) where T : unmanaged
    {
        uint buffer;
        fixed (T* first = values) buffer = Gl.NewBuffer(Gl.Vertices, first, values.Length * sizeof(T), false);
        Attribute(location, sizeof(T) / sizeof(float), Gl.Float, false, sizeof(T), 0);
        return buffer;
    }

    /// <param name="location">The "layout(location = ...)" of the input in the vertex shaders.</param>
    private static void Attribute(uint location, int size, uint type, bool normalized, int stride, int offset)
    {
        Gl.VertexAttribPointer(location, size, type, (byte)(normalized ? 1 : 0), stride, offset);
        Gl.EnableVertexAttribArray(location);
    }

    public void Dispose()
    {
        End();
        GC.SuppressFinalize(this);
    }

    private void End()
    {
        foreach (var piece in _pieces)
        {
            GpuStats.CountBuffer(-piece.Bytes);
            Gpu.Release(Gl.DeleteVertexArray, piece.Array, _window);
            ReadOnlySpan<uint> buffers = [piece.Vertices, piece.Indices, piece.Bones, piece.Weights, piece.Outline];
            foreach (uint buffer in buffers) Gpu.Release(Gl.DeleteBuffer, buffer, _window);
        }
        _pieces = [];
        _version = -1;
    }
}

/// <summary>
/// A GPU buffer with the transform and tint of each object to draw. Each change creates a new buffer, because the GPU
/// may still be reading the previous one.
/// </summary>
internal sealed unsafe class InstanceBuffer
{
    public uint Id { get; private set; }

    public void Load(ReadOnlySpan<Instance> instances)
    {
        if (Id != 0) Gl.DeleteBuffer(Id);
        Id = 0;
        if (instances.Length == 0) return;
        fixed (Instance* first = instances)
            Id = Gl.NewBuffer(Gl.Vertices, first, instances.Length * sizeof(Instance), true);
    }
}
