namespace Desktop.Drawing;

/// <summary>Identical objects that are drawn with one draw call.</summary>
internal struct Batch
{
    public GpuMesh Mesh;
    /// <summary>Index of the mesh part, or -1 for the whole mesh.</summary>
    public int Part;
    public Material Material;
    /// <summary>The first renderer of the batch. The others differ from it only in their position and tint.</summary>
    public Renderer Renderer;
    public int First, Count;
    /// <summary>Distance from the camera to the nearest object of the batch.</summary>
    public float Distance;
    /// <summary>Distance from the camera to the far side of an object.</summary>
    /// <remarks>If the batch has several objects, this is the smallest of their distances.</remarks>
    public float End;
    public bool IsMirrored;
    /// <summary>Whether an object of the batch is partly transparent because it hides the camera's target.</summary>
    public bool IsFaded;
}

/// <summary>What a <see cref="VisibleSet"/> is used for, which determines the renderers that it contains.</summary>
internal enum RenderPass { Visible, Overlays, StaticShadows, DynamicShadows }

/// <summary>The renderers that a camera or the sun can see.</summary>
/// <remarks>Identical ones are combined into batches, which are sorted in drawing order.</remarks>
internal sealed class VisibleSet
{
    private static int s_lastNumber;

    private readonly InstanceBuffer _buffer = new();
    private (Renderer Renderer, int Batch, OccluderVisibility Visibility)[] _items =
        new (Renderer, int, OccluderVisibility)[1024];
    private Instance[] _instances = new Instance[1024];
    private Batch[] _batches = new Batch[256];
    private UInt128[] _orders = new UInt128[256];
    private int _itemCount, _batchCount;

    /// <summary>
    /// Incremented by each call of <see cref="Gather"/>, so that other code can tell whether the set has changed.
    /// </summary>
    public int Number { get; private set; }
    public uint Instances => _buffer.Id;
    public Span<Batch> Batches => _batches.AsSpan(0, _batchCount);
    /// <summary>
    /// All gathered renderers, each with the index that its batch had before the batches were sorted.
    /// </summary>
    public ReadOnlySpan<(Renderer Renderer, int Batch, OccluderVisibility Visibility)> Items =>
        _items.AsSpan(0, _itemCount);

    /// <param name="direction">The viewing direction of the camera. For shadows, the direction to the sun.</param>
    /// <param name="isOrthographic">
    /// True to measure distances only along this direction, as for an orthographic camera.
    /// </param>
    /// <param name="lowDetailDistance">Characters farther away than this are drawn with fewer triangles.</param>
    /// <param name="minSize">Objects that appear smaller than this, as size divided by distance, are left out.</param>
    /// <param name="cameraViewProjection">
    /// Only for shadows: objects whose shadows this camera can't see are left out.
    /// </param>
    /// <param name="sight">Determines which objects become transparent because they hide the camera's target.</param>
    /// <param name="fading">
    /// Static objects that become transparent because they hide the camera's target. Their shadows fade, so they are
    /// drawn with the moving objects.
    /// </param>
    public void Gather(
        RenderPass pass,
        in Matrix4x4 viewProjection,
        Vector3 eye,
        Vector3 direction,
        LayerMask layers,
        bool isOrthographic,
        float lowDetailDistance = float.PositiveInfinity,
        float minSize = 0,
        Matrix4x4? cameraViewProjection = null,
        KeepInSight? sight = null,
        HashSet<Renderer>? fading = null)
    {
        bool isShadow = pass >= RenderPass.StaticShadows;
        Number = ++s_lastNumber;
        _itemCount = _batchCount = 0;
        var frustum = new Frustum(viewProjection);
        var cameraFrustum = new Frustum(cameraViewProjection ?? default);
        foreach (var renderer in System.Runtime.InteropServices.CollectionsMarshal.AsSpan(Renderer.List))
        {
            if (!layers.Has(renderer.Object.Layer) || renderer.IsOverlay != (pass == RenderPass.Overlays)) continue;
            if (isShadow)
            {
                bool isStatic = renderer.HasStaticShadow && fading?.Contains(renderer) != true;
                if (isStatic != (pass == RenderPass.StaticShadows)) continue;
            }
            if (renderer.DrawnMesh is not { } mesh) continue;
            var bounds = renderer.WorldBounds;
            float distance = bounds.Center.Z, end = 0;
            var visibility = OccluderVisibility.Full;
            if (pass != RenderPass.Overlays)
            {
                if (renderer is SkinnedRenderer) bounds.Size *= SkinnedRenderer.BoundsScale;
                if (!frustum.Sees(bounds)) continue;
                if (cameraViewProjection is not null && !cameraFrustum.Sees(WithShadow(bounds, direction))) continue;
                distance = isOrthographic
                    ? Vector3.Dot(bounds.Center - eye, direction)
                    : Vector3.Distance(bounds.Center, eye);
                end = distance + bounds.Size.Length() / 2;
                if (bounds.Size.LengthSquared() < minSize * minSize * distance * distance) continue;
                if (sight is not null) visibility = sight.VisibilityOf(renderer);
                // A building that is cut away for the camera still has its full shadow.
                if (pass != RenderPass.Visible && visibility.KeepsBase) visibility = OccluderVisibility.Full;
                if (visibility is { Opacity: 0, KeepsBase: false }) continue;
            }
            // Meshes with an outline are never simplified for the camera, because the normals of the outline, in Uv4,
            // only match the vertices of the full mesh.
            bool canBeSimplified = distance > lowDetailDistance && mesh.Uv4.Length == 0;
            var simplified = isShadow ? mesh.Silhouette : canBeSimplified ? mesh.LowDetail : null;
            Add(renderer, simplified ?? mesh, distance, end, isShadow, visibility);
        }
        Sort();
        _buffer.Load(_instances.AsSpan(0, _itemCount));
    }

