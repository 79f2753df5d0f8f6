using Kestry.Proxies;
using Kestry.Proxies.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

public sealed class JsonTests
{
    [Theory]
    [InlineData("{,\"b\":1,, \"a\":[1 2,,3,]}", "{\"a\":[1, 2, 3], \"b\":1}", true)]
    [InlineData("{\"a\":1,\"a\":2}", "{\"a\":2}", true)]
    [InlineData("// A // B\n{\"a\": \"//c\" // D\r\n, \"b\": [1, // E\n 2]} //", "{\"a\":\"//c\", \"b\":[1, 2]}", true)]
    [InlineData("[1", "null", true)]                          // an incomplete list is null, but not an error
    [InlineData("{\"a\":1", "null", false)]
    [InlineData("[{\"a\"}]", "null", false)]
    [InlineData("{\"a\":[1}", "{\"a\":null}", true)]
    [InlineData("", "null", false)]
    [InlineData("  ", "null", false)]
    [InlineData("null", "null", true)]
    [InlineData("5-", "-5", true)]
    [InlineData("1 2", "1", true)]
    [InlineData("-", "null", false)]
    [InlineData("{\"a\":[1e999]}", "null", false)]
    [InlineData("{\"a\":1.2.3}", "null", false)]
    [InlineData("{\"a\":\"\\u00zz\"}", "null", false)]
    [InlineData("\"a\\qb\\u00e9\\/\"", "\"ab\\u00e9/\"", true)]
    public void Parser_is_lenient_with_malformed_JSON(string text, string expected, bool succeeds)
    {
        Assert.Equal(expected, KestryJson.JSONEncode(KestryJson.JSONDecode(text), false, true));
        Assert.Equal(succeeds, LastDecode(text));

        static bool LastDecode(string text)
        {
            KestryJson.JSONDecode(text);
            return KestryJson.LastDecodeSuccessful();
        }
    }

    [Theory]
    [InlineData(0.1, "0.1"), InlineData(1e15, "1E+15"), InlineData(1e-5, "1E-05"), InlineData(0.0001, "0.0001"), InlineData(100, "100"), InlineData(0.1f, "0.10000000149011612")]
    public void Numbers_are_written_with_enough_digits_to_restore_them(double number, string text) =>
        Assert.Equal(text, KestryJson.JSONEncode(number));

    [Fact]
    public void JSONEncode_returns_null_for_unsupported_types_and_endless_nesting()
    {
        Assert.Null(KestryJson.JSONEncode(new Hashtable { ["a"] = new Hashtable { ["b"] = new object() } }));
        var room = new Hashtable();
        room["things"] = new ArrayList { new Hashtable { ["room"] = room } };
        Assert.Null(KestryJson.JSONEncode(room));
        object? nested = null;
        for (int i = 0; i < 600; i++) nested = new ArrayList { nested };       // nested too deeply to be read again
        Assert.Null(KestryJson.JSONEncode(nested));
    }

    [Fact]
    public void Shared_references_and_concrete_types_are_restored()
    {
        KnownTypes.Add(typeof(ObjectProxyData).Assembly);
        var serializer = new JsonSerializer();
        var proxy = new ObjectProxyData { Name = "one", Position = new(1, 2, 3), AssetReference = new("0123456789abcdef0123456789abcdef") };
        var text = serializer.ToBytes(new List<ObjectProxyData> { proxy, proxy });
        var read = serializer.FromBytes<List<ObjectProxyData>>(text)!;
        var copy = read[0];
        Assert.Equal(("one", proxy.Position, proxy.Bounds), (copy.Name, copy.Position, copy.Bounds));
        Assert.Equal((proxy.ID, proxy.AssetReference.AssetGUID), (copy.ID, copy.AssetReference!.AssetGUID));
        Assert.Same(read[0], read[1]);
        Assert.Equal(text, serializer.ToBytes(read));
        var request = new ProxyResetConfiguration.Data { Requests = [new() { ID = "one" }] };
        var restored = (ProxyResetConfiguration.Data)serializer.FromBytes<object>(serializer.ToBytes<object>(request))!;
        Assert.Equal("one", restored.Requests![0].ID);
    }

    private enum Colour { Red, Blue }
    private class Flower { public Colour Colour; }
    private sealed class Rose : Flower { public Flower? Neighbour; }

    [Fact]
    public void Deserializer_accepts_only_types_related_to_the_requested_type()
    {
        var serializer = new JsonSerializer();
        var rose = new Rose { Neighbour = new() { Colour = Colour.Blue } };
        var flowers = serializer.ToBytes(new Dictionary<string, List<Flower>> { ["a"] = [rose] });
        var bed = serializer.FromBytes<Dictionary<string, List<Flower>>>(flowers)!;
        Assert.Equal(Colour.Blue, ((Rose)bed["a"][0]).Neighbour!.Colour);
        var colours = serializer.ToBytes(new List<Colour> { Colour.Blue });
        Assert.Equal([Colour.Blue], serializer.FromBytes<List<Colour>>(colours)!);
        Assert.ThrowsAny<Exception>(() => serializer.FromBytes<object>(serializer.ToBytes<object>(new Rose())));
    }

    [Fact]
    public void Endless_brackets_are_rejected() =>
        Assert.Null(KestryJson.JSONDecode(string.Concat(Enumerable.Repeat("[{\"a\":", 1_000_000))));

    [Theory]
    [InlineData("{\"$type\":\"System.IO.FileInfo, System.Private.CoreLib\",\"fileName\":\"x\"}")]
    [InlineData("{\"$type\":\"Kestry.Saving.SaveManager, Kestry\"}")]
    [InlineData("{\"$type\":\"System.Diagnostics.Process, System.Diagnostics.Process\"}")]
    [InlineData("{\"$type\":\"System.Collections.Generic.List`1[[System.IO.FileInfo, System.Private.CoreLib]], System.Private.CoreLib\",\"$values\":[]}")]
    public void JSON_cannot_create_arbitrary_types(string text)
    {
        var file = System.Text.Encoding.UTF8.GetBytes(text);
        Assert.ThrowsAny<Exception>(() => new JsonSerializer().FromBytes<object>(file));
    }
}
