using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>State of the GPU that all rendering code shares: the bound textures, and the resources to delete.</summary>
internal static unsafe partial class Gpu
{
    private const int TextureSlots = 12;
    private const int ManyReleased = 20;                    // if more resources than this are released in one frame, a stage or a view was unloaded, so free memory is returned to the system
    private const double CheckInterval = 20;                // seconds between two searches for textures that are no longer drawn
    private const double MinReleaseInterval = 2;            // minimum seconds between two calls of SystemMemory.ReleaseCode
    private const uint ReadTarget = 0x8CA8, DrawTarget = 0x8CA9;

    // Only the main thread can delete a GPU resource. When an asset is destroyed or garbage-collected, its resource waits here until the next frame begins.
    private static readonly ConcurrentQueue<(Action<uint> Unload, uint Id, int Window)> released = new();
    // "flush" and "setTextureImage" are meant for drivers that render in software, which only exist on Linux. On other systems, both functions are null.
    private static readonly delegate* unmanaged<void> flush = (delegate* unmanaged<void>)Find("glFlush");
    private static readonly delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> setTextureImage =
        (delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void>)Find("glTexImage2D");
    private static readonly delegate* unmanaged<double, void> clearDepthTo = (delegate* unmanaged<double, void>)FindEverywhere("glClearDepth");

    private static readonly delegate* unmanaged<uint, void> setDrawBuffer = (delegate* unmanaged<uint, void>)FindEverywhere("glDrawBuffer");
    private static readonly delegate* unmanaged<uint, void> setReadBuffer = (delegate* unmanaged<uint, void>)FindEverywhere("glReadBuffer");

    private static readonly uint[] boundTextures = new uint[TextureSlots];
    private static int activeSlot = -1;
    private static double nextCheck, nextCodeRelease;
    private static bool hasLoaded = true;
    private static Task codeRelease = Task.CompletedTask;

    /// <summary>
    /// Raised when the driver refuses a shader or a framebuffer. The app can't draw without them: it would fail again in each frame, and the window would
    /// freeze.
    /// </summary>
    public static event Action? Refused;

    /// <summary>Counts the windows that were opened. GPU resources of earlier windows no longer exist.</summary>
    public static int Window { get; private set; }

    /// <summary>Counts the rendered images: one for each frame, and one each time that code renders a camera between two frames.</summary>
    /// <remarks>Code that stores a value for one image, such as the pose of a skeleton, calculates it again when this number has changed.</remarks>
    public static int Frame { get; private set; }

    public static void BeginWindow()
    {
        Window++;
        Raylib.SetTraceLogCallback(&OnLibraryWarning);
        Device.GraphicsCard = Describe();
        nextCheck = nextCodeRelease = 0;
        released.Clear();
    }

    /// <summary>The library's warnings contain the messages of the driver, such as the errors in a shader.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void OnLibraryWarning(int level, sbyte* text, sbyte* values) => Log.Warning(Logging.GetLogMessage((nint)text, (nint)values));

    /// <summary>
    /// Logs what the driver has refused and raises <see cref="Refused"/>, whose handler usually ends the program. If the program continues, the caller has to
    /// throw the returned exception.
    /// </summary>
    public static NotSupportedException Refuse(string resource)
    {
        var message = $"The graphics driver refuses {resource}";
        Log.Warning($"{message}: {Device.GraphicsCard}");
        Guard.Raise(Refused);
        return new(message);
    }

    /// <summary>
    /// Waits for <see cref="SystemMemory.ReleaseCode"/>, which runs in the background. It frees memory of native libraries, so no library may be unloaded while
    /// it is running.
    /// </summary>
    public static void EndWindow() => codeRelease.Wait();

    public static void BeginFrame()
    {
        Frame++;
        GpuStats.BeginFrame();
        ForgetBindings();
        int count = 0;
        for (; released.TryDequeue(out var resource); count++)
            if (resource.Window == Window) resource.Unload(resource.Id);
        if (App.IsQuitting) return;
        if (count > ManyReleased)
        {
            SystemMemory.ReleaseFree();
            ReleaseCodeInBackground();
            hasLoaded = true;
        }
        if (Clock.UnscaledTime < nextCheck) return;
        nextCheck = Clock.UnscaledTime + CheckInterval;
        // By now, all objects of a new stage or view have been drawn. So all of their shaders are compiled, and the code of the compiler can be released.
        if (hasLoaded) hasLoaded = !ReleaseCodeInBackground();
        if (Texture.ReleaseUndrawn()) Memory.Collect();
    }

    /// <summary>Frees the memory of program code that was only needed for loading. Returns false if the last call was less than two seconds ago.</summary>
    private static bool ReleaseCodeInBackground()
    {
        if (Clock.UnscaledTime < nextCodeRelease) return false;
        nextCodeRelease = Clock.UnscaledTime + MinReleaseInterval;
        codeRelease = Task.Run(SystemMemory.ReleaseCode);
        return true;
    }

    public static void Release(Action<uint> unload, uint id, int window)
    {
        if (id != 0) released.Enqueue((unload, id, window));
    }

