using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using System.Threading.Tasks;

namespace Desktop.Drawing;

/// <summary>State of the GPU that all rendering code shares: the bound textures, and the resources to delete.</summary>
internal static unsafe class Gpu
{
    private const int TextureSlots = 12;
    /// <summary>If more resources are released in one frame, a stage or a view was unloaded.</summary>
    /// <remarks>Free memory is then returned to the system.</remarks>
    private const int ManyReleased = 20;

    // Seconds
    private const double CheckInterval = 20;                // between searches for textures that are no longer drawn
    private const double MinReleaseInterval = 2;            // between two calls of SystemMemory.ReleaseCode

    // Only the main thread can delete a GPU resource. When an asset is destroyed or garbage-collected, its resource
    // waits here until the next frame begins.
    private static readonly ConcurrentQueue<(Action<uint> Unload, uint Id, int Window)> s_released = new();
    private static readonly uint[] s_boundTextures = new uint[TextureSlots];
    private static int s_activeSlot = -1;
    private static double s_nextCheck, s_nextCodeRelease;
    private static bool s_hasLoaded = true, s_rendersInSoftware;
    private static Task s_codeRelease = Task.CompletedTask;

    /// <summary>
    /// Raised when the driver refuses a shader or a framebuffer. The app can't draw without them: it would fail again
    /// in each frame, and the window would freeze.
    /// </summary>
    public static event Action? Refused;

    /// <summary>Counts the windows that were opened. GPU resources of earlier windows no longer exist.</summary>
    public static int Window { get; private set; }

    /// <summary>
    /// Counts the rendered images: one for each frame, and one each time that code renders a camera between two frames.
    /// </summary>
    /// <remarks>
    /// Code that stores a value for one image, such as the pose of a skeleton, calculates it again when this number has
    /// changed.
    /// </remarks>
    public static int Frame { get; private set; }

    /// <summary>A texture with one white pixel.</summary>
    public static uint White { get; private set; }

    public static void BeginWindow()
    {
        Window++;
        Device.GraphicsCard = new(Describe(Gl.Renderer), Describe(Gl.Vendor), Describe(Gl.Version));
        s_rendersInSoftware = Device.GraphicsCard.Name.StartsWith("llvmpipe", StringComparison.Ordinal);
        s_nextCheck = s_nextCodeRelease = 0;
        s_released.Clear();
        Gl.DepthFunc(Gl.LessOrEqual);
        Gl.PixelStore(Gl.PackAlignment, 1);
        Gl.PixelStore(Gl.UnpackAlignment, 1);
        uint white = uint.MaxValue;
        White = GpuTexture.Create(1, 1, &white);
        GpuTexture.Filter(White, repeats: true, hasMipmaps: false);

        static string Describe(uint property) => Marshal.PtrToStringUTF8(Gl.GetString(property)) ?? "";
    }

    /// <summary>
    /// Logs what the driver has refused and raises <see cref="Refused"/>, whose handler usually ends the program. If
    /// the program continues, the caller has to throw the returned exception.
    /// </summary>
    public static NotSupportedException Refuse(string resource)
    {
        var message = $"The graphics driver refuses {resource}";
        Log.Warning($"{message}: {Device.GraphicsCard}");
        Guard.Raise(Refused);
        return new(message);
    }

    /// <summary>
    /// Waits for <see cref="SystemMemory.ReleaseCode"/>, which runs in the background. It frees memory of native
    /// libraries, so no library may be unloaded while it is running.
    /// </summary>
    public static void EndWindow() => s_codeRelease.Wait();

    public static void BeginFrame()
    {
        Frame++;
        GpuStats.BeginFrame();
        ForgetBindings();
        int count = 0;
        for (; s_released.TryDequeue(out var resource); count++)
            if (resource.Window == Window) resource.Unload(resource.Id);
        if (App.IsQuitting) return;
        if (count > ManyReleased)
        {
            SystemMemory.ReleaseFree();
            ReleaseCodeInBackground();
            s_hasLoaded = true;
        }
        if (Clock.UnscaledTime < s_nextCheck) return;
        s_nextCheck = Clock.UnscaledTime + CheckInterval;
        // By now, all objects of a new stage or view have been drawn. So all of their shaders are compiled, and the
        // code of the compiler can be released.
        if (s_hasLoaded) s_hasLoaded = !ReleaseCodeInBackground();
        if (Texture.ReleaseUndrawn()) Memory.Collect();
    }

