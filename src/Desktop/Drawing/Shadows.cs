using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// What the sun sees. Still things, and those that have come to rest, are drawn only when the view has moved on, or when one of them has changed. Moving
/// ones are drawn over them in each frame, in a second map, of which only the parts are restored that they have left.
/// </summary>
internal sealed class Shadows
{
    private const float Margin = 3;                          // metres that the view may move before still things are drawn anew
    private const float Height = 40;

    private readonly VisibleSet view = new();
    private readonly List<Patch> patches = [];               // of the second map, where something has moved
    private readonly HashSet<Renderer> fading = [];          // still things that stand before somebody: their shadows go with them
    private GpuTarget? still, all;
    private int stillCasters, movingCasters;
    private (Vector3 Center, Vector3 Way, float Reach, int State)? drawnFor;

    /// <summary>From the world to the map.</summary>
    public Matrix4x4 Sun { get; private set; } = Matrix4x4.Identity;
    public uint Map { get; private set; }
    /// <summary>Things in it, by their parts.</summary>
    public int Casters => stillCasters + movingCasters;

    /// <param name="seen">By the camera.</param>
    /// <param name="peephole">Through what stands before somebody.</param>
    public void Draw(BatchRenderer brush, Camera camera, in Matrix4x4 seen, SceneLighting mood, int size, int pace, SightCutout? peephole)
    {
        bool isDue = Gpu.Frame % pace == 0;
        if (still?.Width != size)
        {
            still?.Dispose();
            all?.Dispose();
            (still, all, drawnFor) = (new(size, size, hasColor: false), null, null);
        }
        var way = mood.SunDirection.Normalized();
        var center = Watched(camera);
        // A map that lay a little aside would have the rims of all shadows shiver whenever something begins to move.
        if (drawnFor is { } last && Vector3.Distance(last.Center, center) <= Margin && last.Way == way && last.Reach == mood.ShadowRange) center = last.Center;
        var wanted = (center, way, mood.ShadowRange, StateOfStill(peephole));
        if (drawnFor != wanted)
        {
            drawnFor = wanted;
            Sun = ViewProjection(center, way, mood.ShadowRange + Margin);
            view.Gather(RenderPass.StaticShadows, Sun, center, way, camera.CullingMask, isFlat: true, fading: fading);
            stillCasters = view.Items.Length;
            still.Begin();
            GpuTarget.Clear(Color.White);
            DrawInside(brush, size);
            SetAll(patches, size);
            isDue = true;
        }
        if (!isDue) return;
        view.Gather(RenderPass.DynamicShadows, Sun, center, way, camera.CullingMask, isFlat: true, seen: seen, peephole: peephole, fading: fading);
        movingCasters = view.Items.Length;
        Map = still.Depth;
        if (view.Batches.Length == 0) return;
        if (all is null)
        {
            all = new(size, size, hasColor: false);
            SetAll(patches, size);
        }
        Gpu.CopyDepth(still, all, CollectionsMarshal.AsSpan(patches));
        patches.Clear();
        foreach (var (renderer, _, _) in view.Items) Mark(renderer, size);
        all.Begin();
        DrawInside(brush, size);
        Map = all.Depth;
    }

    /// <summary>The rim stays light, and stands for all that lies beyond.</summary>
    private void DrawInside(BatchRenderer brush, int size)
    {
        Rlgl.EnableScissorTest();
        Rlgl.Scissor(1, 1, size - 2, size - 2);
        brush.DrawShadows(view, Sun);
        Rlgl.DisableScissorTest();
        view.Clear();
    }

    private static void SetAll(List<Patch> patches, int size)
    {
        patches.Clear();
        patches.Add(new(0, 0, size, size));
    }

    private void Mark(Renderer renderer, int size)
    {
        var bounds = renderer.WorldBounds;
        var half = bounds.Size / 2 * (renderer is SkinnedRenderer ? VisibleSet.SkinBoundsScale : 1);
        var middle = (Vector3.Transform(bounds.Center, Sun) + Vector3.One) * (size / 2f);
        var reach = new Vector2(Reach(new(Sun.M11, Sun.M21, Sun.M31)), Reach(new(Sun.M12, Sun.M22, Sun.M32))) * (size / 2f) + Vector2.One;
        var patch = new Patch(Pixel(middle.X - reach.X), Pixel(middle.Y - reach.Y), Pixel(middle.X + reach.X + 1), Pixel(middle.Y + reach.Y + 1));
        // A body and all that it wears are one.
        for (int i = patches.Count - 1; i >= 0; i--)
        {
            if (!patches[i].Overlaps(patch)) continue;
            patch = patch.With(patches[i]);
            patches.RemoveAt(i);
        }
        patches.Add(patch);

        float Reach(Vector3 axis) => Vector3.Dot(Vector3.Abs(axis), half);
        int Pixel(float at) => Math.Clamp((int)at, 0, size);
    }

    /// <summary>Where the middle of the view meets the ground.</summary>
    private static Vector3 Watched(Camera camera)
    {
        var ray = new Ray(camera.Eye, camera.ViewDirection);
        return ray.Intersects(new Plane(Vector3.UnitY, 0), out float far) && far < 200 ? ray.At(far) : ray.At(16);
    }

    /// <summary>Changes when a still thing comes, goes, fades or is moved after all. Looking at each is cheaper than a message from each.</summary>
    private int StateOfStill(SightCutout? peephole)
    {
        int sum = 0;
        fading.Clear();
        foreach (var renderer in CollectionsMarshal.AsSpan(Renderer.List))
        {
            var bounds = renderer.WorldBounds;               // who has moved notices it here
            if (!renderer.HasStaticShadow) continue;
            if (peephole is { } hole && hole.Of(renderer, bounds).Opacity < 1) fading.Add(renderer);
            else sum += renderer.Id * 31 ^ renderer.Transform.Version ^ (renderer.SharedMaterial is { IsTransparent: true } ? int.MinValue : 0);
        }
        return sum;
    }

    private static Matrix4x4 ViewProjection(Vector3 center, Vector3 way, float reach)
    {
        var turn = Quaternion.Conjugate(Maths.Look(-way));
        return Matrix4x4.CreateTranslation(-(center + way * Height)) * Matrix4x4.CreateFromQuaternion(turn)
            * new Matrix4x4(1 / reach, 0, 0, 0, 0, 1 / reach, 0, 0, 0, 0, 1 / Height, 0, 0, 0, -1, 1);
    }
}
