using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using System.Threading.Tasks;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// What all drawing shares: the textures at hand, and the end of things in the graphics card. A thing ends with the asset that it was made for,
/// or when nobody knows that asset any more; it is unloaded between two frames, since only the main thread may.
/// </summary>
internal static unsafe partial class Gpu
{
    private const int Slots = 12;
    private const int Many = 20;                             // things that went at once: a place or a screen did
    private const double Pause = 20;                         // seconds between two looks for pictures that nobody sees any more
    private const double Lasting = 2;                        // seconds
    private const uint Read = 0x8CA8, Write = 0x8CA9;

    private static readonly ConcurrentQueue<(Action<uint> Unload, uint Id, int Window)> ended = new();
    // Elsewhere no driver draws in software.
    private static readonly delegate* unmanaged<void> flush = (delegate* unmanaged<void>)Find("glFlush");
    private static readonly delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> setTexture =
        (delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void>)Find("glTexImage2D");
    private static readonly delegate* unmanaged<double, void> clearDepthTo = (delegate* unmanaged<double, void>)FindEverywhere("glClearDepth");

    private static readonly delegate* unmanaged<uint, void> drawInto = (delegate* unmanaged<uint, void>)FindEverywhere("glDrawBuffer");
    private static readonly delegate* unmanaged<uint, void> readFrom = (delegate* unmanaged<uint, void>)FindEverywhere("glReadBuffer");

    private static readonly uint[] bound = new uint[Slots];
    private static int activeSlot = -1;
    private static double nextLook, nextGiveBack;
    private static bool hasLoaded = true;
    private static Task givingBack = Task.CompletedTask;

    /// <summary>Counts the windows: what was made for an earlier one went with it.</summary>
    public static int Window { get; private set; }

    /// <summary>Counts the pictures, those taken between two frames, too: what was worked out for one may be wrong for the next.</summary>
    public static int Frame { get; private set; }

    public static void BeginWindow()
    {
        Window++;
        Device.GraphicsCard = Describe();
        nextLook = nextGiveBack = 0;
        ended.Clear();
    }

    /// <summary>Nobody may look through the program's memory while the window's libraries leave it.</summary>
    public static void EndWindow() => givingBack.Wait();

    public static void BeginFrame()
    {
        Frame++;
        GpuStats.BeginFrame();
        ForgetBindings();
        int count = 0;
        for (; ended.TryDequeue(out var thing); count++)
            if (thing.Window == Window) thing.Unload(thing.Id);
        if (App.IsQuitting) return;
        if (count > Many)
        {
            SystemMemory.ReleaseFree();
            GiveBackCode();
            hasLoaded = true;
        }
        if (Clock.UnscaledTime < nextLook) return;
        nextLook = Clock.UnscaledTime + Pause;
        // By now all that is new has been drawn, and the driver has compiled what it needs for it.
        if (hasLoaded) hasLoaded = !GiveBackCode();
        if (Texture.ReleaseUndrawn()) Memory.Collect();
    }

    /// <summary>False too soon after the last time: it goes by what has stayed where it was since then.</summary>
    private static bool GiveBackCode()
    {
        if (Clock.UnscaledTime < nextGiveBack) return false;
        nextGiveBack = Clock.UnscaledTime + Lasting;
        givingBack = Task.Run(SystemMemory.ReleaseCode);
        return true;
    }

    public static void End(Action<uint> unload, uint id, int window)
    {
        if (id != 0) ended.Enqueue((unload, id, window));
    }

    /// <summary>The drawing library may have bound others.</summary>
    public static void ForgetBindings()
    {
        Array.Fill(bound, uint.MaxValue);
        activeSlot = -1;
    }

    /// <summary>Who makes or changes a texture binds it: not where grain and shadows lie for the rest of the picture.</summary>
    public static void BeginLoading()
    {
        Rlgl.ActiveTextureSlot(activeSlot = 0);
        bound[0] = uint.MaxValue;
    }

