using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Rewards;

/// <summary>Configures the order of rewards, and the points that they require.</summary>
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
        // Keep the tables if the document is unchanged, because other code may have added rewards to them.
        if (document.IsEqualByValue(Configuration)) return;
        var tables = document.Values.GetValue<Hashtable>(nameof(Data.Tables));
        _tables = tables?.ToDictionary<string, RewardTable>(ToTable) ?? [];
    }

    // Ignores rewards that require no points, because they would be earned endlessly.
    private RewardTable ToTable(object? json)
    {
        var table = new RewardTable();
        foreach (var entry in json as IList ?? Array.Empty<object>())
        {
            var values = entry as Hashtable ?? [];
            var reward = new RewardTableEntry
            {
                RewardID = values.GetValue<string>("RewardID"),
                Threshold = values.GetValue("Threshold", 0)
            };
            if (reward is { RewardID.Length: > 0, Threshold: >= 1 })
                table.Add(reward);
            else
                Log.WarnOnce($"document \"{Key}\": a reward without an ID or without a positive \"Threshold\" is ignored");
        }
        return table;
    }

    [Known]
    public sealed class Data
    {
        /// <summary>The keys are the IDs of the tables, to which <see cref="IPointCounter.TableID"/> refers.</summary>
        public Dictionary<string, RewardTable>? Tables { get; set; }
    }
}
