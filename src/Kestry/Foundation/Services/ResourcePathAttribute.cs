namespace Kestry.Attributes;

/// <summary>Specifies from which resource path a settings type is loaded. Such a type has only one file.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class ResourcePathAttribute : Attribute
{
    public ResourcePathAttribute(string? path)
    {
        if (string.IsNullOrEmpty(path)) Log.Error("Invalid path (empty/null).");
        else Path = path[0] == '/' ? path[1..] : path;
    }

    public string Path { get; } = "";
}
