using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Rewards;

/// <summary>Which rewards follow each other, and what they take.</summary>
public sealed class RewardsConfiguration : FilterableConfiguration
{
    private Dictionary<string, RewardTable> _tables = [];
    private string _key = "Rewards";

    public override string Key => _key;

    public void SetKey(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        _key = key;
    }

    public RewardTable? GetTable(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _tables.GetValueOrDefault(id);
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document.IsEqualByValue(Configuration)) return;  // somebody may have added to its tables
        _tables = document.Values.GetValue<Hashtable>(nameof(Data.Tables))?.ToDictionary<string, RewardTable>(ToTable) ?? [];
    }

    // A reward that takes no points would be earned again and again, for ever.
    private RewardTable ToTable(object? written)
    {
        var table = new RewardTable();
        foreach (var entry in written as IList ?? Array.Empty<object>())
        {
            var values = entry as Hashtable ?? [];
            var reward = new RewardTableEntry { RewardID = values.GetValue<string>("RewardID"), Threshold = values.GetValue("Threshold", 0) };
            if (reward is { RewardID.Length: > 0, Threshold: >= 1 }) table.Add(reward);
            else Log.WarnOnce($"document \"{Key}\": a reward without a name, or for no points, is passed over");
        }
        return table;
    }

    [Known]
    public sealed class Data
    {
        /// <summary>By their ids.</summary>
        public Dictionary<string, RewardTable>? Tables { get; set; }
    }
}
