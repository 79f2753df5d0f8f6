using System.Threading;

namespace Engine;

/// <summary>How much memory something takes, for those who watch the counters. A share counts until nobody holds it any more: it lies beside what it stands for.</summary>
internal sealed class MemoryCounter
{
    private long bytes;

    public long Bytes => Interlocked.Read(ref bytes);

    public object Add(long share) => new Share(this, share);

    private sealed class Share
    {
        private readonly MemoryCounter tally;
        private readonly long bytes;

        public Share(MemoryCounter tally, long bytes)
        {
            (this.tally, this.bytes) = (tally, bytes);
            Interlocked.Add(ref tally.bytes, bytes);
        }

        ~Share() => Interlocked.Add(ref tally.bytes, -bytes);
    }
}
