using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>
/// What all drawing shares: the textures at hand, and the end of things in the graphics card. A thing ends with the asset that it was made for,
/// or when nobody knows that asset any more; it is unloaded between two frames, since only the main thread may.
/// </summary>
internal static unsafe partial class Gpu
{
    private const int Slots = 12;

    private static readonly ConcurrentQueue<(Action<uint> Unload, uint Id, int Window)> ended = new();
    private static readonly uint[] bound = new uint[Slots];
    private static int activeSlot = -1;

    /// <summary>Counts the windows: what was made for an earlier one went with it.</summary>
    public static int Window { get; private set; }

    /// <summary>Counts the pictures, those taken between two frames, too: what was worked out for one may be wrong for the next.</summary>
    public static int Frame { get; private set; }

    public static void BeginWindow()
    {
        Window++;
        ended.Clear();
    }

    public static void BeginPicture()
    {
        Frame++;
        Forget();
        while (ended.TryDequeue(out var thing))
            if (thing.Window == Window) thing.Unload(thing.Id);
    }

    public static void End(Action<uint> unload, uint id, int window)
    {
        if (id != 0) ended.Enqueue((unload, id, window));
    }

    /// <summary>The drawing library may have bound others.</summary>
    public static void Forget()
    {
        Array.Fill(bound, uint.MaxValue);
        activeSlot = -1;
    }

    public static void Bind(int slot, uint texture)
    {
        if (bound[slot] == texture) return;
        if (activeSlot != slot) Rlgl.ActiveTextureSlot(activeSlot = slot);
        Rlgl.EnableTexture(bound[slot] = texture);
    }

    public static void CopyDepth(GpuTarget from, GpuTarget to)
    {
        const uint read = 0x8CA8, write = 0x8CA9;
        const int depth = 0x100;
        Rlgl.BindFramebuffer(read, from.Id);
        Rlgl.BindFramebuffer(write, to.Id);
        BlitFramebuffer(0, 0, from.Width, from.Height, 0, 0, to.Width, to.Height, depth);
        Rlgl.EnableFramebuffer(to.Id);
    }

    // The library's binding has lost its parameters.
    [LibraryImport("raylib", EntryPoint = "rlBlitFramebuffer")]
    private static partial void BlitFramebuffer(int x, int y, int width, int height, int toX, int toY, int toWidth, int toHeight, int mask);
}
