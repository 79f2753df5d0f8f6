namespace Kestry.Localization;

/// <summary>A language and its codes. It must not be used as a key: see <see cref="Equals(Language)"/>.</summary>
[Known]
public readonly struct Language : IEquatable<Language>
{
    public Language(
        string? name = null,
        LanguageCodes.ISO6391.Alpha2 alpha2 = default,
        LanguageCodes.ISO6392.Alpha3B alpha3B = default,
        LanguageCodes.ISO6392.Alpha3T alpha3T = default)
    {
        if (alpha2 == default && alpha3B == default && alpha3T == default)
            throw new ArgumentException("A language needs at least one code.");
        (Name, Alpha2, Alpha3B, Alpha3T) = (name ?? "", alpha2, alpha3B, alpha3T);
    }

    public string Name { get; }
    public LanguageCodes.ISO6391.Alpha2 Alpha2 { get; }
    public LanguageCodes.ISO6392.Alpha3B Alpha3B { get; }
    public LanguageCodes.ISO6392.Alpha3T Alpha3T { get; }

    public string? GetTag() =>
        Alpha2 != default ? Alpha2.ToString().ToLowerInvariant()
        : Alpha3B != default ? Alpha3B.ToString().ToLowerInvariant()
        : Alpha3T != default ? Alpha3T.ToString().ToLowerInvariant() : null;

    /// <summary>True if both languages have a code in common, or if neither has any code.</summary>
    /// <remarks>
    /// Two languages that equal a third one can differ: "zh" is not equal to "chi", but a language with both codes
    /// equals each of them.
    /// </remarks>
    public bool Equals(Language other)
    {
        bool hasCode = Alpha2 != default || Alpha3B != default || Alpha3T != default;
        if (!hasCode) return other.Alpha2 == default && other.Alpha3B == default && other.Alpha3T == default;
        return Alpha2 != default && Alpha2 == other.Alpha2
            || Alpha3B != default && Alpha3B == other.Alpha3B
            || Alpha3T != default && Alpha3T == other.Alpha3T;
    }

    public override bool Equals(object? obj) => obj is Language other && Equals(other);
    public override int GetHashCode() => 0;
    public static bool operator ==(Language left, Language right) => left.Equals(right);
    public static bool operator !=(Language left, Language right) => !left.Equals(right);

    public override string ToString() =>
        $"{nameof(Language)}(Alpha2={Alpha2}, Alpha3B={Alpha3B}, Alpha3T={Alpha3T}, Name=\"{Name}\")";
}
