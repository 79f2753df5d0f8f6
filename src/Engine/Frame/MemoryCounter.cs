using System.Threading;

namespace Engine;

/// <summary>
/// Counts memory for the performance counters. Store the object that <see cref="Add"/> returns together with the memory. When both are garbage-collected, the
/// finalizer of this object subtracts the bytes.
/// </summary>
internal sealed class MemoryCounter
{
    private long bytes;

    public long Bytes => Interlocked.Read(ref bytes);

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
