namespace Kestry.Vellox.Tokens;

/// <summary>A kind of token that <see cref="ITokensService"/> can create.</summary>
public interface ITokenDescriptor
{
    string ID { get; }
    AssetReference? TemplateReference { get; }
}

[Known]
public class TokenDescriptor : ITokenDescriptor
{
    [Authored] private string _id = "";
    [Authored] private AssetReference? _template = null;

    public virtual string ID => _id;
    public virtual AssetReference? TemplateReference => _template;
}

public class TokenDescriptorAsset : SettingsAsset, ITokenDescriptor
{
    [Authored] private TokenDescriptor _data = new();

    public virtual string ID => _data.ID;
    public virtual AssetReference? TemplateReference => _data.TemplateReference;
}
