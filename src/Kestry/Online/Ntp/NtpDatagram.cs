using System.Buffers.Binary;

namespace Kestry.Ntp;

public enum NtpMode
{
    Reserved, SymmetricActive, SymmetricPassive, Client, Server, Broadcast, NtpControlMessage, ReservedForPrivateUse
}

public enum NtpVersion { Unspecified, V1, V2, V3, V4 }
public enum LeapSecondIndicator { NoWarning, PlusOneSecond, MinusOneSecond, Reserved }

/// <summary>The 48 bytes of a request to a time server, and of its response.</summary>
public readonly struct NtpDatagram
{
    public const int Length = 48;
    private const int TransmitTimestampOffset = 40;
    // Time servers count the seconds since 1900 in 32 bits, and start again at 0 in 2036. A number without this bit is
    // a time after that, not before 1968.
    private const uint TopBit = 1u << 31;

    public NtpDatagram(NtpMode mode, NtpVersion version, LeapSecondIndicator leapIndicator)
    {
        Bytes = new byte[Length];
        Bytes[0] = (byte)((int)leapIndicator << 6 | (int)version << 3 | (int)mode);
    }

    public NtpDatagram(byte[] bytes)
    {
        ArgumentNullException.ThrowIfNull(bytes);
        if (bytes.Length != Length)
            throw new ArgumentException($"A datagram must have {Length} bytes, not {bytes.Length}.");
        Bytes = bytes;
    }

    public byte[] Bytes { get; }

    public NtpMode CurrentMode => (NtpMode)(Bytes[0] & 7);
    public NtpVersion CurrentVersion => (NtpVersion)(Bytes[0] >> 3 & 7);
    public LeapSecondIndicator LeapIndicator => (LeapSecondIndicator)(Bytes[0] >> 6);

    /// <summary>The time at which the server has sent the response, in milliseconds since 1900.</summary>
    public ulong TransmitTimestamp => ToTimestamp(Bytes, TransmitTimestampOffset);

    public static ulong ToTimestamp(byte[] data, int offset)
    {
        ArgumentNullException.ThrowIfNull(data);
        ArgumentOutOfRangeException.ThrowIfNegative(offset);
        ArgumentOutOfRangeException.ThrowIfGreaterThan(offset, data.Length - 8);
        ulong seconds = BinaryPrimitives.ReadUInt32BigEndian(data.AsSpan(offset));
        ulong fraction = BinaryPrimitives.ReadUInt32BigEndian(data.AsSpan(offset + 4));
        if (seconds + fraction == 0) return 0;
        if (seconds < TopBit) seconds += 1ul << 32;
        return seconds * 1000 + (fraction * 1000 >> 32);
    }
}
