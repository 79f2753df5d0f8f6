using System.Threading;

namespace Engine;

/// <summary>Counts allocated bytes for the performance counters.</summary>
internal sealed class MemoryCounter
{
    private long _bytes;

    public long Bytes => Interlocked.Read(ref _bytes);

    /// <summary>Adds the size of allocated memory, in bytes.</summary>
    /// <remarks>Keep the returned object as long as the memory: its finalizer subtracts the size again.</remarks>
    public object Add(long size) => new Allocation(this, size);

    private sealed class Allocation
    {
        private readonly MemoryCounter _counter;
        private readonly long _bytes;

        public Allocation(MemoryCounter counter, long bytes)
        {
            (_counter, _bytes) = (counter, bytes);
            Interlocked.Add(ref counter._bytes, bytes);
        }

        ~Allocation() => Interlocked.Add(ref _counter._bytes, -_bytes);
    }
}
