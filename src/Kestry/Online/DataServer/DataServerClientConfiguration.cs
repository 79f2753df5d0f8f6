using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>Lets the data server redirect its clients to another address.</summary>
public sealed class DataServerClientConfiguration : FilterableConfiguration
{
    private string _productionURL = OnlineServices.Instance?.ProductionURL ?? "";
    private string _developmentURL = OnlineServices.Instance?.DevelopmentURL ?? "";

    public override string Key => "DataServerClient";
    public override bool IsCacheEnabled => false;

    public string ProductionURL => _productionURL;
    /// <summary>Has no effect: all queries are sent to <see cref="ProductionURL"/>.</summary>
    public string DevelopmentURL => _developmentURL;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _productionURL = document.Read("ProductionURL", _productionURL)!;
        _developmentURL = document.Read("DevelopmentURL", _developmentURL)!;
    }
}
