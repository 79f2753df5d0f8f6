namespace Kestry.Localization;

/// <summary>The writing system of a language that has more than one.</summary>
[Known]
public readonly struct Script(string? name = null, ScriptCodes.ISO15924.Alpha4 alpha4 = default) : IEquatable<Script>
{
    public string Name { get => field ?? ""; } = name;
    public ScriptCodes.ISO15924.Alpha4 Alpha4 { get; } = alpha4;

    /// <summary>Returns the code of the writing system, for example "Hans" for simplified Chinese characters.</summary>
    /// <remarks>Null if none is specified.</remarks>
    public string? GetTag() =>
        Alpha4 == default ? null : Alpha4.ToString()[..1] + Alpha4.ToString()[1..].ToLowerInvariant();

    public bool Equals(Script other) => Alpha4 == other.Alpha4;
    public override bool Equals(object? obj) => obj is Script other && Equals(other);
    public override int GetHashCode() => (int)Alpha4;
    public static bool operator ==(Script left, Script right) => left.Equals(right);
    public static bool operator !=(Script left, Script right) => !left.Equals(right);

    public override string ToString() => $"{nameof(Script)}(Alpha4={Alpha4}, Name=\"{Name}\")";
}
