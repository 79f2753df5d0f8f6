using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Pairs;

/// <summary>What can be tuned while families play: as "Configs/Pairs.json" has it, until the maker's servers say otherwise.</summary>
public sealed class PairsConfiguration : FilterableConfiguration
{
    public override string Key => "Pairs";

    /// <summary>How long two different pictures can be seen.</summary>
    public float SecondsToLook { get; private set; } = 1;

    protected override void LoadFromJsonFile(JsonFile document) => SecondsToLook = document.Read("SecondsToLook", SecondsToLook);
}
