namespace Engine;

/// <summary>Lets content files set a field or property by its name, even if it is private.</summary>
/// <remarks>
/// Members without this attribute are neither loaded nor copied: they have their default values in each new object.
/// </remarks>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class AuthoredAttribute : Attribute;