    /// <summary>
    /// Releases all references after drawing. Otherwise unused entries of the arrays could keep the objects of an
    /// unloaded stage or view in memory.
    /// </summary>
    public void Clear()
    {
        Array.Clear(_items, 0, _itemCount);
        Array.Clear(_batches, 0, _batchCount);
        _itemCount = _batchCount = 0;
    }

    private void Add(
        Renderer renderer, Mesh mesh, float distance, float end, bool isShadow, OccluderVisibility visibility)
    {
        var materials = renderer.SharedMaterials;
        int parts = mesh.PartCount;
        bool isMirrored = !renderer.IsInWorldSpace && IsMirrored(renderer.Transform.LocalToWorld);
        bool isSpecial = isMirrored || visibility.Opacity < 1 || renderer is SkinnedRenderer
            || renderer.Block is not null || renderer.Clip is not null || renderer.OwnTexture is not null;
        GpuMesh? gpuMesh = null;
        for (int i = 0; i < materials.Length; i++)
        {
            if (materials[i] is not { IsGone: false } material) continue;
            if (isShadow && (material.IsTransparent || material.Shader != Shader.Toy)) continue;
            gpuMesh ??= GpuMesh.Of(mesh);
            int part = parts == 1 ? 0 : i < parts ? i : -1;     // each additional material draws the whole mesh
            bool isSeparate = isSpecial || material.IsTransparent || part < 0;
            int batch = -1;
            if (!isSeparate)
            {
                var last = gpuMesh.Gathered[part];
                if (last.View == Number && ReferenceEquals(last.Material, material)) batch = last.Batch;
            }
            if (batch < 0)
            {
                batch = AddBatch(new Batch
                {
                    Mesh = gpuMesh,
                    Part = part,
                    Material = material,
                    Renderer = renderer,
                    Distance = distance,
                    End = end,
                    IsMirrored = isMirrored
                });
                if (!isSeparate) gpuMesh.Gathered[part] = (Number, material, batch);
            }
            ref var target = ref _batches[batch];
            target.Count++;
            target.Distance = Math.Min(target.Distance, distance);
            target.End = Math.Min(target.End, end);
            target.IsFaded |= visibility != OccluderVisibility.Full;
            if (_itemCount == _items.Length)
            {
                Array.Resize(ref _items, _itemCount * 2);
                Array.Resize(ref _instances, _itemCount * 2);
            }
            _items[_itemCount++] = (renderer, batch, visibility);
        }
    }

    private int AddBatch(in Batch batch)
    {
        if (_batchCount == _batches.Length)
        {
            Array.Resize(ref _batches, _batchCount * 2);
            Array.Resize(ref _orders, _batchCount * 2);
        }
        _batches[_batchCount] = batch;
        return _batchCount++;
    }

