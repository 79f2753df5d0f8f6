using Kestry.Colors;
using Kestry.Extensions;
using Kestry.Patterns.GameEvents;

namespace Kestry.Tests;

public sealed class ValueTests
{
    private enum Size { Small = 5, Large = 9, Odd = -1 }

    /// <summary>Remote configurations and save files are read with this method, so its rules must not change.</summary>
    [Fact]
    public void GetValue_converts_to_the_requested_type_or_returns_the_default()
    {
        var table = new Hashtable
        {
            ["low"] = 2.5, ["high"] = 3.5, ["text"] = "12", ["word"] = "abc", ["true"] = "TRUE", ["none"] = null, ["vast"] = 1e12,
            ["place"] = 1.0, ["far"] = 5.0, ["name"] = "Small", ["list"] = new ArrayList { "a", "b" },
            ["levels"] = new ArrayList { 1.0, "2" }, ["prices"] = new Hashtable { ["cake"] = 3.0 }
        };
        Assert.Equal([2, 4, 12, -7, -7, -7, -7], ((string[])["low", "high", "text", "word", "vast", "none", "absent"]).Select(key => table.GetValue(key, -7)));
        Assert.Equal([true, true, false], ((string[])["low", "true", "word"]).Select(key => table.GetValue(key, false)));
        Assert.Equal(["2.5", null, "usual"], ((string[])["low", "none", "absent"]).Select(key => table.GetValue<string>(key, "usual")));
        var tables = ((object[])[2.5, 1e300, "1e300"]).Select(number => new Hashtable { ["it"] = number });
        Assert.Equal([2.5f, 7, 7], tables.Select(static numbers => numbers.GetValue("it", 7f)));
        Assert.Equal(
            [Size.Large, Size.Odd, Size.Small],
            ((string[])["place", "far", "name"]).Select(key => table.GetValue(key, Size.Odd)));
        Assert.Equal([[1, 2], [7]], ((string[])["levels", "list"]).Select(key => table.GetValue<IReadOnlyList<int>>(key, [7])));
        Assert.Equal(("b", 3), (table.GetValue<string[]>("list")![1], table.GetValue<Dictionary<string, int>>("prices")!["cake"]));
        Assert.Equal(["a", "b"], table.GetArray<string>("list")!);
        Assert.Throws<InvalidCastException>(() => table.GetArray<int>("list"));
    }

    [Theory, InlineData("hello wORLD", ' ', "Hello World"), InlineData("", ' ', null), InlineData("zh-hANT", '-', "Zh-Hant"), InlineData("1st", ' ', "1st")]
    public void Title_case_starts_each_word_with_a_capital_letter(string text, char delimiter, string? title) =>
        Assert.Equal(title, text.ToTitleCaseInvariant(delimiter));

    [Theory]
    [InlineData("FF0000", 0.5f, "800000", "FF8080"), InlineData("808080", 0.25f, "606060", "A0A0A0"), InlineData("3366CC", 0, "3366CC", "3366CC"), InlineData("3366CC", 1, "000000", "FFFFFF")]
    public void Darkening_and_lightening_a_colour_keeps_its_hue(
        string color, float amount, string darker, string lighter)
    {
        Assert.True(Color.TryParse(color, out var original));
        Assert.Equal((darker, lighter), (Hex(original.Darken(amount)), Hex(original.Lighten(amount))));
        Assert.Equal(darker, Hex(((Color32)original).Darken(amount)));

        static string Hex(Color32 c) => $"{c.R:X2}{c.G:X2}{c.B:X2}";
    }

    [Fact]
    public void Unix_times_and_months_are_whole_numbers()
    {
        Assert.Equal(1, new DateTime(1970, 1, 1, 0, 0, 1, 999).ToUnixTime());
        Assert.Equal(new DateTime(1970, 1, 1, 0, 0, 1, 500), DateTimeExtensions.FromUnixTimeInMilliseconds(1500));
        Assert.Equal([0, 1, 11], ((int[])[30, 31, 365]).Select(days => TimeSpan.FromDays(days).GetTotalMonths()));
    }

    [Fact]
    public void GameEvent_is_found_by_name_even_if_its_class_was_never_used()
    {
        Assert.Equal("OnGameEventExample1", ((GameEvent)"OnGameEventExample1").Value);
        Assert.Equal("Value: ongameeventexample1", Assert.Throws<InvalidCastException>(() => (GameEvent)"ongameeventexample1").Message);
    }
}
