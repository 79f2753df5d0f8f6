using System.Runtime.Serialization;
using System.Security.Cryptography;
using System.Text;

namespace Kestry.Proxies;

/// <summary>A GUID that is stored as 36 lowercase characters, whatever format it was created from.</summary>
/// <remarks>
/// Content can also use a readable text as an ID, such as "Beach/RedBucket". The same text is always converted to the
/// same GUID.
/// </remarks>
[Known, DataContract]
public sealed class SerializableGuid : IEquatable<SerializableGuid>, IComparable<SerializableGuid>, IComparable
{
    public static readonly SerializableGuid Empty = new(Guid.Empty.ToString());

    /// <summary>
    /// Part of the saved JSON, although <see cref="Value"/> alone would be enough to restore the GUID.
    /// </summary>
    [DataMember] private int _hashCode;
    private string _value = "";

    static SerializableGuid() => Values.Register(FromContent);

    public SerializableGuid() => Value = Guid.NewGuid().ToString();

    public SerializableGuid(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        Value = value;
    }

    [DataMember]
    public string Value
    {
        get => _value;
        set
        {
            var guid = Guid.Parse(value);
            _value = guid.ToString("D");
            _hashCode = guid.GetHashCode();
        }
    }

    public static SerializableGuid NewGuid() => new();
    public static SerializableGuid FromContent(string text) =>
        Guid.TryParse(text, out var guid) ? guid : new Guid(MD5.HashData(Encoding.UTF8.GetBytes(text)));
    public static bool IsNullOrEmpty(SerializableGuid? id) => id is null || id == Empty;

    public static implicit operator SerializableGuid(Guid guid) => new(guid.ToString());
    public static implicit operator Guid(SerializableGuid id) => Guid.Parse(id._value);

    public static bool operator ==(SerializableGuid? a, SerializableGuid? b) => a?._value == b?._value;
    public static bool operator !=(SerializableGuid? a, SerializableGuid? b) => !(a == b);

    public bool Equals(SerializableGuid? other) => this == other;
    public override bool Equals(object? other) => Equals(other as SerializableGuid);
    public override int GetHashCode() => _hashCode;
    public int CompareTo(SerializableGuid? other) => string.CompareOrdinal(_value, other?._value);
    int IComparable.CompareTo(object? other) => CompareTo(other as SerializableGuid);
    public override string ToString() => _value;
}
