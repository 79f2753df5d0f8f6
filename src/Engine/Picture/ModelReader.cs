using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.Json.Nodes;
using SharpGLTF.Schema2;
using SharpGLTF.Validation;

namespace Engine;

/// <summary>
/// Reads a .glb file as a tree of named nodes. These files are right-handed, but the engine is left-handed, so x is
/// mirrored on import. Models face +z in both.
/// </summary>
internal static class ModelReader
{
    // Large static meshes are split into cells, so that those out of view are not drawn.
    private const float CellSize = 6;                       // metres
    private const int MinTrianglesToSplit = 3000;

    /// <summary>The contents of a model file.</summary>
    /// <remarks>They can be read on any thread, because no scene objects are created yet.</remarks>
    public sealed record File(Node[] Nodes, Clip[] Clips)
    {
        public File Copy() => this with { Nodes = [.. Nodes.Select(static node => node.Copy())] };
    }

    public sealed record Node(
        string Name, int Parent, Vector3 Position, Quaternion Rotation, Vector3 Scale, Piece[] Pieces)
    {
        public Node Copy() => this with { Pieces = [.. Pieces.Select(static piece => piece.Copy())] };
    }
    /// <param name="Image">
    /// The texture of a model that was made with other tools. Null for the game's own models, which have vertex colours
    /// instead.
    /// </param>
    public readonly record struct Piece(Mesh Mesh, DecodedImage? Image = null)
    {
        public Piece Copy() => this with { Mesh = (Mesh)Mesh.MakeCopy() };
    }

    private static readonly Matrix4x4 s_mirror = Matrix4x4.CreateScale(-1, 1, 1);

    public static File Read(ContentFile from)
    {
        try
        {
            return DecodedCache.From(from, bytes => Read(bytes, from), static file => file.Copy())!;
        }
        catch (Exception e) when (IsCausedByFile(e))
        {
            Log.Error($"{from}: {e.Message}; a felt cube is shown instead");
            string name = Path.GetFileName(from.Path);
            var cube = new Node(name, -1, default, Quaternion.Identity, Vector3.One, [new(FeltCube())]);
            return new File([cube], []);
        }

        static bool IsCausedByFile(Exception e) => e
            is ModelException
            or IOException
            or ArgumentException
            or FormatException
            or OverflowException
            or NullReferenceException
            or InvalidOperationException
            or IndexOutOfRangeException;
    }

    /// <summary>Creates the cube that is shown instead of a missing model.</summary>
    public static SceneObject CreatePlaceholder(string name)
    {
        var cube = new SceneObject(name, new Transform(), isTemplate: true);
        cube.Attach(new MeshFilter { SharedMesh = FeltCube() });
        cube.Attach(new MeshRenderer { SharedMaterials = [Material.Toy] });
        return cube;
    }

    public static SceneObject Make(File file, ContentFile from)
    {
        var root = new SceneObject(Path.GetFileName(from.Path), new Transform(), isTemplate: true);
        root.Attach(new Model { Clips = file.Clips });
        // Each model has its own material, so that changing the material of one model doesn't affect the others.
        var untexturedMaterial = new Material { Name = "Toy" };
        var texturedMaterials = new Dictionary<DecodedImage, Material>();
        var objects = new SceneObject[file.Nodes.Length];
        for (int i = 0; i < objects.Length; i++)
        {
            var node = file.Nodes[i];
            // Most props are a single mesh, which doesn't need a child object.
            bool isMoved = (node.Position, node.Rotation, node.Scale) != (default, Quaternion.Identity, Vector3.One);
            bool isSingleMesh = objects.Length == 1 && file.Clips.Length == 0 && !isMoved;
            objects[i] = isSingleMesh ? root : NewChild(node.Name, node.Parent < 0 ? root : objects[node.Parent]);
            objects[i].Transform.LocalPosition = node.Position;
            objects[i].Transform.LocalRotation = node.Rotation;
            objects[i].Transform.LocalScale = node.Scale;
            for (int part = 0; part < node.Pieces.Length; part++)
            {
                var target = part == 0 ? objects[i] : NewChild($"{node.Name} {part + 1}", objects[i]);
                AttachMesh(target, node.Pieces[part]);
            }
        }
        return root;

        void AttachMesh(SceneObject target, Piece piece)
        {
            var (mesh, material) = (piece.Mesh, MaterialOf(piece.Image));
            mesh.Name = root.Name;
            if (mesh.Bones.Length > 0)
            {
                target.Attach(new SkinnedRenderer { Mesh = mesh, SharedMaterials = [material] });
                return;
            }
            target.Attach(new MeshFilter { SharedMesh = mesh });
            target.Attach(new MeshRenderer { SharedMaterials = [material] });
        }

        Material MaterialOf(DecodedImage? image)
        {
            if (image is null) return untexturedMaterial;
            if (texturedMaterials.TryGetValue(image, out var existing)) return existing;
            var texture = new Texture { Name = root.Name, Wrap = TextureWrap.Repeat };
            texture.SetImage(image);
            return texturedMaterials[image] = new Material { Name = untexturedMaterial.Name, MainTexture = texture };
        }

        static SceneObject NewChild(string name, SceneObject parent)
        {
            var child = new SceneObject(name, new Transform(), isTemplate: true);
            child.Transform.AttachDuringBuild(parent.Transform);
            return child;
        }
    }

