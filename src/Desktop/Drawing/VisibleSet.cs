namespace Desktop.Drawing;

/// <summary>Equal things that are drawn at once.</summary>
internal struct Batch
{
    public GpuMesh Mesh;
    /// <summary>Of the mesh, or -1 for all of it.</summary>
    public int Part;
    public Material Material;
    /// <summary>The first of them; the only one, where more than its place counts.</summary>
    public Renderer Renderer;
    public int First, Count;
    /// <summary>To the nearest one.</summary>
    public float Far;
    /// <summary>To where it ends, as seen from the eye.</summary>
    public float End;
    public bool IsMirrored;
    /// <summary>One of them stands before whom the camera keeps in sight.</summary>
    public bool IsOpen;
}

/// <summary>Which renderers a view is about.</summary>
internal enum RenderPass { Visible, Overlays, StaticShadows, DynamicShadows }

/// <summary>
/// What one camera, or the sun, sees: the renderers within its reach, equal ones together, in the order in which they are to be drawn.
/// </summary>
internal sealed class VisibleSet
{
    /// <summary>So much they may reach out of the box at rest.</summary>
    public const float SkinBoundsScale = 1.5f;

    private static int lastNumber;

    private readonly InstanceBuffer buffer = new();
    private (Renderer Renderer, int Batch, OccluderVisibility Opening)[] items = new (Renderer, int, OccluderVisibility)[1024];
    private Instance[] instances = new Instance[1024];
    private Batch[] batches = new Batch[256];
    private UInt128[] orders = new UInt128[256];
    private int itemCount, batchCount;

    /// <summary>A new one for each gathering.</summary>
    public int Number { get; private set; }
    public uint Instances => buffer.Id;
    public Span<Batch> Batches => batches.AsSpan(0, batchCount);
    /// <summary>All that was gathered, each with its batch before these were sorted.</summary>
    public ReadOnlySpan<(Renderer Renderer, int Batch, OccluderVisibility Opening)> Items => items.AsSpan(0, itemCount);

    /// <param name="plainFrom">Creatures that are farther away are drawn plainly.</param>
    /// <param name="smallest">What seems smaller than this, as size by distance, is left out.</param>
    /// <param name="seen">By whom shadows are looked at: what casts them elsewhere is left out.</param>
    /// <param name="peephole">Through what stands before somebody.</param>
    /// <param name="fading">Still things whose shadows come and go now, like those of moving ones.</param>
    public void Gather(RenderPass wanted, in Matrix4x4 viewProjection, Vector3 eye, Vector3 way, LayerMask layers, bool isFlat, float plainFrom = float.PositiveInfinity, float smallest = 0, Matrix4x4? seen = null,
        SightCutout? peephole = null, HashSet<Renderer>? fading = null)
    {
        Number = ++lastNumber;
        itemCount = batchCount = 0;
        var frustum = new Frustum(viewProjection);
        var looked = new Frustum(seen ?? default);
        foreach (var renderer in System.Runtime.InteropServices.CollectionsMarshal.AsSpan(Renderer.List))
        {
            if (!layers.Has(renderer.Object.Layer) || renderer.IsOverlay != (wanted == RenderPass.Overlays)) continue;
            if (wanted >= RenderPass.StaticShadows && (renderer.HasStaticShadow && fading?.Contains(renderer) != true) != (wanted == RenderPass.StaticShadows)) continue;
            if (renderer.DrawnMesh is not { } mesh) continue;
            var bounds = renderer.WorldBounds;
            float far = bounds.Center.Z, end = 0;
            var opening = OccluderVisibility.Full;
            if (wanted != RenderPass.Overlays)
            {
                if (renderer is SkinnedRenderer) bounds.Size *= SkinBoundsScale;
                if (!frustum.Sees(bounds) || seen is not null && !looked.Sees(WithShadow(bounds, way))) continue;
                far = isFlat ? Vector3.Dot(bounds.Center - eye, way) : Vector3.Distance(bounds.Center, eye);
                end = far + bounds.Size.Length() / 2;
                if (bounds.Size.LengthSquared() < smallest * smallest * far * far) continue;
                if (peephole is { } hole) opening = hole.Of(renderer, bounds);
                if (opening.Opacity == 0) continue;
                if (wanted != RenderPass.Visible) opening = opening with { HasHole = false };          // that is for eyes
            }
            // An outline needs the corners that it was worked out for.
            var fewer = wanted >= RenderPass.StaticShadows ? mesh.Silhouette : far > plainFrom && mesh.Uv4.Length == 0 ? mesh.LowDetail : null;
            Add(renderer, fewer ?? mesh, far, end, wanted >= RenderPass.StaticShadows, opening);
        }
        Sort();
        buffer.Load(instances.AsSpan(0, itemCount));
    }

    /// <summary>Once all is drawn: or what belongs to a place or screen that ends meanwhile would stay in memory until as much is seen again.</summary>
    public void Clear()
    {
        Array.Clear(items, 0, itemCount);
        Array.Clear(batches, 0, batchCount);
        itemCount = batchCount = 0;
    }

