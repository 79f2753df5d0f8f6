using System.Threading;

namespace Engine;

/// <summary>Counts allocated bytes for the performance counters.</summary>
internal sealed class MemoryCounter
{
    private long bytes;

    public long Bytes => Interlocked.Read(ref bytes);

    /// <summary>Adds the size of allocated memory, in bytes.</summary>
    /// <remarks>Keep the returned object as long as the memory: its finalizer subtracts the size again.</remarks>
    public object Add(long size) => new Allocation(this, size);

    private sealed class Allocation
    {
        private readonly MemoryCounter counter;
        private readonly long bytes;

        public Allocation(MemoryCounter counter, long bytes)
        {
            (this.counter, this.bytes) = (counter, bytes);
            Interlocked.Add(ref counter.bytes, bytes);
        }

        ~Allocation() => Interlocked.Add(ref counter.bytes, -bytes);
    }
}
