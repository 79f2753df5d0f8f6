using System.Runtime.InteropServices;

namespace Desktop.Drawing;

/// <summary>The shadow map of the sun.</summary>
/// <remarks>
/// Objects at rest are drawn to a static map, which is only redrawn after the camera has moved or one of them has
/// changed. Moving objects are drawn to a copy of this map.
/// </remarks>
internal sealed unsafe class Shadows
{
    // Metres
    private const float Margin = 3;                         // static objects are redrawn when the camera moves further
    private const float HalfDepth = 40;                     // half of the depth of the shadow map
    /// <summary>A prop that moves further away from the sun would be darkened by its own old shadow.</summary>
    /// <remarks>A little less than the depth offset in sunlight() of toy.fs.</remarks>
    private const float MaxLag = 0.06f;

    private readonly VisibleSet _visibleSet = new();
    /// <summary>
    /// Areas of <see cref="_combinedMap"/> to restore from <see cref="_staticMap"/> before the next drawing, for
    /// example because they contain the shadows of moving objects.
    /// </summary>
    private readonly List<Patch> _patches = [];
    /// <summary>Static objects that become transparent because they hide the camera's target.</summary>
    /// <remarks>Their shadows fade as well.</remarks>
    private readonly HashSet<Renderer> _fading = [];
    /// <summary>As they were when the shadows of moving objects were last drawn.</summary>
    private readonly List<(MeshRenderer Prop, Matrix4x4 Placement)> _movingProps = [];
    private GpuTarget? _staticMap, _combinedMap;
    private int _staticCasters, _movingCasters;
    private (Vector3 Center, Vector3 Direction, float Range, int State)? _lastKey;

    /// <summary>Transforms positions from world space to the shadow map.</summary>
    public Matrix4x4 SunViewProjection { get; private set; } = Matrix4x4.Identity;
    public uint Map { get; private set; }
    /// <summary>Number of objects in the shadow map. An object counts once for each part of its mesh.</summary>
    public int Casters => _staticCasters + _movingCasters;

    /// <param name="cameraViewProjection">Only objects whose shadows this camera can see are drawn.</param>
    /// <param name="size">Width and height of the shadow map in pixels.</param>
    /// <param name="interval">
    /// The shadows of moving objects are redrawn once in this number of frames, whenever those of static objects are,
    /// and while a prop moves so fast that its own old shadow would darken it.
    /// </param>
    /// <param name="sight">Determines which objects become transparent because they hide the camera's target.</param>
    public void Draw(
        BatchRenderer batchRenderer,
        Camera camera,
        in Matrix4x4 cameraViewProjection,
        SceneLighting lighting,
        int size,
        int interval,
        KeepInSight? sight)
    {
        bool isDue = Gpu.Frame % interval == 0;
        if (_staticMap?.Width != size)
        {
            _staticMap?.Dispose();
            _combinedMap?.Dispose();
            (_staticMap, _combinedMap, _lastKey) = (new(size, size, hasColor: false), null, null);
        }
        var direction = lighting.SunDirection.Normalized();  // from the ground to the sun
        var center = FindFocus(camera);
        // Reuse the last centre while the camera is near it. Otherwise each redrawn map would be slightly shifted, and
        // the edges of all shadows would flicker.
        if (_lastKey is { } last
            && last.Direction == direction
            && last.Range == lighting.ShadowRange
            && Vector3.Distance(last.Center, center) <= Margin)
        {
            center = last.Center;
        }
        var key = (center, direction, lighting.ShadowRange, HashStaticRenderers(sight));
        if (_lastKey != key)
        {
            _lastKey = key;
            SunViewProjection = ViewProjection(center, direction, lighting.ShadowRange + Margin);
            _visibleSet.Gather(
                RenderPass.StaticShadows,
                SunViewProjection,
                center,
                direction,
                camera.CullingMask,
                isOrthographic: true,
                fading: _fading);
            _staticCasters = _visibleSet.Items.Length;
            _staticMap.Begin();
            GpuTarget.Clear(Color.White);
            DrawExceptEdge(batchRenderer, size);
            MarkAll(_patches, size);
            isDue = true;
        }
        if (!isDue && !IsPropInOwnShadow(direction)) return;
        _visibleSet.Gather(
            RenderPass.DynamicShadows,
            SunViewProjection,
            center,
            direction,
            camera.CullingMask,
            isOrthographic: true,
            cameraViewProjection: cameraViewProjection,
            sight: sight,
            fading: _fading);
        _movingCasters = _visibleSet.Items.Length;
        _movingProps.Clear();
        if (interval > 1) StoreMovingProps();
        Map = _staticMap.Depth;
        if (_visibleSet.Batches.Length == 0) return;
        if (_combinedMap is null)
        {
            _combinedMap = new(size, size, hasColor: false);
            MarkAll(_patches, size);
        }
        Gpu.CopyDepth(_staticMap, _combinedMap, CollectionsMarshal.AsSpan(_patches));
        _patches.Clear();
        foreach (var (renderer, _, _) in _visibleSet.Items) Mark(renderer, size);
        _combinedMap.Begin();
        DrawExceptEdge(batchRenderer, size);
        Map = _combinedMap.Depth;
    }

