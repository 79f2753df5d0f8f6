namespace Kestry.Localization;

/// <summary>A country or a larger region, and its codes.</summary>
/// <remarks>Two regions are equal if the codes that both of them define are equal.</remarks>
[Known]
public readonly struct Region(
    string? name = null,
    RegionCodes.ISO31662.Alpha2 alpha2 = default,
    RegionCodes.ISO31662.Alpha3 alpha3 = default,
    RegionCodes.Unm49.Numeric numeric = default)
    : IEquatable<Region>
{
    public string Name { get => field ?? ""; } = name;
    public RegionCodes.ISO31662.Alpha2 Alpha2 { get; } = alpha2;
    public RegionCodes.ISO31662.Alpha3 Alpha3 { get; } = alpha3;
    public RegionCodes.Unm49.Numeric Numeric { get; } = numeric;

    /// <summary>Null if there is no region.</summary>
    public string? GetTag() =>
        Alpha2 != default ? Alpha2.ToString()
        : Alpha3 != default ? Alpha3.ToString()
        : Numeric != default ? Numeric.ToString().TrimStart('_') : null;

    public bool Equals(Region other)
    {
        bool hasCode = Alpha2 != default || Alpha3 != default || Numeric != default;
        if (!hasCode) return other.Alpha2 == default && other.Alpha3 == default && other.Numeric == default;
        return Alpha2 != default && Alpha2 == other.Alpha2
            || Alpha3 != default && Alpha3 == other.Alpha3
            || Numeric != default && Numeric == other.Numeric;
    }

    public override bool Equals(object? obj) => obj is Region other && Equals(other);
    public override int GetHashCode() => 0;
    public static bool operator ==(Region left, Region right) => left.Equals(right);
    public static bool operator !=(Region left, Region right) => !left.Equals(right);

    public override string ToString() =>
        $"{nameof(Region)}(Alpha2={Alpha2}, Alpha3={Alpha3}, Name=\"{Name}\", Numeric={Numeric})";
}
