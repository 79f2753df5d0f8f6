using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.Json.Nodes;
using SharpGLTF.Schema2;
using SharpGLTF.Validation;

namespace Engine;

/// <summary>
/// Reads a .glb file as a tree of named objects. Files are right-handed and the game is not: x is mirrored here, once and for all, so that a
/// model still faces +z.
/// </summary>
internal static class ModelReader
{
    private const float CellSize = 6;                        // large still meshes are cut up, so that what is out of view is not drawn
    private const int LargeMesh = 3000;                      // triangles

    /// <summary>What can be read on any thread.</summary>
    public sealed record File(Node[] Nodes, Clip[] Clips)
    {
        public File Copy() => this with { Nodes = [.. Nodes.Select(static node => node with { Pieces = [.. node.Pieces.Select(static piece => piece with { Mesh = (Mesh)piece.Mesh.MakeCopy() })] })] };
    }
    public sealed record Node(string Name, int Parent, Vector3 Position, Quaternion Rotation, Vector3 Scale, Piece[] Pieces);
    /// <param name="Picture">In a file of other tools; ours have colours alone.</param>
    public readonly record struct Piece(Mesh Mesh, DecodedImage? Picture = null);

    public static File Read(ContentFile from)
    {
        try
        {
            return DecodedCache.From(from, bytes => Read(bytes, from), static file => file.Copy())!;
        }
        catch (Exception e) when (e is ModelException or IOException or ArgumentException or FormatException or OverflowException or NullReferenceException or InvalidOperationException or IndexOutOfRangeException)
        {
            Log.Error($"{from}: {e.Message}; a felt cube stands in its place");
            return new File([new(Path.GetFileName(from.Path), -1, default, Quaternion.Identity, Vector3.One, [new(FeltCube())])], []);
        }
    }

    /// <summary>For a model that isn't there.</summary>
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
        // One for each model: who writes into a shared material means this thing, not the whole world.
        var plain = new Material { Name = "Toy" };
        var painted = new Dictionary<DecodedImage, Material>();
        var made = new SceneObject[file.Nodes.Length];
        for (int i = 0; i < made.Length; i++)
        {
            var node = file.Nodes[i];
            // Most props are a single mesh: they need no object below their own.
            bool isAll = made.Length == 1 && file.Clips.Length == 0 && (node.Position, node.Rotation, node.Scale) == (default, Quaternion.Identity, Vector3.One);
            made[i] = isAll ? root : New(node.Name, node.Parent < 0 ? root : made[node.Parent]);
            made[i].Transform.LocalPosition = node.Position;
            made[i].Transform.LocalRotation = node.Rotation;
            made[i].Transform.LocalScale = node.Scale;
            for (int part = 0; part < node.Pieces.Length; part++) Dress(part == 0 ? made[i] : New($"{node.Name} {part + 1}", made[i]), node.Pieces[part]);
        }
        return root;

        void Dress(SceneObject carrier, Piece piece)
        {
            var (mesh, material) = (piece.Mesh, MaterialOf(piece.Picture));
            mesh.Name = root.Name;
            if (mesh.Bones.Length > 0)
            {
                carrier.Attach(new SkinnedRenderer { Mesh = mesh, SharedMaterials = [material] });
                return;
            }
            carrier.Attach(new MeshFilter { SharedMesh = mesh });
            carrier.Attach(new MeshRenderer { SharedMaterials = [material] });
        }

        Material MaterialOf(DecodedImage? picture)
        {
            if (picture is null) return plain;
            if (painted.TryGetValue(picture, out var known)) return known;
            var texture = new Texture { Name = root.Name, Wrap = TextureWrap.Repeat };
            texture.SetImage(picture);
            return painted[picture] = new Material { Name = plain.Name, MainTexture = texture };
        }