    /// <summary>
    /// Returns whether a part of a prop has moved away from the sun, and into the shadow that the prop cast when the
    /// map was last drawn.
    /// </summary>
    private bool IsPropInOwnShadow(Vector3 direction)
    {
        foreach (var (prop, before) in _movingProps)
        {
            if (prop == null || prop.DrawnMesh is not { } mesh) continue;
            // How far a corner of the bounds has moved towards the sun: the distance of the centre, plus or minus a
            // part for each axis of the mesh.
            var change = prop.Transform.LocalToWorld - before;
            if (change == default) continue;
            var half = mesh.Bounds.Size / 2;
            var axes = new Vector3(
                Vector3.Dot(new(change.M11, change.M12, change.M13), direction),
                Vector3.Dot(new(change.M21, change.M22, change.M23), direction),
                Vector3.Dot(new(change.M31, change.M32, change.M33), direction));
            float centerChange = Vector3.Dot(Vector3.Transform(mesh.Bounds.Center, change), direction);
            if (centerChange - Vector3.Dot(Vector3.Abs(axes), half) < -MaxLag) return true;
        }
        return false;
    }

    /// <summary>
    /// Draws the shadows, but not on the pixels at the edge of the map. These must stay lit, because shaders read them
    /// for all positions outside of the map.
    /// </summary>
    private void DrawExceptEdge(BatchRenderer batchRenderer, int size)
    {
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(1, 1, size - 2, size - 2);
        batchRenderer.DrawShadows(_visibleSet, SunViewProjection);
        Gl.Disable(Gl.ScissorTest);
        _visibleSet.Clear();
    }

    private static void MarkAll(List<Patch> patches, int size)
    {
        patches.Clear();
        patches.Add(new(0, 0, size, size));
    }

    private void Mark(Renderer renderer, int size)
    {
        var bounds = renderer.WorldBounds;
        var half = bounds.Size / 2 * (renderer is SkinnedRenderer ? SkinnedRenderer.BoundsScale : 1);
        var center = (Vector3.Transform(bounds.Center, SunViewProjection) + Vector3.One) * (size / 2f);
        var sun = SunViewProjection;
        float width = ExtentAlong(new(sun.M11, sun.M21, sun.M31));
        float height = ExtentAlong(new(sun.M12, sun.M22, sun.M32));
        var extent = new Vector2(width, height) * (size / 2f) + Vector2.One;
        var patch = new Patch(
            Pixel(center.X - extent.X),
            Pixel(center.Y - extent.Y),
            Pixel(center.X + extent.X + 1),
            Pixel(center.Y + extent.Y + 1));
        // Merge overlapping areas, such as those of a character and its clothes.
        for (int i = _patches.Count - 1; i >= 0; i--)
        {
            if (!_patches[i].Overlaps(patch)) continue;
            patch = patch.With(_patches[i]);
            _patches.RemoveAt(i);
        }
        _patches.Add(patch);

        float ExtentAlong(Vector3 axis) => Vector3.Dot(Vector3.Abs(axis), half);
        int Pixel(float coordinate) => Math.Clamp((int)coordinate, 0, size);
    }

    /// <summary>Returns where the centre of the view hits the ground.</summary>
    private static Vector3 FindFocus(Camera camera)
    {
        var ray = new Ray(camera.Eye, camera.ViewDirection);
        bool seesGround = ray.Intersects(new Plane(Vector3.UnitY, 0), out float distance) && distance < 200;
        return ray.At(seesGround ? distance : 16);
    }

    /// <summary>Returns a hash that changes when a static object is added, removed, faded or moved.</summary>
    /// <remarks>This is cheaper than an event for each change.</remarks>
    private int HashStaticRenderers(KeepInSight? sight)
    {
        int hash = 0;
        _fading.Clear();
        foreach (var renderer in CollectionsMarshal.AsSpan(Renderer.List))
        {
            _ = renderer.WorldBounds;                       // detects whether the object has moved, for HasStaticShadow
            if (!renderer.HasStaticShadow) continue;
            // An object that keeps its base, such as a building, is only cut away for the camera, and still casts its
            // full shadow.
            if (sight?.VisibilityOf(renderer) is { Opacity: < 1, KeepsBase: false })
            {
                _fading.Add(renderer);
                continue;
            }
            int transparency = renderer.SharedMaterial is { IsTransparent: true } ? int.MinValue : 0;
            hash += renderer.Id * 31 ^ renderer.Transform.Version ^ transparency;
        }
        return hash;
    }

    private void StoreMovingProps()
    {
        foreach (var (renderer, _, _) in _visibleSet.Items)
        {
            if (renderer is MeshRenderer { IsInWorldSpace: false } prop)
                _movingProps.Add((prop, prop.Transform.LocalToWorld));
        }
    }

    private static Matrix4x4 ViewProjection(Vector3 center, Vector3 direction, float range)
    {
        var rotation = Quaternion.Conjugate(Maths.Look(-direction));
        return Matrix4x4.CreateTranslation(-(center + direction * HalfDepth)) * Matrix4x4.CreateFromQuaternion(rotation)
            * new Matrix4x4(1 / range, 0, 0, 0, 0, 1 / range, 0, 0, 0, 0, 1 / HalfDepth, 0, 0, 0, -1, 1);
    }
}
