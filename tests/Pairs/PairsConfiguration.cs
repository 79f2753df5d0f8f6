using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Pairs;

/// <summary>
/// The values in "Configs/Pairs.json", or those from the publisher's servers once they have responded.
/// </summary>
public sealed class PairsConfiguration : FilterableConfiguration
{
    public override string Key => "Pairs";

    /// <summary>How long two different pictures stay visible.</summary>
    public float SecondsToLook { get; private set; } = 1;

    protected override void LoadFromJsonFile(JsonFile document) => SecondsToLook = document.Read("SecondsToLook", SecondsToLook);
}
