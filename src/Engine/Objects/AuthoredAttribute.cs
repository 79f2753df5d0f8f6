namespace Engine;

/// <summary>
/// Lets content files set a field or property by its name, even if it is private. Only such members are loaded and copied. All others are runtime state,
/// which has its default value in each new object.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class AuthoredAttribute : Attribute;