    private static File Read(byte[] bytes, ContentFile from)
    {
        var context = ReadContext.Create(ReadExternalFile);
        context.Validation = ValidationMode.Skip;
        using var stream = new MemoryStream(bytes);
        var gltf = context.ReadBinarySchema2(stream);
        var decodedImages = new Dictionary<SharpGLTF.Schema2.Image, DecodedImage?>();
        var nodeIndices = new Dictionary<SharpGLTF.Schema2.Node, int>();
        var nodes = new List<Node>();
        // A model with bones, but without animations, is worn by a character. It follows the bones of the character, so
        // skip the bones in its own file.
        bool isAccessory = gltf.LogicalAnimations.Count == 0;
        foreach (var node in gltf.DefaultScene.VisualChildren) AddNode(node, -1);
        var clips = gltf.LogicalAnimations.Select(animation => ReadClip(animation, node => PathOf(nodeIndices[node])));
        return new File([.. nodes], [.. clips]);

        void AddNode(SharpGLTF.Schema2.Node node, int parent)
        {
            if (isAccessory && node.IsSkinJoint) return;
            nodeIndices[node] = nodes.Count;
            var transform = node.LocalTransform;
            var partsByImage = node.Mesh?.Primitives.GroupBy(ReadImage) ?? [];
            Piece[] pieces = [.. partsByImage.SelectMany(parts => ReadPieces(parts, node.Skin))];
            nodes.Add(new(
                node.Name ?? "Node",
                parent,
                Mirrored(transform.Translation),
                Mirrored(transform.Rotation),
                transform.Scale,
                pieces));
            int index = nodes.Count - 1;
            foreach (var child in node.VisualChildren) AddNode(child, index);
        }

        DecodedImage? ReadImage(MeshPrimitive part)
        {
            if (part.Material?.FindChannel("BaseColor")?.Texture?.PrimaryImage is not { } image) return null;
            if (decodedImages.TryGetValue(image, out var existing)) return existing;
            var decoded = DecodedImage.Read(image.Content.Content.Span);
            if (decoded is null)
                Log.Warning($"{from}: the image \"{image.Name}\" is not a PNG, JPEG or WebP file and is not shown");
            decodedImages[image] = decoded;
            return decoded;
        }

        static IEnumerable<Piece> ReadPieces(IGrouping<DecodedImage?, MeshPrimitive> parts, Skin? skin) =>
            ReadMeshes([.. parts], skin).Select(mesh => new Piece(mesh, parts.Key));

        // Reads a texture from a separate file. Some tools store one texture for many models in this way.
        ArraySegment<byte> ReadExternalFile(string name)
        {
            var (path, kind) = Files.Split(name);
            string folder = from.Path[..(from.Path.LastIndexOf('/') + 1)];
            var found = from.Home.At(folder + path).FirstOrDefault(file => file.Kind == kind);
            return found?.ReadBytes()
                ?? throw new FileNotFoundException($"the file \"{name}\" is missing from the model's folder");
        }

        string PathOf(int index)
        {
            var node = nodes[index];
            return node.Parent < 0 ? node.Name : $"{PathOf(node.Parent)}/{node.Name}";
        }
    }

