using System.Text;
using Kestry.Inventory;
using Kestry.Inventory.Configurations;
using Kestry.Proxies;
using Kestry.Rewards;
using Kestry.Serialization.Json;
using Kestry.Serialization.MessagePack;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>The binary format of save data.</summary>
/// <remarks>The files of all players contain exactly these bytes, so the format must not change.</remarks>
public sealed class StoredRecordsTests
{
    private const string Guid = "0f8fad5b-d9cb-469f-a165-70867728950e", Asset = "0123456789abcdef0123456789abcdef";

    private readonly MessagePackSerializer _serializer = new();

    static StoredRecordsTests() => Features.Register();

    /// <summary>Converts strings to their ASCII codes, and numbers to single bytes.</summary>
    private static string Hex(params object[] parts) => string.Concat(parts.Select(static part => part switch
    {
        string text => Convert.ToHexString(Encoding.ASCII.GetBytes(text)),
        byte[] bytes => Convert.ToHexString(bytes),
        _ => ((int)part).ToString("X2")
    }));

    private static T Proxy<T>() where T : ObjectProxyData, new() =>
        new() { ID = new(Guid), Tags = ["a"], Position = new(1, 0, 0) };

    private static string ProxyBytes(int keys, params object[] additional)
    {
        byte[] zero = [0xCA, 0, 0, 0, 0], one = [0xCA, 0x3F, 0x80, 0, 0];
        return Hex(0x80 + keys,
            0xAE, "AssetReference", 0xC0,
            0xA6, "Bounds", 0x92, 0x93, zero, zero, zero, 0x93, one, one, one,
            0xA2, "ID", 0x81, 0xA5, "Value", 0xD9, 0x24, Guid,
            0xA4, "Name", 0xC0,
            0xA8, "Position", 0x93, one, zero, zero,
            0xA8, "Rotation", 0x93, zero, zero, zero,
            0xA5, "Scale", 0x93, one, one, one,
            0xAD, "SerializeData", 0xC3,
            0xA4, "Tags", 0x91, 0xA1, "a") + Hex(additional);
    }

    public static TheoryData<object, string> Records()
    {
        var (furniture, wall) = (Proxy<EditModePropData>(), Proxy<PaintableSurfaceProxyData>());
        furniture.OrientationIndex = 2;
        wall.PaintTextureAssetReference = new(Asset);
        return new()
        {
            { Proxy<TrotlingProxyData>(), ProxyBytes(9) },
            { furniture, ProxyBytes(11, 0xB0, "OrientationIndex", 2, 0xBA, "PaintTextureAssetReference", 0xC0) },
            { wall, ProxyBytes(10, 0xBA, "PaintTextureAssetReference", 0x81, 0xA9, "AssetGUID", 0xD9, 0x20, Asset) },
            { new ItemData { ID = "a", Quantity = 3 }, Hex(0x84, 0xA2, "ID", 0xA1, "a", 0xAA, "InstanceID", 0xC0, 0xA5, "IsNew", 0xC2, 0xA8, "Quantity", 3) },
            {
                new OrderedItemData { ID = "a", IsNew = true, CollectionID = "c", UnlockOrder = 200 },
                Hex(0x88, 0xA2, "ID", 0xA1, "a", 0xAA, "InstanceID", 0xC0, 0xA5, "IsNew", 0xC3, 0xA8, "Quantity", 0, 0xAC, "CollectionID", 0xA1, "c", 0xAB, "UnlockOrder", 0xCC, 200,
                    0xA8, "IconGuid", 0xC0, 0xAF, "PreviewMeshGuid", 0xC0)
            },
            { new ItemExchange { ID = "x", Gain = new Dictionary<string, int> { ["a"] = 1 } }, Hex(0x83, 0xA2, "ID", 0xA1, "x", 0xA4, "Gain", 0x81, 0xA1, "a", 1, 0xA4, "Loss", 0xC0) },
            { new ItemPacksConfiguration.Data { Packs = [new() { ID = "p" }] }, Hex(0x81, 0xA5, "Packs", 0x91, 0x82, 0xA2, "ID", 0xA1, "p", 0xA5, "Items", 0xC0) },
            { new ItemExchangesConfiguration.Data { Exchanges = [] }, Hex(0x81, 0xA9, "Exchanges", 0x90) },
            {
                new ItemDefinitionsConfiguration.Data { Parameters = new Dictionary<string, Hashtable> { ["a"] = new() { ["k"] = true } } },
                Hex(0x81, 0xAA, "Parameters", 0x81, 0xA1, "a", 0x81, 0xA1, "k", 0xC3)
            },
            { new RewardTable(), Hex(0x90) },
            {
                new RewardsConfiguration.Data { Tables = new() { ["t"] = [new(5, "r")] } },
                Hex(0x81, 0xA6, "Tables", 0x81, 0xA1, "t", 0x91, 0x82, 0xA8, "RewardID", 0xA1, "r", 0xA9, "Threshold", 5)
            }
        };
    }

