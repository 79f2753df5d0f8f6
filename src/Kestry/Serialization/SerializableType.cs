namespace Kestry.Serialization;

/// <summary>The names of a type and its assembly. Comparisons ignore case.</summary>
[Known]
public sealed class SerializableType : IEquatable<SerializableType>
{
    private string? _assemblyName;
    private string? _typeName;

    public string? AssemblyName { get => _assemblyName; set => _assemblyName = value; }
    public string? TypeName { get => _typeName; set => _typeName = value; }

    public bool Equals(SerializableType? other) => other is not null
        && string.Equals(_assemblyName, other._assemblyName, StringComparison.OrdinalIgnoreCase)
        && string.Equals(_typeName, other._typeName, StringComparison.OrdinalIgnoreCase);
    public override bool Equals(object? other) => Equals(other as SerializableType);
    public static bool operator ==(SerializableType? a, SerializableType? b) => a is null ? b is null : a.Equals(b);
    public static bool operator !=(SerializableType? a, SerializableType? b) => !(a == b);

    public override int GetHashCode() => unchecked((8993 * 23 + Hash(_assemblyName)) * 23 + Hash(_typeName));
    public override string ToString() => $"{_typeName}, {_assemblyName}";

    private static int Hash(string? name) => name is null ? 0 : StringComparer.OrdinalIgnoreCase.GetHashCode(name);
}