    private static Vector3 Mirrored(Vector3 v) => new(-v.X, v.Y, v.Z);
    private static Quaternion Mirrored(Quaternion q) => new(q.X, -q.Y, -q.Z, q.W);

    private static Mesh[] ReadMeshes(MeshPrimitive[] parts, Skin? skin)
    {
        var sourceMesh = parts[0].LogicalParent;
        int vertexCount = parts.Sum(static part => part.GetVertexAccessor("POSITION").Count);
        var mesh = new Mesh { Vertices = new Vector3[vertexCount] };
        int indexCount = parts.Sum(static part => (part.IndexAccessor ?? part.GetVertexAccessor("POSITION")).Count);
        var triangles = new List<int>(indexCount);
        int firstVertex = 0;
        foreach (var part in parts)
        {
            int count = part.GetVertexAccessor("POSITION").Count;
            ReadAttribute("POSITION", mesh.Vertices, static accessor => accessor.AsVector3Array());
            mesh.Normals = ReadAttribute("NORMAL", mesh.Normals, static accessor => accessor.AsVector3Array());
            mesh.Colors = ReadAttribute("COLOR_0", mesh.Colors, ConvertColors, EncodingType.UNSIGNED_BYTE);
            mesh.Uv = ReadAttribute("TEXCOORD_0", mesh.Uv, static accessor => accessor.AsVector2Array());
            if (part.GetVertexAccessor("COLOR_0") is null) UseMaterialColor(part, count);
            else mesh.Uv2 = ReadAttribute("TEXCOORD_1", mesh.Uv2, static accessor => accessor.AsVector2Array());
            mesh.BoneIndices = ReadAttribute("JOINTS_0", mesh.BoneIndices, static source => source.AsVector4Array());
            mesh.BoneWeights = ReadAttribute("WEIGHTS_0", mesh.BoneWeights, static source => source.AsVector4Array());
            // Not GetIndices, because some tools store triangles without indices, or as strips. Two corners are
            // swapped, as in ReverseWinding. The span avoids an allocation for each triangle.
            foreach (var (a, b, c) in part.GetTriangleIndices())
                triangles.AddRange((ReadOnlySpan<int>)[firstVertex + a, firstVertex + c, firstVertex + b]);
            firstVertex += count;

            static IEnumerable<Color32> ConvertColors(Accessor accessor) =>
                accessor.AsColorArray().Select(static color => (Color32)Color.From(color));

            T[] ReadAttribute<T>(
                string name,
                T[] target,
                Func<Accessor, IEnumerable<T>> convert,
                EncodingType rawEncoding = EncodingType.FLOAT) where T : unmanaged
            {
                if (part.GetVertexAccessor(name) is not { } accessor) return target;
                if (target.Length == 0) target = new T[vertexCount];
                int size = Unsafe.SizeOf<T>(), stride = accessor.SourceBufferView.ByteStride;
                bool hasSameFormat = accessor.Encoding == rawEncoding && accessor.Format.ByteSize == size;
                if (hasSameFormat && (stride == 0 || stride == size))
                {
                    var bytes = accessor.SourceBufferView.Content.AsSpan(accessor.ByteOffset, count * size);
                    MemoryMarshal.Cast<byte, T>(bytes).CopyTo(target.AsSpan(firstVertex));
                }
                else
                {
                    int i = firstVertex;
                    foreach (var value in convert(accessor)) target[i++] = value;
                }
                return target;
            }
        }
        mesh.Triangles = [.. triangles];
        foreach (ref var vertex in mesh.Vertices.AsSpan()) vertex = Mirrored(vertex);
        foreach (ref var normal in mesh.Normals.AsSpan()) normal = Mirrored(normal);
        if (skin is null) return SplitIntoCells(mesh);
        mesh.Bones = new Bone[skin.JointsCount];
        for (int i = 0; i < mesh.Bones.Length; i++)
        {
            var (joint, inverseBindMatrix) = skin.GetJoint(i);
            mesh.Bones[i] = new Bone(joint.Name, s_mirror * inverseBindMatrix * s_mirror);
        }
        var result = CreateSubmesh(mesh, mesh.Triangles);
        // The tool "art/outlines" adds two simplified versions of a character to its file. If they are missing, the
        // full mesh is always drawn.
        if (sourceMesh.Extras?["plain"] is { } lowDetail)
            result.LowDetail = CreateSubmesh(mesh, ReadTriangles(lowDetail));
        if (sourceMesh.Extras?["silhouette"] is { } silhouette)
        {
            var shape = new Mesh
            {
                Vertices = mesh.Vertices,
                BoneIndices = mesh.BoneIndices,
                BoneWeights = mesh.BoneWeights,
                Bones = mesh.Bones
            };
            result.Silhouette = CreateSubmesh(shape, ReadTriangles(silhouette));
        }
        return [result];

        // Copies the colour of the material to the vertices. Needed for models from other tools, which have no vertex
        // colours.
        void UseMaterialColor(MeshPrimitive part, int count)
        {
            var linear = part.Material?.FindChannel("BaseColor")?.Color ?? Vector4.One;
            if (mesh.Colors.Length == 0) mesh.Colors = new Color32[vertexCount];
            var color = new Color(ToSrgb(linear.X), ToSrgb(linear.Y), ToSrgb(linear.Z));
            mesh.Colors.AsSpan(firstVertex, count).Fill((Color32)color);
            if (mesh.Uv.Length == 0) return;
            // Files from other tools count texture coordinates from the top, but the engine counts them from the
            // bottom.
            foreach (ref var uv in mesh.Uv.AsSpan(firstVertex, count)) uv.Y = 1 - uv.Y;
        }

        static float ToSrgb(float linear) =>
            linear <= 0.0031308f ? linear * 12.92f : 1.055f * MathF.Pow(linear, 1 / 2.4f) - 0.055f;

        int[] ReadTriangles(JsonNode accessorIndex)
        {
            var accessor = sourceMesh.LogicalParent.LogicalAccessors[accessorIndex.GetValue<int>()];
            return ReverseWinding(accessor.AsIndicesArray());
        }
    }