    [Theory, MemberData(nameof(Records))]
    public void Records_are_written_as_the_expected_bytes_and_read_back(object record, string bytes)
    {
        Assert.Equal(bytes, Convert.ToHexString(_serializer.ToBytes(record.GetType(), record)));
        var copy = _serializer.FromBytes(record.GetType(), Convert.FromHexString(bytes))!;
        Assert.Equal(bytes, Convert.ToHexString(_serializer.ToBytes(record.GetType(), copy)));
    }

    [Fact]
    public void Reading_an_older_record_keeps_the_default_values_of_newer_fields()
    {
        var item = _serializer.FromBytes<OrderedItemData>(_serializer.ToBytes(new ItemData { ID = "a", Quantity = 3 }))!;
        Assert.Equal(("a", 3, null, 0), (item.ID, item.Quantity, item.CollectionID, item.UnlockOrder));
        var furniture = _serializer.FromBytes<EditModePropData>(_serializer.ToBytes(Proxy<ObjectProxyData>()))!;
        Assert.Equal(
            (Guid, 0, null),
            (furniture.ID!.Value, furniture.OrientationIndex, furniture.PaintTextureAssetReference));
    }

    [Fact]
    public void Reward_table_entry_requires_a_threshold_and_a_reward_ID()
    {
        Assert.Equal("threshold", ErrorOf(Hex(0x81, 0xA8, "RewardID", 0xA1, "r")));
        Assert.Equal("rewardID", ErrorOf(Hex(0x81, 0xA9, "Threshold", 5)));

        string? ErrorOf(string bytes)
        {
            var error = Assert.ThrowsAny<Exception>(() =>
                _serializer.FromBytes<RewardTableEntry>(Convert.FromHexString(bytes)));
            return (error.GetBaseException() as ArgumentException)?.ParamName;
        }
    }

    [Fact]
    public void Configuration_files_are_read_into_the_same_records()
    {
        var documents = new JsonSerializer();
        var rewards = Read<RewardsConfiguration.Data>("""{"Tables": {"Shimmer": [{"RewardID": "Sofa", "Threshold": 5}]}}""");
        var entry = Assert.Single(rewards.Tables!["Shimmer"])!;
        Assert.Equal((5, "Sofa"), (entry.Threshold, entry.RewardID));
        Assert.Equal(2, Read<ItemPacksConfiguration.Data>("""{"Packs": [{"ID": "Tray", "Items": {"Sofa": 2}}]}""").Packs![0].Items!["Sofa"]);
        Assert.Equal("Furniture", Read<ItemDefinitionsConfiguration.Data>("""{"Parameters": {"Sofa": {"CollectionID": "Furniture"}}}""").Parameters!["Sofa"]["CollectionID"]);

        T Read<T>(string text) => documents.FromBytes<T>(Encoding.UTF8.GetBytes(text))!;
    }
}