    /// <summary>Call this when the graphics library may have bound other textures.</summary>
    public static void ForgetBindings()
    {
        Array.Fill(boundTextures, uint.MaxValue);
        activeSlot = -1;
    }

    /// <summary>Call this before creating or changing a texture. Activates slot 0, because the library replaces the texture in the active slot.</summary>
    public static void BeginLoading()
    {
        Rlgl.ActiveTextureSlot(activeSlot = 0);
        // The library is about to replace the texture in this slot, so the next call of Bind must not skip the slot.
        boundTextures[0] = uint.MaxValue;
    }

    public static void Bind(int slot, uint texture)
    {
        if (boundTextures[slot] == texture) return;
        if (activeSlot != slot) Rlgl.ActiveTextureSlot(activeSlot = slot);
        Rlgl.EnableTexture(boundTextures[slot] = texture);
    }

    /// <summary>Makes the driver begin to execute the draw calls that it has received so far.</summary>
    /// <remarks>Without this call, a driver that renders in software would wait for all vertices of the frame before it begins to fill pixels.</remarks>
    public static void Flush()
    {
        if (flush is not null) flush();
    }

    /// <summary>Halves the memory of a depth texture, by storing 16 bits per pixel.</summary>
    public static void Use16BitDepth(uint depth, int width, int height)
    {
        const uint texture = 0x0DE1, depthComponent = 0x1902, unsignedInt = 0x1405;
        const int depth16 = 0x81A5;
        if (setTextureImage is null) return;
        BeginLoading();
        Rlgl.EnableTexture(depth);
        setTextureImage(texture, 0, depth16, width, height, 0, depthComponent, unsignedInt, null);
        ForgetBindings();
    }

    /// <summary>
    /// Declares that the current target has no colours. Strict drivers, such as all those of macOS, would otherwise refuse the target as incomplete.
    /// </summary>
    public static void DisableColorOutput()
    {
        if (setDrawBuffer is null || setReadBuffer is null) return;
        setDrawBuffer(0);
        setReadBuffer(0);
    }

    private static nint Find(string name) => Native.Find("libGL.so.1", name);

    private static nint FindEverywhere(string name)
    {
        var library = OperatingSystem.IsWindows() ? "opengl32" : OperatingSystem.IsMacOS() ? "/System/Library/Frameworks/OpenGL.framework/OpenGL" : "libGL.so.1";
        return NativeLibrary.TryLoad(library, out nint loaded) && NativeLibrary.TryGetExport(loaded, name, out nint found) ? found : 0;
    }

    /// <summary>Sets the depth value to which targets are cleared, from 0 to 1.</summary>
    public static void SetClearDepth(double depth)
    {
        if (clearDepthTo is not null) clearDepthTo(depth);
    }

    /// <summary>Returns null if the driver doesn't describe itself.</summary>
    private static GraphicsCard? Describe()
    {
        const uint vendor = 0x1F00, name = 0x1F01, version = 0x1F02;
        nint getString = FindEverywhere("glGetString");
        if (getString == 0) return null;
        return new(Read(name), Read(vendor), Read(version));

        string Read(uint property) => Marshal.PtrToStringUTF8(((delegate* unmanaged<uint, nint>)getString)(property)) ?? "";
    }

    public static void CopyDepth(GpuTarget from, GpuTarget to, ReadOnlySpan<Patch> patches)
    {
        const int depth = 0x100;
        Rlgl.BindFramebuffer(ReadTarget, from.Id);
        Rlgl.BindFramebuffer(DrawTarget, to.Id);
        foreach (var patch in patches) BlitFramebuffer(patch.Left, patch.Low, patch.Right, patch.High, patch.Left, patch.Low, patch.Right, patch.High, depth);
        Rlgl.EnableFramebuffer(to.Id);
    }

    /// <summary>Copies a target to the window without scaling it.</summary>
    public static void CopyToWindow(GpuTarget from, int left, int low)
    {
        const int color = 0x4000;
        Rlgl.BindFramebuffer(ReadTarget, from.Id);
        Rlgl.BindFramebuffer(DrawTarget, 0);
        BlitFramebuffer(0, 0, from.Width, from.Height, left, low, left + from.Width, low + from.Height, color);
        Rlgl.DisableFramebuffer();
    }

    // The library's C# binding declares this function without its parameters, so it is declared here again.
    [LibraryImport("raylib", EntryPoint = "rlBlitFramebuffer")]
    private static partial void BlitFramebuffer(int left, int low, int right, int high, int toLeft, int toLow, int toRight, int toHigh, int mask);
}

/// <summary>A rectangular part of a texture, in pixels.</summary>
internal readonly record struct Patch(int Left, int Low, int Right, int High)
{
    public bool Overlaps(Patch other) => Left < other.Right && other.Left < Right && Low < other.High && other.Low < High;
    public Patch With(Patch other) => new(Math.Min(Left, other.Left), Math.Min(Low, other.Low), Math.Max(Right, other.Right), Math.Max(High, other.High));
}