    /// <summary>
    /// Swaps two corners of each triangle, because front faces are counter-clockwise in files, but clockwise in the
    /// engine.
    /// </summary>
    private static int[] ReverseWinding(IList<uint> indices)
    {
        var result = new int[indices.Count];
        for (int i = 0; i < result.Length; i += 3)
        {
            result[i] = (int)indices[i];
            result[i + 1] = (int)indices[i + 2];
            result[i + 2] = (int)indices[i + 1];
        }
        return result;
    }

    private static Mesh[] SplitIntoCells(Mesh mesh)
    {
        bool isSimple = mesh.Triangles.Length / 3 < MinTrianglesToSplit;
        bool isSmall = mesh.Bounds.Size is { X: < CellSize * 1.5f, Z: < CellSize * 1.5f };
        if (isSimple || isSmall) return [CreateSubmesh(mesh, mesh.Triangles)];
        var cells = new Dictionary<(int, int), List<int>>();
        for (int i = 0; i < mesh.Triangles.Length; i += 3)
        {
            var a = mesh.Vertices[mesh.Triangles[i]];
            var b = mesh.Vertices[mesh.Triangles[i + 1]];
            var c = mesh.Vertices[mesh.Triangles[i + 2]];
            var center = (a + b + c) / 3;
            var cell = ((int)MathF.Floor(center.X / CellSize), (int)MathF.Floor(center.Z / CellSize));
            if (!cells.TryGetValue(cell, out var triangles)) cells[cell] = triangles = [];
            triangles.AddRange([mesh.Triangles[i], mesh.Triangles[i + 1], mesh.Triangles[i + 2]]);
        }
        return [.. cells.Values.Select(triangles => CreateSubmesh(mesh, [.. triangles]))];
    }

