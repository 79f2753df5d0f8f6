using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// What the sun sees. Still things are drawn only when the view has moved on, or when one of them has changed; moving ones are drawn over them
/// in each frame.
/// </summary>
internal sealed class Shadows
{
    private const float Margin = 3;                          // metres that the view may move before still things are drawn anew
    private const float Height = 40;

    private readonly View view = new();
    private GpuTarget? still, all;
    private (Vector3 Center, Vector3 Way, float Reach, int State)? drawnFor;

    /// <summary>From the world to the map.</summary>
    public Matrix4x4 Sun { get; private set; } = Matrix4x4.Identity;
    public uint Map { get; private set; }

    /// <param name="seen">By the camera.</param>
    public void Draw(Brush brush, Camera camera, in Matrix4x4 seen, Mood mood, int size, int pace)
    {
        bool isDue = Gpu.Frame % pace == 0;
        if (still?.Width != size)
        {
            still?.Dispose();
            all?.Dispose();
            (still, all, drawnFor) = (new(size, size, hasColor: false), new(size, size, hasColor: false), null);
        }
        var way = mood.SunWay.Normalized();
        var center = Watched(camera);
        int state = StateOfStill();
        if (drawnFor is not { } last || Vector3.Distance(last.Center, center) > Margin || last.Way != way || last.Reach != mood.Reach || last.State != state)
        {
            drawnFor = (center, way, mood.Reach, state);
            Sun = ViewProjection(center, way, mood.Reach + Margin);
            view.Gather(Wanted.StillShadows, Sun, center, way, camera.CullingMask, isFlat: true);
            still.Begin();
            GpuTarget.Clear(Color.White);
            brush.DrawShadows(view, Sun);
            isDue = true;
        }
        if (!isDue) return;
        view.Gather(Wanted.MovingShadows, Sun, center, way, camera.CullingMask, isFlat: true, seen: seen);
        Map = still.Depth;
        if (view.Batches.Length == 0) return;
        Gpu.CopyDepth(still, all!);
        all!.Begin();
        brush.DrawShadows(view, Sun);
        Map = all.Depth;
    }

    /// <summary>Where the middle of the view meets the ground.</summary>
    private static Vector3 Watched(Camera camera)
    {
        var ray = new Ray(camera.Transform.Position, camera.Transform.Forward);
        return ray.Meets(new Plane(Vector3.UnitY, 0), out float far) && far < 200 ? ray.At(far) : ray.At(16);
    }

    /// <summary>Changes when a still thing comes, goes or is moved after all. Looking at each is cheaper than a message from each.</summary>
    private static int StateOfStill()
    {
        int sum = 0;
        foreach (var renderer in System.Runtime.InteropServices.CollectionsMarshal.AsSpan(Renderer.List))
            if (renderer.IsStill) sum += renderer.Id * 31 ^ renderer.Transform.Version;
        return sum;
    }

    private static Matrix4x4 ViewProjection(Vector3 center, Vector3 way, float reach)
    {
        var turn = Quaternion.Conjugate(Maths.Look(-way));
        return Matrix4x4.CreateTranslation(-(center + way * Height)) * Matrix4x4.CreateFromQuaternion(turn)
            * new Matrix4x4(1 / reach, 0, 0, 0, 0, 1 / reach, 0, 0, 0, 0, 1 / Height, 0, 0, 0, -1, 1);
    }
}
