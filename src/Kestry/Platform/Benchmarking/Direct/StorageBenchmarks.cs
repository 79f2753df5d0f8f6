namespace Kestry.Benchmarking;

/// <summary>Measures the speed of the storage with a temporary file.</summary>
/// <remarks>Not used by this app.</remarks>
public abstract class StorageBenchmarkAsset : DirectBenchmarkAsset
{
    [Authored] private float _duration = 1;
    [Authored] private int _bufferSize = 1024;

    public override string Units => "bytes/s";

    protected override long Measure()
    {
        var path = Path.Combine(App.CacheFolder, GetType().Name);
        try
        {
            Prepare(path);
            var buffer = new byte[_bufferSize];
            long bytes = 0;
            double start = Clock.RealTime, seconds;
            using (var file = Open(path))
                do
                {
                    bytes += Transfer(file, buffer);
                    seconds = Clock.RealTime - start;
                }
                while (seconds < _duration);
            return (long)(bytes / seconds);
        }
        finally
        {
            File.Delete(path);
        }
    }

    protected virtual void Prepare(string path) { }
    protected abstract FileStream Open(string path);
    /// <summary>
    /// Writes the buffer to the file, or fills the buffer from the file, depending on the benchmark. Returns the number
    /// of bytes written or read.
    /// </summary>
    protected abstract int Transfer(FileStream file, byte[] buffer);
}

public sealed class StorageWriteSpeedBenchmarkAsset : StorageBenchmarkAsset
{
    protected override FileStream Open(string path) => File.Create(path);

    protected override int Transfer(FileStream file, byte[] buffer)
    {
        file.Write(buffer);
        return buffer.Length;
    }
}

public sealed class StorageReadSpeedBenchmarkAsset : StorageBenchmarkAsset
{
    private const int FileSize = 10 << 20;

    protected override void Prepare(string path)
    {
        using var file = File.Create(path);
        file.SetLength(FileSize);
    }

    protected override FileStream Open(string path) => File.OpenRead(path);

    /// <summary>
    /// Reads from the file. When the end is reached, the next call starts again at the beginning: empty reads would
    /// falsify the measured speed.
    /// </summary>
    protected override int Transfer(FileStream file, byte[] buffer)
    {
        int read = file.Read(buffer);
        if (read == 0) file.Position = 0;
        return read;
    }
}
