using System.Text;
using Kestry.Proxies;
using Kestry.Saving;
using Kestry.Scenes;
using Kestry.Serialization;
using Kestry.Serialization.MessagePack;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Tagging;
using Kestry.Theatre;
using MessagePack;
using MessagePack.Resolvers;
using Serializer = Kestry.Serialization.MessagePack.MessagePackSerializer;

namespace Kestry.Tests;

/// <summary>Checks the exact bytes of stored values.</summary>
/// <remarks>Files on the devices of all players contain them, so the format must never change.</remarks>
public sealed class BinaryFormatTests
{
    private readonly Serializer _serializer = new();

    private static string Hex(params object[] parts) => string.Concat(parts.Select(ToHex));

    private static string ToHex(object part) =>
        part is string text ? Convert.ToHexString(Encoding.ASCII.GetBytes(text)) : ((int)part).ToString("X2");

    public static TheoryData<object, string> Records() => new()
    {
        { new StageData(), Hex(0x81, 0xA7, "Proxies", 0x90) },
        { new StageData { Proxies = null }, Hex(0x81, 0xA7, "Proxies", 0xC0) },
        { new SceneLoadSettings(), Hex(0x84, 0xAE, "ActivateOnLoad", 0xC3, 0xA3, "Key", 0xC0, 0xA8, "LoadMode", 0, 0xA8, "Priority", 0x64) },
        { new ProxyEntry(), Hex(0x83, 0xAF, "ProxyObjectType", 0xC0, 0xAC, "AssemblyName", 0xC0, 0xA2, "ID", 0xC0) },
        { new SerializableGuid("{0F8FAD5B-D9CB-469F-A165-70867728950E}"), Hex(0x81, 0xA5, "Value", 0xD9, 0x24, "0f8fad5b-d9cb-469f-a165-70867728950e") },
        { new AssetReference("0123456789abcdef0123456789abcdef"), Hex(0x81, 0xA9, "AssetGUID", 0xD9, 0x20, "0123456789abcdef0123456789abcdef") },
        { new AssetReference(null), Hex(0x81, 0xA9, "AssetGUID", 0xC0) },
        { new Vector2Int(300, -2), Hex(0x92, 0xCD, 1, 0x2C, 0xFE) },
        { new LayerMask(5), Hex(0x91, 5) },
        { new Color32(1, 2, 3, 200), Hex(0x94, 1, 2, 3, 0xCC, 0xC8) },
        { new ColorKey(default, 2), Hex(0x92, 0x94, 0xCA, 0, 0, 0, 0, 0xCA, 0, 0, 0, 0, 0xCA, 0, 0, 0, 0, 0xCA, 0, 0, 0, 0, 0xCA, 0x40, 0, 0, 0) },
        { new DateTime(2026, 3, 4, 5, 6, 7, DateTimeKind.Utc), Hex(0xD6, 0xFF, 0x69, 0xA7, 0xBD, 0xBF) },
        { new SaveKeyMetadata { Tags = { "not stored" } }, Hex(0x83, 0xAB, "Description", 0xC0, 0xA3, "Key", 0xC0, 0xAC, "LastSaveDate", 0xC0) }
    };

    [Theory, MemberData(nameof(Records))]
    public void Record_is_stored_as_the_expected_bytes_and_restored_from_them(object record, string bytes)
    {
        Assert.Equal(bytes, Convert.ToHexString(_serializer.ToBytes(record.GetType(), record)));
        var restored = _serializer.FromBytes(record.GetType(), Convert.FromHexString(bytes))!;
        Assert.Equal(bytes, Convert.ToHexString(_serializer.ToBytes(record.GetType(), restored)));
    }

    [Theory]
    [InlineData(200, "CCC8"), InlineData(70000, "CE00011170"), InlineData(int.MaxValue, "CE7FFFFFFF"), InlineData(-100, "D09C"), InlineData(-129, "D1FF7F"), InlineData(-40000, "D2FFFF63C0")]
    public void Integers_are_stored_in_the_shortest_format(int number, string bytes) =>
        Assert.EndsWith(bytes, Convert.ToHexString(_serializer.ToBytes(new SceneLoadSettings { Priority = number })));

    [Theory, InlineData("UTC"), InlineData("America/New_York"), InlineData("Asia/Kolkata")]
    public void DateTime_of_any_kind_is_restored_in_every_time_zone(string zone)
    {
        using var timeZone = new TimeZoneScope(zone);
        var kinds = Enum.GetValues<DateTimeKind>();
        DateTime[] times = [.. kinds.Select(static kind => new DateTime(639082551671234567, kind))];
        var stored = _serializer.ToBytes((times, times.Select(static time => (DateTime?)time).ToList()));
        var (read, nullable) = _serializer.FromBytes<(DateTime[], List<DateTime?>)>(stored);
        Assert.Equal(times.Select(static time => $"{time:O}"), read.Select(static time => $"{time:O}"));
        Assert.Equal(times.Select(static time => $"{time:O}"), nullable.Select(static time => $"{time:O}"));
    }

    [Fact]
    public void Dictionary_with_Vector2Int_keys_can_be_serialized()
    {
        var stored = _serializer.ToBytes(new Dictionary<Vector2Int, string> { [new(1, 2)] = "roses" });
        var beds = _serializer.FromBytes<Dictionary<Vector2Int, string>>(stored)!;
        Assert.Equal("roses", beds[new(1, 2)]);
    }

