namespace Engine;

/// <summary>Lets content files set a field or property by its name, even if it is private.</summary>
/// <remarks>Only such members are loaded and copied. All others have their default values in each new object.</remarks>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class AuthoredAttribute : Attribute;
