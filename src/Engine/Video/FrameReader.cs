using System.Threading;
using SkiaSharp;

namespace Engine;

/// <summary>Decodes the frames of a video on another thread, one at a time.</summary>
/// <remarks>The next frame is decoded while the current one is visible.</remarks>
internal sealed class FrameReader(VideoClip clip) : IThreadPoolWorkItem, IDisposable
{
    internal static readonly MemoryCounter FrameMemory = new(), FileMemory = new();

    private readonly Stream _file = clip.Open();
    // Never read, but its finalizer updates FrameMemory.
    private readonly object _frameMemoryUse = FrameMemory.Add(4L * clip.Width * clip.Height);
    private readonly ManualResetEventSlim _isDone = new(true);
    private byte[] _jpeg = [];
    private object? _fileMemoryUse;                         // never read, but its finalizer updates FileMemory

    /// <summary>The index of the frame that was requested last.</summary>
    public int Frame { get; private set; } = -1;
    public bool IsReady => _isDone.IsSet;
    /// <summary>The pixels of the frame, from the top row to the bottom.</summary>
    /// <remarks>Must only be read while the reader is ready.</remarks>
    public Color32[] Pixels { get; } = new Color32[clip.Width * clip.Height];

    public void Begin(int frame)
    {
        Wait();
        Frame = frame;
        _isDone.Reset();
        ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
    }

    public void Wait() => _isDone.Wait();

    void IThreadPoolWorkItem.Execute()
    {
        try
        {
            Decode();
        }
        catch (Exception e)                                  // a broken video must not crash the app
        {
            Log.WarnOnce($"Video {clip.Name}: {e.Message}; the last frame stays visible");
        }
        finally
        {
            _isDone.Set();
        }
    }

    private unsafe void Decode()
    {
        int oldLength = _jpeg.Length, size = clip.ReadFrame(_file, Frame, ref _jpeg);
        if (_jpeg.Length != oldLength) _fileMemoryUse = FileMemory.Add(_jpeg.Length);
        fixed (byte* bytes = _jpeg)
        fixed (Color32* pixels = Pixels)
        {
            using var data = SKData.Create((nint)bytes, size);
            using var codec = SKCodec.Create(data);
            var info = new SKImageInfo(clip.Width, clip.Height, SKColorType.Rgba8888, SKAlphaType.Opaque);
            if (codec is null || codec.Info.Size != info.Size || !IsDecoded(codec.GetPixels(info, (nint)pixels)))
                Log.WarnOnce($"Video {clip.Name}: frame {Frame} cannot be decoded; the previous one stays visible");
        }

        static bool IsDecoded(SKCodecResult result) =>
            result is SKCodecResult.Success or SKCodecResult.IncompleteInput;
    }

    public void Dispose()
    {
        Wait();
        _file.Dispose();
    }
}