    /// <summary>Extends a box by its shadow, down to the ground.</summary>
    private static Box WithShadow(in Box box, Vector3 sunDirection)
    {
        float length = Math.Max(0, box.Max.Y) / Math.Max(0.1f, sunDirection.Y);
        return box.Including(box with { Center = box.Center - sunDirection * length });
    }

    private static bool IsMirrored(in Matrix4x4 m) =>
        Vector3.Dot(Vector3.Cross(new(m.M11, m.M12, m.M13), new(m.M21, m.M22, m.M23)), new(m.M31, m.M32, m.M33)) < 0;

    // ---- Sorting ----

    private void Sort()
    {
        // Determine the first instance of each batch before sorting. Sorting changes the order of the batches, but not
        // the order of their instances.
        int firstInstance = 0;
        for (int i = 0; i < _batchCount; i++)
        {
            ref var batch = ref _batches[i];
            batch.First = firstInstance;
            firstInstance += batch.Count;
            batch.Count = 0;
            _orders[i] = OrderOf(batch);
        }
        for (int i = 0; i < _itemCount; i++)
        {
            ref var batch = ref _batches[_items[i].Batch];
            var (renderer, _, visibility) = _items[i];
            bool isInWorld = renderer.IsInWorldSpace || renderer is SkinnedRenderer { Rig: not null };
            var transform = isInWorld ? Matrix4x4.Identity : renderer.Transform.LocalToWorld;
            // A negative number tells the shader to keep the lowest part of the object opaque.
            bool keepsBase = visibility.KeepsBase && !batch.Material.IsTransparent;
            float opacity = keepsBase ? -1 - visibility.Opacity : visibility.Opacity;
            _instances[batch.First + batch.Count].Set(transform, renderer.Tint * Color.White.WithAlpha(opacity));
            batch.Count++;
        }
        Array.Sort(_orders, _batches, 0, _batchCount);
    }

    /// <summary>Returns the sort key of a batch. Batches are sorted by the queue of their material first.</summary>
    private static UInt128 OrderOf(in Batch batch)
    {
        ulong queue = (ulong)Math.Clamp(batch.Material.Queue, 0, 0xFFFF) << 48;
        // Opaque batches are drawn from near to far, so the GPU can skip hidden pixels. They are sorted by their far
        // side, so that the ground is drawn late. Then follow the batches that are faded because they hide the camera's
        // target, from far to near.
        if (!batch.Material.IsTransparent)
        {
            return batch.IsFaded
                ? new(queue | 1ul << 32, ~Ascending(batch.Distance))
                : new(queue, Ascending(batch.End));
        }
        // Transparent batches are sorted by layer and order, then from far to near, then by the age of the object, and
        // finally by the index of the mesh part.
        ulong layer = (ulong)Math.Clamp(batch.Renderer.SortingLayer + 0x8000, 0, 0xFFFF) << 32;
        ulong depth = (ulong)~Ascending(batch.Distance) << 32;
        uint age = (uint)batch.Renderer.Id << 10;
        return new(queue | layer | Ascending(batch.Renderer.SortingOrder), depth | age | (uint)batch.Part & 0x3FF);
    }

    private static uint Ascending(int value) => (uint)value ^ 0x80000000;

    private static uint Ascending(float value)
    {
        uint bits = BitConverter.SingleToUInt32Bits(value);
        bool isNegative = (bits & 0x80000000) != 0;
        return isNegative ? ~bits : bits | 0x80000000;
    }
}

/// <summary>The visible volume of a camera, as six planes.</summary>
internal readonly struct Frustum
{
    private readonly Vector4 _left, _right, _bottom, _top, _near, _far;

    public Frustum(in Matrix4x4 m)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        (_left, _right, _bottom, _top, _near, _far) = (w + x, w - x, w + y, w - y, w + z, w - z);
    }

    public bool Sees(in Box box)
    {
        var center = new Vector4(box.Center, 1);
        var half = box.Size / 2;
        return Inside(_left) && Inside(_right) && Inside(_bottom) && Inside(_top) && Inside(_near) && Inside(_far);

        bool Inside(in Vector4 plane)
        {
            var normal = new Vector3(plane.X, plane.Y, plane.Z);
            return Vector4.Dot(plane, center) + Vector3.Dot(Vector3.Abs(normal), half) >= 0;
        }
    }
}
