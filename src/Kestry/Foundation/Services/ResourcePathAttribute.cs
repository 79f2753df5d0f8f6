namespace Kestry.Attributes;

/// <summary>The resource path of the only file of a settings type.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class ResourcePathAttribute : Attribute
{
    public string Path { get; } = "";

    public ResourcePathAttribute(string? path)
    {
        if (string.IsNullOrEmpty(path)) Log.Error("Invalid path (empty/null).");
        else Path = path[0] == '/' ? path[1..] : path;
    }
}
