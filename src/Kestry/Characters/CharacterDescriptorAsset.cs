namespace Kestry.Characters;

[Known]
public sealed class CharacterDescriptor : ICharacterDescriptor
{
    [Authored] private string _id = "";
    [Authored] private AssetReference? _template = null;

    public string ID => _id;
    public AssetReference? TemplateReference => _template;
}

public sealed class CharacterDescriptorAsset : SettingsAsset, ICharacterDescriptor
{
    [Authored] private CharacterDescriptor _data = new();

    public string ID => _data.ID;
    public AssetReference? TemplateReference => _data.TemplateReference;
}
