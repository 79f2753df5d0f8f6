using System.Threading;
using SkiaSharp;

namespace Engine;

/// <summary>Decodes the frames of a film, one at a time and on another thread: the next one while this one is being looked at.</summary>
internal sealed class FrameReader(VideoClip clip) : IThreadPoolWorkItem, IDisposable
{
    internal static readonly MemoryCounter FrameMemory = new(), FileMemory = new();

    private readonly Stream file = clip.Open();
    private readonly object share = FrameMemory.Add(4L * clip.Width * clip.Height);
    private readonly ManualResetEventSlim isDone = new(true);
    private byte[] jpeg = [];
    private object? shareOfFile;

    /// <summary>The frame that was asked for last.</summary>
    public int Frame { get; private set; } = -1;
    public bool IsReady => isDone.IsSet;
    /// <summary>Its rows from the top; to be read only when it is ready.</summary>
    public Color32[] Pixels { get; } = new Color32[clip.Width * clip.Height];

    public void Begin(int frame)
    {
        Wait();
        Frame = frame;
        isDone.Reset();
        ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
    }

    public void Wait() => isDone.Wait();

    void IThreadPoolWorkItem.Execute()
    {
        try
        {
            Decode();
        }
        catch (Exception e)                                  // whatever is wrong with a film: it must not end the program
        {
            Log.WarnOnce($"The film {clip.Name}: {e.Message}; the picture stands still");
        }
        finally
        {
            isDone.Set();
        }
    }

    private unsafe void Decode()
    {
        int room = jpeg.Length, size = clip.ReadFrame(file, Frame, ref jpeg);
        if (jpeg.Length != room) shareOfFile = FileMemory.Add(jpeg.Length);
        fixed (byte* bytes = jpeg)
        fixed (Color32* pixels = Pixels)
        {
            using var data = SKData.Create((nint)bytes, size);
            using var codec = SKCodec.Create(data);
            var wanted = new SKImageInfo(clip.Width, clip.Height, SKColorType.Rgba8888, SKAlphaType.Opaque);
            if (codec is null || codec.Info.Size != wanted.Size || codec.GetPixels(wanted, (nint)pixels) is not (SKCodecResult.Success or SKCodecResult.IncompleteInput))
                Log.WarnOnce($"The film {clip.Name}: frame {Frame} is broken; the one before it stays");
        }
    }

    public void Dispose()
    {
        Wait();
        file.Dispose();
    }
}