    public static void Bind(int slot, uint texture)
    {
        if (bound[slot] == texture) return;
        if (activeSlot != slot) Rlgl.ActiveTextureSlot(activeSlot = slot);
        Rlgl.EnableTexture(bound[slot] = texture);
    }

    /// <summary>
    /// The card begins with what it was told to draw. A driver that draws in software would otherwise wait for all of a picture's corners before it
    /// fills the first pixel; so it fills on other threads while this one goes on.
    /// </summary>
    public static void Send()
    {
        if (flush is not null) flush();
    }

    /// <summary>Halves what a texture of depths takes: 16 bits for each.</summary>
    public static void Use16BitDepth(uint depth, int width, int height)
    {
        const uint texture = 0x0DE1, depths = 0x1902, whole = 0x1405;
        const int shallow = 0x81A5;
        if (setTexture is null) return;
        BeginLoading();
        Rlgl.EnableTexture(depth);
        setTexture(texture, 0, shallow, width, height, 0, depths, whole, null);
        ForgetBindings();
    }

    /// <summary>The current target has no colours. Strict drivers, such as all of macOS, take none for whole that does not say so.</summary>
    public static void LeaveOutColor()
    {
        if (drawInto is null || readFrom is null) return;
        drawInto(0);
        readFrom(0);
    }

    private static nint Find(string name) => Native.Find("libGL.so.1", name);

    private static nint FindEverywhere(string name)
    {
        var library = OperatingSystem.IsWindows() ? "opengl32" : OperatingSystem.IsMacOS() ? "/System/Library/Frameworks/OpenGL.framework/OpenGL" : "libGL.so.1";
        return NativeLibrary.TryLoad(library, out nint loaded) && NativeLibrary.TryGetExport(loaded, name, out nint found) ? found : 0;
    }

    /// <summary>How far away a cleared target is, from 0 to 1.</summary>
    public static void ClearTo(double depth)
    {
        if (clearDepthTo is not null) clearDepthTo(depth);
    }

    /// <summary>None where the driver has no words for itself.</summary>
    private static GraphicsCard? Describe()
    {
        const uint vendor = 0x1F00, name = 0x1F01, version = 0x1F02;
        nint found = FindEverywhere("glGetString");
        if (found == 0) return null;
        return new(Tell(name), Tell(vendor), Tell(version));

        string Tell(uint what) => Marshal.PtrToStringUTF8(((delegate* unmanaged<uint, nint>)found)(what)) ?? "";
    }

    public static void CopyDepth(GpuTarget from, GpuTarget to, ReadOnlySpan<Patch> patches)
    {
        const int depth = 0x100;
        Rlgl.BindFramebuffer(Read, from.Id);
        Rlgl.BindFramebuffer(Write, to.Id);
        foreach (var patch in patches) BlitFramebuffer(patch.Left, patch.Low, patch.Right, patch.High, patch.Left, patch.Low, patch.Right, patch.High, depth);
        Rlgl.EnableFramebuffer(to.Id);
    }

    /// <summary>Into the window, pixel by pixel.</summary>
    public static void CopyToWindow(GpuTarget from, int left, int low)
    {
        const int color = 0x4000;
        Rlgl.BindFramebuffer(Read, from.Id);
        Rlgl.BindFramebuffer(Write, 0);
        BlitFramebuffer(0, 0, from.Width, from.Height, left, low, left + from.Width, low + from.Height, color);
        Rlgl.DisableFramebuffer();
    }

    // The library's binding has lost its parameters.
    [LibraryImport("raylib", EntryPoint = "rlBlitFramebuffer")]
    private static partial void BlitFramebuffer(int left, int low, int right, int high, int toLeft, int toLow, int toRight, int toHigh, int mask);
}

/// <summary>A part of a picture, in pixels.</summary>
internal readonly record struct Patch(int Left, int Low, int Right, int High)
{
    public bool Overlaps(Patch other) => Left < other.Right && other.Left < Right && Low < other.High && other.Low < High;
    public Patch With(Patch other) => new(Math.Min(Left, other.Left), Math.Min(Low, other.Low), Math.Max(Right, other.Right), Math.Max(High, other.High));
}