    private void Add(Renderer renderer, Mesh mesh, float far, float end, bool isShadow, OccluderVisibility opening)
    {
        var materials = renderer.SharedMaterials;
        int parts = mesh.PartCount;
        bool isMirrored = !renderer.IsInWorldSpace && IsMirrored(renderer.Transform.LocalToWorld);
        GpuMesh? onCard = null;
        for (int i = 0; i < materials.Length; i++)
        {
            if (materials[i] is not { IsGone: false } material) continue;
            if (isShadow && (material.IsTransparent || material.Shader != Shader.Toy)) continue;
            onCard ??= GpuMesh.Of(mesh);
            int part = parts == 1 ? 0 : i < parts ? i : -1;
            bool isAlone = material.IsTransparent || renderer.Block is not null || renderer is SkinnedRenderer || renderer.Clip is not null || renderer.OwnTexture is not null || isMirrored || part < 0 || opening.Opacity < 1;
            int batch = -1;
            if (!isAlone && onCard.Gathered[part] is var gathered && gathered.View == Number && ReferenceEquals(gathered.Material, material)) batch = gathered.Batch;
            if (batch < 0)
            {
                batch = AddBatch(new Batch { Mesh = onCard, Part = part, Material = material, Renderer = renderer, Far = far, End = end, IsMirrored = isMirrored });
                if (!isAlone) onCard.Gathered[part] = (Number, material, batch);
            }
            ref var joined = ref batches[batch];
            joined.Count++;
            joined.Far = Math.Min(joined.Far, far);
            joined.End = Math.Min(joined.End, end);
            joined.IsOpen |= opening != OccluderVisibility.Full;
            if (itemCount == items.Length)
            {
                Array.Resize(ref items, itemCount * 2);
                Array.Resize(ref instances, itemCount * 2);
            }
            items[itemCount++] = (renderer, batch, opening);
        }
    }

    private int AddBatch(in Batch batch)
    {
        if (batchCount == batches.Length)
        {
            Array.Resize(ref batches, batchCount * 2);
            Array.Resize(ref orders, batchCount * 2);
        }
        batches[batchCount] = batch;
        return batchCount++;
    }

    /// <summary>Down to the ground, away from the sun.</summary>
    private static Box WithShadow(in Box box, Vector3 sunWay) =>
        box.Including(box with { Center = box.Center - sunWay * (Math.Max(0, box.Max.Y) / Math.Max(0.1f, sunWay.Y)) });

    private static bool IsMirrored(in Matrix4x4 m) =>
        Vector3.Dot(Vector3.Cross(new(m.M11, m.M12, m.M13), new(m.M21, m.M22, m.M23)), new(m.M31, m.M32, m.M33)) < 0;

    // ---- Order ----

    private void Sort()
    {
        // The places of the copies follow from the batches as they were found, so these are counted before they are sorted.
        int first = 0;
        for (int i = 0; i < batchCount; i++)
        {
            ref var batch = ref batches[i];
            batch.First = first;
            first += batch.Count;
            batch.Count = 0;
            orders[i] = OrderOf(batch);
        }
        for (int i = 0; i < itemCount; i++)
        {
            ref var batch = ref batches[items[i].Batch];
            var (renderer, _, opening) = items[i];
            bool isInWorld = renderer.IsInWorldSpace || renderer is SkinnedRenderer { Rig: not null };
            float left = opening is { Opacity: < 1, HasHole: false } ? -opening.Opacity : opening.Opacity;          // so the shader knows it from what has a hole
            instances[batch.First + batch.Count++].Set(isInWorld ? Matrix4x4.Identity : renderer.Transform.LocalToWorld, renderer.Tint * Color.White.WithAlpha(left));
        }
        Array.Sort(orders, batches, 0, batchCount);
    }

    /// <summary>
    /// By queue. Opaque things then the nearest first, since they spare what lies behind them: the ground, which reaches far, comes late. At last those
    /// through whose holes the others are seen. Transparent ones by layer, order and distance, the farthest first, of equal ones the older, and its parts
    /// one after the other.
    /// </summary>
    private static UInt128 OrderOf(in Batch batch)
    {
        ulong queue = (ulong)Math.Clamp(batch.Material.Queue, 0, 0xFFFF) << 48;
        if (!batch.Material.IsTransparent) return batch.IsOpen ? new(queue | 1ul << 32, ~Ascending(batch.Far)) : new(queue, Ascending(batch.End));
        ulong layer = (ulong)Math.Clamp(batch.Renderer.SortingLayer + 0x8000, 0, 0xFFFF) << 32;
        return new(queue | layer | Ascending(batch.Renderer.SortingOrder), (ulong)~Ascending(batch.Far) << 32 | (uint)batch.Renderer.Id << 10 | (uint)batch.Part & 0x3FF);
    }

    private static uint Ascending(int value) => (uint)value ^ 0x80000000;
    private static uint Ascending(float value) => BitConverter.SingleToUInt32Bits(value) is var bits && (bits & 0x80000000) != 0 ? ~bits : bits | 0x80000000;
}

/// <summary>What a camera sees, as six planes.</summary>
internal readonly struct Frustum
{
    private readonly Vector4 left, right, low, high, near, far;

    public Frustum(in Matrix4x4 m)
    {
        var x = new Vector4(m.M11, m.M21, m.M31, m.M41);
        var y = new Vector4(m.M12, m.M22, m.M32, m.M42);
        var z = new Vector4(m.M13, m.M23, m.M33, m.M43);
        var w = new Vector4(m.M14, m.M24, m.M34, m.M44);
        (left, right, low, high, near, far) = (w + x, w - x, w + y, w - y, w + z, w - z);
    }

    public bool Sees(in Box box)
    {
        var center = new Vector4(box.Center, 1);
        var half = box.Size / 2;
        return Inside(left) && Inside(right) && Inside(low) && Inside(high) && Inside(near) && Inside(far);

        bool Inside(in Vector4 plane) => Vector4.Dot(plane, center) + Vector3.Dot(Vector3.Abs(new Vector3(plane.X, plane.Y, plane.Z)), half) >= 0;
    }
}
