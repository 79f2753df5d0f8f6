using Kestry.Configurations;
using Kestry.Metadata;
using Kestry.Serialization.Json;

namespace Kestry.Tests;

public sealed class JsonFileTests
{
    private static JsonFile Read(string text)
    {
        var document = Resources.Create<JsonFile>();
        document.ParseFromString(text);
        return document;
    }

    [Fact]
    public void Store_specific_configuration_takes_precedence_over_the_default()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Configs/Audio.json", """{"volume": 1}""");
        content.Write("a/Configs/Audio_GooglePlay.json", """{"volume": 2}""");
        content.Write("a/Configs/Shop.json", "{}");
        Assert.Equal("Configs/Audio_GooglePlay", JsonFile.DefaultPathWithKey("Audio", true));
        Assert.Equal("Configs/Audio", JsonFile.DefaultPathWithKey("Audio", false));
        Assert.Equal("Configs/Shop", JsonFile.DefaultPathWithKey("Shop", true));
        Assert.Null(JsonFile.DefaultPathWithKey("None", true));
        var document = Resources.Create<JsonFile>();
        document.Initialize("Configs/Audio_GooglePlay");
        Assert.Equal(("Audio", 2), (document.FileKey, document.GetIntValue("volume", 0)));

        content.Write("a/ProjectNaming/UniqueProjectIdentifier.asset.json", """{"type": "UniqueProjectIdentifier", "_uniqueIdentifier": "bay"}""");
        Assert.Equal("Configs/Audio", JsonFile.DefaultPathWithKey("Audio", true));
    }

    [Fact]
    public void Configuration_files_with_the_same_path_are_merged_without_replacing_values()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("a/Configs/Shop.json", """{"Prices": {"Hat": 3}, "Open": ["Monday"], "Owner": "Ada"}""");
        content.Write("b/Configs/Shop.json", """{"Prices": {"Cap": 2, "Hat": 9}, "Open": ["Friday"], "Owner": "Bo", "Bell": true}""");
        content.Write("c/Configs/Shop.json", """{"Prices": """);
        var shop = Resources.Create<JsonFile>();
        shop.Initialize("Configs/Shop");
        Assert.True(shop.IsEqualByValue(Read("""{"Prices": {"Hat": 3, "Cap": 2}, "Open": ["Monday", "Friday"], "Owner": "Ada", "Bell": true}""")));
        const string ending = "\" is in both a/Configs/Shop.json and b/Configs/Shop.json; the value in a/Configs/Shop.json is used";
        var warnings = play.LogLines.Where(static line => line.EndsWith(ending, StringComparison.Ordinal));
        Assert.Equal(["Prices.Hat", "Owner"], warnings.Select(static line => line.Split('"')[1]));
        Assert.Contains(play.LogLines, static line => line.StartsWith("\"c/Configs/Shop.json\": line 1 is invalid", StringComparison.Ordinal));
    }

    [Fact]
    public void Value_getters_return_the_default_only_for_missing_keys()
    {
        using var play = new Play();
        var document = Read("""{"n": 2.9, "s": null, "vast": 1e20, "b": true}""");
        Assert.Equal((2, 2.9f), (document.GetIntValue("n", 0), document.GetFloatValue("n", 0)));
        Assert.Equal((int.MaxValue, 7), (document.GetIntValue("vast", 0), document.GetIntValue("x", 7)));
        Assert.True(document.GetBoolValue("b", false));
        Assert.Null(document.GetStringValue("s", "usual"));
        Assert.ThrowsAny<Exception>(() => document.GetBoolValue("n", false));
        Assert.Empty(Read("[1]").GetAllKeys());
        Assert.Equal(("", "{}"), (Resources.Create<JsonFile>().ToJson(), Read("{}").ToJson()));
    }

    [Theory]
    [InlineData("&#60;&#x3C;", "<<"), InlineData("&#60 &#62;", "&#60 >"), InlineData("&#xyz;&#;a", "&#xyz;&#;a"), InlineData("a&#65;b", "aAb")]
    public void Numeric_character_references_in_texts_are_decoded(string text, string expected)
    {
        using var play = new Play();
        Assert.Equal(expected, Read($$"""{"t": "{{text}}"}""").GetStringValue("t", ""));
    }

    [Theory]
    [InlineData("Shop.Items[1].Price", 5, """{"Shop":{"Items":[{"Price":1}, {"Price":5}]}, "Tags":["a"]}""")]
    [InlineData("Shop.Items.Price", "7", """{"Shop":{"Items":[{"Price":7}, {"Price":7}]}, "Tags":["a"]}""")]
    [InlineData("Tags", "b,c", """{"Shop":{"Items":[{"Price":1}, {"Price":2}]}, "Tags":["b", "c"]}""")]
    [InlineData("Tags[0]", "z", """{"Shop":{"Items":[{"Price":1}, {"Price":2}]}, "Tags":["z"]}""")]
    [InlineData("Shop.Items[9].Price", 5, """{"Shop":{"Items":[{"Price":1}, {"Price":2}]}, "Tags":["a"]}""")]
    [InlineData("Shop.Items[0].Price", "dear", """{"Shop":{"Items":[{"Price":1}, {"Price":2}]}, "Tags":["a"]}""")]
    public void SetNestedValue_changes_only_existing_values_and_keeps_their_types(
        string path, object value, string expected)
    {
        var table = """{"Shop": {"Items": [{"Price": 1}, {"Price": 2}]}, "Tags": ["a"]}""".HashtableFromJson();
        JsonFile.SetNestedValue(path, table, value);
        Assert.Equal(expected, table.ToJson(sortKeysAlphabetically: true));
    }

    [Theory, InlineData("1.2.3-dev", "1.2.3-dev"), InlineData("release_2.3.1", "2.3.1"), InlineData("release_5", "5.0"), InlineData("none", "0.0"), InlineData("7", "0.0")]
    public void SerializableVersion_is_parsed_from_a_release_name(string name, string version) =>
        Assert.Equal(version, SerializableVersion.Parse(name));
}
