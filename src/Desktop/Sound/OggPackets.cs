using System.Buffers.Binary;
using NVorbis;
using NVorbis.Contracts;
using IPacketProvider = NVorbis.Contracts.IPacketProvider;

namespace Desktop;

/// <summary>Reads an Ogg file for the decoder, packet by packet.</summary>
/// <remarks>The decoder's library can read the files itself. But with some damaged ones, it would never end.</remarks>
internal sealed class OggPackets(byte[] file) : IPacketProvider
{
    private const int HeaderSize = 27, ChecksumPosition = 22;           // bytes of a page

    private readonly IEnumerator<IPacket> _packets = Read(file).GetEnumerator();
    private IPacket? _next;

    public bool CanSeek => false;
    public int StreamSerial => 0;

    public IPacket? PeekNextPacket() => _next ??= _packets.MoveNext() ? _packets.Current : null;

    public IPacket? GetNextPacket()
    {
        var packet = PeekNextPacket();
        _next = null;
        return packet;
    }

    public long SeekTo(long position, int preRoll, GetPacketGranuleCount countSamples) =>
        throw new NotSupportedException();
    public long GetGranuleCount() => throw new NotSupportedException();

    private static IEnumerable<IPacket> Read(byte[] file)
    {
        var packet = new List<byte>();
        for (int page = 0, end; page < file.Length; page = end)
        {
            // The last byte of the header is the number of segments. Their sizes follow, then their contents.
            int header = page + HeaderSize;
            var sizes = file[header..(header + file[header - 1])];
            int segment = header + sizes.Length;
            end = segment + sizes.Sum(static size => size);
            var checksum = Checksum(file.AsSpan(page..end));
            if (checksum != BinaryPrimitives.ReadUInt32LittleEndian(file.AsSpan(page + ChecksumPosition)))
                throw new InvalidDataException("The file is damaged.");
            foreach (byte size in sizes)
            {
                packet.AddRange(file.AsSpan(segment, size));
                segment += size;
                // The packet continues in the next segment, which can be in the next page.
                if (size == 255) continue;
                if (packet.Count > 0) yield return new Packet([.. packet]);
                packet.Clear();
            }
        }
    }

    internal static uint Checksum(ReadOnlySpan<byte> page)
    {
        uint sum = 0;
        for (int i = 0; i < page.Length; i++)
        {
            if (i is < ChecksumPosition or >= ChecksumPosition + sizeof(uint)) sum ^= (uint)page[i] << 24;
            for (int bit = 0; bit < 8; bit++) sum = sum << 1 ^ (sum >> 31) * 0x04C11DB7;
        }
        return sum;
    }

    private sealed class Packet(byte[] data) : DataPacket
    {
        // A valid packet may end early, but then the decoder only tries a few times to read on.
        private const int MaxReadsAtEnd = 1000;

        private int _position;

        protected override int TotalBits => data.Length * 8;

        protected override int ReadNextByte()
        {
            if (_position < data.Length) return data[_position++];
            return _position++ < data.Length + MaxReadsAtEnd ? -1 : throw new InvalidDataException("The file is damaged.");
        }

        public override void Reset()
        {
            _position = 0;
            base.Reset();
        }
    }
}