    /// <summary>
    /// Copies some triangles and the vertices that they use. Keeps the order of the triangles, because the file
    /// contains them in the order that is drawn fastest.
    /// </summary>
    private static Mesh CreateSubmesh(Mesh mesh, int[] triangles)
    {
        var newIndices = new int[mesh.VertexCount];         // index + 1, or 0 for a vertex that isn't copied yet
        var usedVertices = new List<int>();
        triangles = Array.ConvertAll(triangles, index =>
        {
            if (newIndices[index] == 0)
            {
                usedVertices.Add(index);
                newIndices[index] = usedVertices.Count;
            }
            return newIndices[index] - 1;
        });
        return new Mesh
        {
            Vertices = CopyUsed(mesh.Vertices),
            Normals = CopyUsed(mesh.Normals),
            Colors = CopyUsed(mesh.Colors),
            Uv = CopyUsed(mesh.Uv),
            Uv2 = CopyUsed(mesh.Uv2),
            BoneIndices = CopyUsed(mesh.BoneIndices),
            BoneWeights = CopyUsed(mesh.BoneWeights),
            Bones = mesh.Bones,
            Triangles = triangles
        };

        T[] CopyUsed<T>(T[] all) => all.Length == 0 ? [] : [.. usedVertices.Select(index => all[index])];
    }

    private static Clip ReadClip(Animation from, Func<SharpGLTF.Schema2.Node, string> pathOf)
    {
        var tracks = new List<ClipTrack>();
        foreach (var channel in from.Channels)
        {
            var path = pathOf(channel.TargetNode);
            if (channel.GetRotationSampler() is { } rotations)
                Add("rotation", rotations.GetLinearKeys().Select(static key => (key.Key, FromRotation(key.Value))));
            if (channel.GetTranslationSampler() is { } positions)
                Add("position", positions.GetLinearKeys().Select(static key => (key.Key, FromPosition(key.Value))));
            if (channel.GetScaleSampler() is { } scales)
                Add("scale", scales.GetLinearKeys().Select(static key => (key.Key, new Vector4(key.Value, 0))));

            static Vector4 FromRotation(Quaternion rotation) => Mirrored(rotation).AsVector4();
            static Vector4 FromPosition(Vector3 position) => new(Mirrored(position), 0);

            void Add(string property, IEnumerable<(float Time, Vector4 Value)> keys)
            {
                var all = keys.ToArray();
                tracks.Add(new(path, property, [.. all.Select(k => k.Time)], [.. all.Select(k => k.Value)]));
            }
        }
        bool loops = from.Extras?["loops"]?.GetValue<bool>() ?? false;
        return new Clip { Name = from.Name, Length = from.Duration, Loops = loops, Tracks = [.. tracks] };
    }

    private static Mesh FeltCube()
    {
        var mesh = new Mesh();
        var vertices = new List<Vector3>();
        var normals = new List<Vector3>();
        var triangles = new List<int>();
        Vector3[] sides =
            [Vector3.UnitX, -Vector3.UnitX, Vector3.UnitY, -Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ];
        foreach (var side in sides)
        {
            var across = new Vector3(side.Y, side.Z, side.X);
            var up = Vector3.Cross(side, across);
            int first = vertices.Count;
            foreach (var (a, b) in ((int, int)[])[(-1, -1), (-1, 1), (1, 1), (1, -1)])
            {
                vertices.Add((side + across * a + up * b) / 2 + new Vector3(0, 0.5f, 0));
                normals.Add(side);
            }
            // The corners must be in clockwise order as seen from outside, in a left-handed coordinate system.
            var normal = Vector3.Cross(vertices[first + 1] - vertices[first], vertices[first + 2] - vertices[first]);
            triangles.AddRange(Vector3.Dot(normal, side) > 0
                ? [first, first + 1, first + 2, first, first + 2, first + 3]
                : [first, first + 2, first + 1, first, first + 3, first + 2]);
        }
        mesh.Vertices = [.. vertices];
        mesh.Normals = [.. normals];
        mesh.Triangles = [.. triangles];
        return mesh;
    }
}