        static SceneObject New(string name, SceneObject parent)
        {
            var child = new SceneObject(name, new Transform(), isTemplate: true);
            child.Transform.AttachDuringBuild(parent.Transform);
            return child;
        }
    }

    private static File Read(byte[] bytes, ContentFile from)
    {
        var context = ReadContext.Create(ReadBeside);
        context.Validation = ValidationMode.Skip;
        using var stream = new MemoryStream(bytes);
        var gltf = context.ReadBinarySchema2(stream);
        var pictures = new Dictionary<SharpGLTF.Schema2.Image, DecodedImage?>();
        var places = new Dictionary<SharpGLTF.Schema2.Node, int>();
        var nodes = new List<Node>();
        // Without movements of its own it is made to be hung on a body: bones at rest would keep it from following those.
        bool isWorn = gltf.LogicalAnimations.Count == 0;
        foreach (var node in gltf.DefaultScene.VisualChildren) Walk(node, -1);
        return new File([.. nodes], [.. gltf.LogicalAnimations.Select(animation => ReadClip(animation, node => PathOf(places[node])))]);

        void Walk(SharpGLTF.Schema2.Node node, int parent)
        {
            if (isWorn && node.IsSkinJoint) return;
            places[node] = nodes.Count;
            var at = node.LocalTransform;
            var pieces = node.Mesh?.Primitives.GroupBy(PictureOf).SelectMany(parts => ReadMeshes([.. parts], node.Skin).Select(mesh => new Piece(mesh, parts.Key)));
            nodes.Add(new(node.Name ?? "Node", parent, Mirrored(at.Translation), Mirrored(at.Rotation), at.Scale, [.. pieces ?? []]));
            int self = nodes.Count - 1;
            foreach (var child in node.VisualChildren) Walk(child, self);
        }

        DecodedImage? PictureOf(MeshPrimitive part)
        {
            if (part.Material?.FindChannel("BaseColor")?.Texture?.PrimaryImage is not { } image) return null;
            if (!pictures.TryGetValue(image, out var picture) && (pictures[image] = picture = DecodedImage.Read(image.Content.Content.Span)) is null)
                Log.Warning($"{from}: its picture \"{image.Name}\" is no PNG, JPEG or WebP, and is not seen");
            return picture;
        }

        // Some keep the picture of many models in a file of its own.
        ArraySegment<byte> ReadBeside(string name)
        {
            var (path, kind) = Files.Split(name);
            return from.Home.At(from.Path[..(from.Path.LastIndexOf('/') + 1)] + path).FirstOrDefault(file => file.Kind == kind)?.ReadBytes() ?? throw new FileNotFoundException($"\"{name}\" does not lie beside it");
        }

        string PathOf(int node) => nodes[node].Parent < 0 ? nodes[node].Name : PathOf(nodes[node].Parent) + "/" + nodes[node].Name;
    }

    private static Vector3 Mirrored(Vector3 v) => new(-v.X, v.Y, v.Z);
    private static Quaternion Mirrored(Quaternion q) => new(q.X, -q.Y, -q.Z, q.W);
    private static readonly Matrix4x4 mirror = Matrix4x4.CreateScale(-1, 1, 1);

    private static Mesh[] ReadMeshes(MeshPrimitive[] parts, Skin? skin)
    {
        var from = parts[0].LogicalParent;
        int vertexCount = parts.Sum(static part => part.GetVertexAccessor("POSITION").Count);
        var whole = new Mesh { Vertices = new Vector3[vertexCount], Triangles = new int[parts.Sum(static part => (part.IndexAccessor ?? part.GetVertexAccessor("POSITION")).Count)] };
        int first = 0, corner = 0;
        foreach (var part in parts)
        {
            int count = part.GetVertexAccessor("POSITION").Count;
            Take("POSITION", whole.Vertices, static accessor => accessor.AsVector3Array());
            whole.Normals = Take("NORMAL", whole.Normals, static accessor => accessor.AsVector3Array());
            whole.Colors = Take("COLOR_0", whole.Colors, static accessor => accessor.AsColorArray().Select(static color => (Color32)Color.From(color)), EncodingType.UNSIGNED_BYTE);
            whole.Uv = Take("TEXCOORD_0", whole.Uv, static accessor => accessor.AsVector2Array());
            if (part.GetVertexAccessor("COLOR_0") is null) Translate(part, count);
            else whole.Uv2 = Take("TEXCOORD_1", whole.Uv2, static accessor => accessor.AsVector2Array());
            whole.BoneIndices = Take("JOINTS_0", whole.BoneIndices, static accessor => accessor.AsVector4Array());
            whole.BoneWeights = Take("WEIGHTS_0", whole.BoneWeights, static accessor => accessor.AsVector4Array());
            foreach (int own in Triangles(part.GetIndices())) whole.Triangles[corner++] = first + own;
            first += count;

            T[] Take<T>(string name, T[] to, Func<Accessor, IEnumerable<T>> slowly, EncodingType asItIs = EncodingType.FLOAT) where T : unmanaged
            {
                if (part.GetVertexAccessor(name) is not { } accessor) return to;
                if (to.Length == 0) to = new T[vertexCount];
                int size = Unsafe.SizeOf<T>(), stride = accessor.SourceBufferView.ByteStride;
                if (accessor.Encoding == asItIs && accessor.Format.ByteSize == size && (stride == 0 || stride == size))
                    MemoryMarshal.Cast<byte, T>(accessor.SourceBufferView.Content.AsSpan(accessor.ByteOffset, count * size)).CopyTo(to.AsSpan(first));
                else
                {
                    int at = first;
                    foreach (var value in slowly(accessor)) to[at++] = value;
                }
                return to;
            }
        }
        foreach (ref var place in whole.Vertices.AsSpan()) place = Mirrored(place);
        foreach (ref var normal in whole.Normals.AsSpan()) normal = Mirrored(normal);
        if (skin is null) return Cut(whole);
        whole.Bones = new Bone[skin.JointsCount];
        for (int i = 0; i < whole.Bones.Length; i++)
        {
            var (joint, atRest) = skin.GetJoint(i);
            whole.Bones[i] = new Bone(joint.Name, mirror * atRest * mirror);
        }
        var made = Part(whole, whole.Triangles);
        // The two lists of a creature with fewer triangles, which "art/outlines" works out. Who has none is drawn whole.
        if (from.Extras?["plain"] is { } plain) made.LowDetail = Part(whole, List(plain));
        if (from.Extras?["silhouette"] is { } silhouette)
            made.Silhouette = Part(new Mesh { Vertices = whole.Vertices, BoneIndices = whole.BoneIndices, BoneWeights = whole.BoneWeights, Bones = whole.Bones }, List(silhouette));
        return [made];

        // What other tools make has no colours of its own, but those of its materials, and its pictures begin at the top.
        void Translate(MeshPrimitive part, int count)
        {
            var light = part.Material?.FindChannel("BaseColor")?.Color ?? Vector4.One;
            if (whole.Colors.Length == 0) whole.Colors = new Color32[vertexCount];
            whole.Colors.AsSpan(first, count).Fill((Color32)new Color(Shown(light.X), Shown(light.Y), Shown(light.Z)));
            if (whole.Uv.Length == 0) return;
            foreach (ref var place in whole.Uv.AsSpan(first, count)) place.Y = 1 - place.Y;
        }

        static float Shown(float light) => light <= 0.0031308f ? light * 12.92f : 1.055f * MathF.Pow(light, 1 / 2.4f) - 0.055f;

        int[] List(JsonNode number) => Triangles(from.LogicalParent.LogicalAccessors[number.GetValue<int>()].AsIndicesArray());
    }

    /// <summary>A file's front is counter-clockwise, ours the other way round.</summary>
    private static int[] Triangles(IList<uint> inFile)
    {
        var corners = new int[inFile.Count];
        for (int i = 0; i < corners.Length; i += 3) (corners[i], corners[i + 1], corners[i + 2]) = ((int)inFile[i], (int)inFile[i + 2], (int)inFile[i + 1]);
        return corners;
    }

    private static Mesh[] Cut(Mesh whole)
    {
        if (whole.Triangles.Length / 3 < LargeMesh || whole.Bounds.Size is { X: < CellSize * 1.5f, Z: < CellSize * 1.5f }) return [Part(whole, whole.Triangles)];
        var cells = new Dictionary<(int, int), List<int>>();
        for (int i = 0; i < whole.Triangles.Length; i += 3)
        {
            var middle = (whole.Vertices[whole.Triangles[i]] + whole.Vertices[whole.Triangles[i + 1]] + whole.Vertices[whole.Triangles[i + 2]]) / 3;
            var cell = ((int)MathF.Floor(middle.X / CellSize), (int)MathF.Floor(middle.Z / CellSize));
            if (!cells.TryGetValue(cell, out var triangles)) cells[cell] = triangles = [];
            triangles.AddRange([whole.Triangles[i], whole.Triangles[i + 1], whole.Triangles[i + 2]]);
        }
        return [.. cells.Values.Select(triangles => Part(whole, [.. triangles]))];
    }

    /// <summary>Some of the triangles with corners of their own, in their order: the file has the one in which they are drawn fastest.</summary>
    private static Mesh Part(Mesh whole, int[] triangles)
    {
        var places = new int[whole.VertexCount];             // from 1
        var used = new List<int>();
        triangles = Array.ConvertAll(triangles, corner =>
        {
            if (places[corner] == 0)
            {
                used.Add(corner);
                places[corner] = used.Count;
            }
            return places[corner] - 1;
        });
        return new Mesh
        {
            Vertices = Take(whole.Vertices), Normals = Take(whole.Normals), Colors = Take(whole.Colors), Uv = Take(whole.Uv), Uv2 = Take(whole.Uv2),
            BoneIndices = Take(whole.BoneIndices), BoneWeights = Take(whole.BoneWeights), Bones = whole.Bones, Triangles = triangles
        };

        T[] Take<T>(T[] all) => all.Length == 0 ? [] : [.. used.Select(index => all[index])];
    }

    private static Clip ReadClip(Animation from, Func<SharpGLTF.Schema2.Node, string> pathOf)
    {
        var tracks = new List<ClipTrack>();
        foreach (var channel in from.Channels)
        {
            var path = pathOf(channel.TargetNode);
            if (channel.GetRotationSampler() is { } turns)
                Add("rotation", turns.GetLinearKeys().Select(key => (key.Key, Mirrored(key.Value) is var q ? new Vector4(q.X, q.Y, q.Z, q.W) : default)));
            if (channel.GetTranslationSampler() is { } moves) Add("position", moves.GetLinearKeys().Select(key => (key.Key, new Vector4(Mirrored(key.Value), 0))));
            if (channel.GetScaleSampler() is { } sizes) Add("scale", sizes.GetLinearKeys().Select(key => (key.Key, new Vector4(key.Value, 0))));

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
        foreach (var side in (Vector3[])[Vector3.UnitX, -Vector3.UnitX, Vector3.UnitY, -Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ])
        {
            var across = new Vector3(side.Y, side.Z, side.X);
            var up = Vector3.Cross(side, across);
            int first = vertices.Count;
            foreach (var (a, b) in ((int, int)[])[(-1, -1), (-1, 1), (1, 1), (1, -1)])
            {
                vertices.Add((side + across * a + up * b) / 2 + new Vector3(0, 0.5f, 0));
                normals.Add(side);
            }
            // Clockwise as seen from outside, in a left-handed world.
            triangles.AddRange(Vector3.Dot(Vector3.Cross(vertices[first + 1] - vertices[first], vertices[first + 2] - vertices[first]), side) > 0
                ? [first, first + 1, first + 2, first, first + 2, first + 3] : [first, first + 2, first + 1, first, first + 3, first + 2]);
        }
        mesh.Vertices = [.. vertices];
        mesh.Normals = [.. normals];
        mesh.Triangles = [.. triangles];
        return mesh;
    }
}
