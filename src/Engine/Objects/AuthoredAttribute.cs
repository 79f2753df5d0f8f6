namespace Engine;

/// <summary>
/// Content may set this field or property, under its own name, also when it is private. The loader fills only such members, and
/// copies take only these over: everything else is run-time state, which each object begins anew.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class AuthoredAttribute : Attribute;