    [Fact]
    public void Missing_keys_keep_the_values_from_the_constructor()
    {
        var data = _serializer.FromBytes<ObjectProxyData>([0x80])!;
        Assert.Equal(
            (new Box(Vector3.Zero, Vector3.One), Vector3.One, true, 0),
            (data.Bounds, data.Scale, data.SerializeData, data.Tags!.Count));
        Assert.NotEqual(data.ID, _serializer.FromBytes<ObjectProxyData>([0x80])!.ID);
    }

    [Fact]
    public void Keys_are_read_in_any_order_and_unknown_ones_are_skipped()
    {
        byte[] stored = Convert.FromHexString(Hex(
            0x84, 0xA4, "Tags", 0x91, 0xA1, "b", 0xA2, "id", 0x81, 0xA1, "x", 0x92, 1, 2,
            0xA8, "Position", 0x92, 0x01, 0x02, 0xA4, "Name", 0xA1, "n"));
        var data = _serializer.FromBytes<ObjectProxyData>(stored)!;
        Assert.Equal(("n", "b", new Vector3(1, 2, 0)), (data.Name, data.Tags!.Single(), data.Position));
    }

    [Theory]
    [InlineData("81A6426F756E6473C0")]                       // the field "Bounds" contains nil instead of a bounding box
    [InlineData("93010203")]                                 // an array instead of a map
    [InlineData("81A24944")]                                 // truncated
    public void Invalid_data_throws_an_exception(string bytes) =>
        Assert.ThrowsAny<Exception>(() => _serializer.FromBytes<ObjectProxyData>(Convert.FromHexString(bytes)));

    // A stream of unknown length, which is read in segments.
    private sealed class NonSeekableStream(byte[] bytes) : MemoryStream(bytes)
    {
        public override bool CanSeek => false;
    }

    [Fact]
    public void Values_across_the_segment_boundaries_of_a_large_file_are_read_correctly()
    {
        static ProxyEntry CreateEntry(int i) => new() { ProxyObjectType = new('x', i % 50), AssemblyName = "a", ID = "b" };
        var entries = Enumerable.Range(0, 3000).Select(CreateEntry);
        var stored = _serializer.ToBytes(new StageData { Proxies = [.. entries] });
        Assert.Equal(stored, _serializer.ToBytes(_serializer.ReadObject<StageData>(new NonSeekableStream(stored))!));
    }

    public sealed class Link { public Link? Next; }

    [ExcludeFormatterFromSourceGeneratedResolver]
    public sealed class LinkFormatter() : RecordFormatter<Link>(new Member<Link?>("The next one, which is fastened to the end of this one", r => r.Next, (r, v) => r.Next = v));

    [Fact]
    public void Object_chain_is_restored_and_a_too_long_one_throws()
    {
        var resolver = CompositeResolver.Create(new LinkFormatter());
        var links = new Serializer(MessagePackSerializerOptions.Standard.WithResolver(resolver));
        Assert.NotNull(links.FromBytes<Link>(links.ToBytes(new Link { Next = new() }))!.Next);
        Link chain = new();
        for (int i = 0; i < 1_000_000; i++) chain = new() { Next = chain };
        Assert.ThrowsAny<Exception>(() => links.ToBytes(chain));
    }

    /// <summary>
    /// Cannot be restored if <see cref="Level"/> is above 1: it is read before its maximum <see cref="Most"/>, which is
    /// still 1 then.
    /// </summary>
    public sealed class Lamp
    {
        public int Most { get; set; } = 1;

        public int Level
        {
            get;
            set => field = value <= Most ? value : throw new ArgumentOutOfRangeException(nameof(value));
        }
    }

    [ExcludeFormatterFromSourceGeneratedResolver]
    public sealed class LampFormatter() : RecordFormatter<Lamp>(
        new Member<int>("Level", r => r.Level, (r, v) => r.Level = v),
        new Member<int>("Most", r => r.Most, (r, v) => r.Most = v));

    [Fact]
    public void Serializing_throws_if_the_formatter_cannot_read_its_own_output()
    {
        AotResolverGetFormatterHelper.Register<Lamp, LampFormatter>();
        Assert.Equal(1, _serializer.FromBytes<Lamp>(_serializer.ToBytes(new Lamp { Level = 1 }))!.Level);
        Assert.Throws<InvalidDataException>(() => _serializer.ToBytes(new Lamp { Most = 5, Level = 3 }));
    }

    [Fact]
    public void Reading_a_stored_Tag_without_a_value_throws_an_exception() =>
        Assert.ThrowsAny<Exception>(() => _serializer.FromBytes<Tag>([0x80]));

    [Fact]
    public void Several_values_of_different_types_can_be_stored_in_one_stream()
    {
        KnownTypes.Add(typeof(StageData).Assembly);
        var stream = new MemoryStream();
        _serializer.WriteObject(stream, 5);
        _serializer.WriteTypeless(stream, new ProxyEntry { ID = "one" });
        _serializer.WriteTypeless(stream, new SceneLoadSettings { Key = "two" });
        stream.Position = 0;
        Assert.Equal(5, _serializer.ReadObject<int>(stream));
        Assert.Equal("one", ((ProxyEntry)_serializer.ReadTypeless(stream)!).ID);
        Assert.Equal("two", ((SceneLoadSettings)_serializer.ReadTypeless(stream)!).Key);
        Assert.ThrowsAny<Exception>(() => _serializer.WriteTypeless(stream, new Version(1, 2)));
    }
}
