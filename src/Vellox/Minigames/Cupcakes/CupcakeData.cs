using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>All kinds of cupcakes, in the order in which they appear.</summary>
public sealed class CupcakeAssetData : SettingsAsset
{
    [Authored] private List<CupcakeData> _cupcakeDatas = [];

    public IReadOnlyList<CupcakeData> CupcakeDatas => _cupcakeDatas;
}

public sealed class CupcakeData : SettingsAsset
{
    /// <summary>If empty, the name of the file is the ID.</summary>
    [Authored] private string _id = "";
    [Authored] private AssetReference? _cupcakePrefab = null, _iconTextureReference = null, _trailPrefab = null;

    public string ID => _id.Length > 0 ? _id : Name;
    public AssetReference? CupcakePrefab => _cupcakePrefab;
    public AssetReference? IconTextureReference => _iconTextureReference;
    public AssetReference? TrailPrefab => _trailPrefab;
}

public sealed class CupcakeConfiguration : FilterableConfiguration
{
    public override string Key => "Cupcake";

    /// <summary>Seconds.</summary>
    public float TrailDuration { get; set; }

    protected override void LoadFromJsonFile(JsonFile document) =>
        TrailDuration = document.Read(nameof(TrailDuration), 100f);
}
