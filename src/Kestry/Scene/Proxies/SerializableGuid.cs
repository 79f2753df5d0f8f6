namespace Kestry.Proxies;

/// <summary>An identifier of 128 bits as text: 36 characters in small letters, however it was given.</summary>
[Known]
public sealed class SerializableGuid : IEquatable<SerializableGuid>
{
    private int _hashCode;
    private string _value = "";

    public SerializableGuid() => Value = Guid.NewGuid().ToString();

    public SerializableGuid(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        Value = value;
    }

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

    public bool Equals(SerializableGuid? other) => other is not null && _value == other._value;
    public override bool Equals(object? other) => Equals(other as SerializableGuid);
    public override int GetHashCode() => _hashCode;
    public override string ToString() => _value;
}
