namespace Kestry.Attributes;

// Attributes for authoring tools. They have no effect in the running app.

/// <remarks>Not used by this app.</remarks>
[AttributeUsage(AttributeTargets.Field)]
public sealed class BitmaskAttribute(Type type) : Attribute
{
    public readonly Type _propertyType = type;
}

[AttributeUsage(AttributeTargets.Field)]
public sealed class KestryHideInInspectorAttribute : Attribute;

[AttributeUsage(AttributeTargets.Field)]
public sealed class ReadOnlyAttribute : Attribute;

[AttributeUsage(AttributeTargets.Field)]
public sealed class ConditionalHide(string conditionSourceField) : Attribute
{
    public string ConditionalSourceField = conditionSourceField;
    public bool HideInInspector = true;
}

[AttributeUsage(AttributeTargets.Field)]
public sealed class ConditionalShow(string conditionSourceField) : Attribute
{
    public string ConditionalSourceField = conditionSourceField;
    public bool HideInInspector = true;
}
