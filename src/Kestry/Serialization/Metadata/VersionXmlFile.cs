using System.Xml.Linq;

namespace Kestry.Metadata;

/// <summary>The version file next to the source code of a module.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class VersionXmlFile
{
    private XDocument _document = new();

    private XElement ModuleNode
    {
        get
        {
            var node = _document.Root is { Name.LocalName: "module" } root ? root : null;
            ArgumentNullException.ThrowIfNull(node);
            return node;
        }
    }

    public string? Name { get => ModuleNode.Attribute("name")?.Value; set => Set("name", value); }
    public string? Version { get => ModuleNode.Attribute("version")?.Value; set => Set("version", value); }
    public string? SdkVersion { get => ModuleNode.Attribute("sdk_version")?.Value; set => Set("sdk_version", value); }

    public void Load(string filePath)
    {
        if (!File.Exists(filePath)) throw new FileNotFoundException("The version file does not exist.", filePath);
        _document = XDocument.Load(filePath);
    }

    private void Set(string name, string? value)
    {
        if (ModuleNode.Attribute(name) is { } attribute) attribute.Value = value ?? "";
    }
}