    /// <summary>Frees the memory of program code that was only needed for loading.</summary>
    /// <remarks>Returns false if the last call was less than two seconds ago.</remarks>
    private static bool ReleaseCodeInBackground()
    {
        if (Clock.UnscaledTime < s_nextCodeRelease) return false;
        s_nextCodeRelease = Clock.UnscaledTime + MinReleaseInterval;
        s_codeRelease = Task.Run(SystemMemory.ReleaseCode);
        return true;
    }

    public static void Release(Action<uint> unload, uint id, int window)
    {
        if (id != 0) s_released.Enqueue((unload, id, window));
    }

    /// <summary>Call this when other code may have bound other textures.</summary>
    public static void ForgetBindings()
    {
        Array.Fill(s_boundTextures, uint.MaxValue);
        s_activeSlot = -1;
    }

    /// <summary>Call this before creating or changing a texture.</summary>
    /// <remarks>Activates slot 0, because this replaces the texture in the active slot.</remarks>
    public static void BeginLoading()
    {
        Activate(0);
        // The caller is about to replace the texture in this slot, so the next call of Bind must not skip the slot.
        s_boundTextures[0] = uint.MaxValue;
    }

    public static void Bind(int slot, uint texture)
    {
        if (s_boundTextures[slot] == texture) return;
        if (s_activeSlot != slot) Activate(slot);
        Gl.BindTexture(Gl.Texture2D, s_boundTextures[slot] = texture);
    }

    private static void Activate(int slot) => Gl.ActiveTexture(Gl.Slot0 + (uint)(s_activeSlot = slot));

    /// <summary>Makes a driver that renders in software begin to execute the draw calls so far.</summary>
    /// <remarks>
    /// Without this call, it would wait for all vertices of the frame before it begins to fill pixels. A GPU would only
    /// lose time: many tablets would have to write the unfinished image to memory each time, and read it again.
    /// </remarks>
    public static void Flush()
    {
        if (s_rendersInSoftware) Gl.Flush();
    }

    public static void CopyDepth(GpuTarget from, GpuTarget to, ReadOnlySpan<Patch> patches)
    {
        Gl.BindFramebuffer(Gl.ReadFramebuffer, from.Id);
        Gl.BindFramebuffer(Gl.DrawFramebuffer, to.Id);
        foreach (var (left, low, right, high) in patches)
            Gl.BlitFramebuffer(left, low, right, high, left, low, right, high, Gl.DepthBit, Gl.Nearest);
        Gl.BindFramebuffer(Gl.Framebuffer, to.Id);
    }

    /// <summary>Copies a target to the window without scaling it.</summary>
    public static void CopyToWindow(GpuTarget from, int left, int low)
    {
        Gl.BindFramebuffer(Gl.ReadFramebuffer, from.Id);
        Gl.BindFramebuffer(Gl.DrawFramebuffer, 0);
        int right = left + from.Width, high = low + from.Height;
        Gl.BlitFramebuffer(0, 0, from.Width, from.Height, left, low, right, high, Gl.ColorBit, Gl.Nearest);
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
    }
}

/// <summary>A rectangular part of a texture, in pixels.</summary>
internal readonly record struct Patch(int Left, int Low, int Right, int High)
{
    public bool Overlaps(Patch other) =>
        Left < other.Right && other.Left < Right && Low < other.High && other.Low < High;

    public Patch With(Patch other) => new(
        Math.Min(Left, other.Left),
        Math.Min(Low, other.Low),
        Math.Max(Right, other.Right),
        Math.Max(High, other.High));
}
