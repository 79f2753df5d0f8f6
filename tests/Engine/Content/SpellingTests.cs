namespace Engine.Tests;

public sealed class SpellingTests
{
    [Theory]
    [InlineData("Lamp", "Door Lmap Clamps", "Lmap")]
    [InlineData("lamp", "Clamp Lamp", "Lamp")]
    [InlineData("Lamp", "Door Table", null)]
    [InlineData("Lamp", "Lamps Lamp", null)]                // no hint: the name exists, so something else must be wrong
    [InlineData("Flower", "Flowers Model Model/Flower", "Model/Flower")]
    [InlineData("Textures/Icon", "Textures/Dot Textures/Icons/Bee", null)]
    [InlineData("Texture/Icon", "Textures/Dot Textures/Icon", "Textures/Icon")]
    [InlineData("Pairs_Name", "Pairs_Home", null)]          // no hint: only the prefixes are the same
    [InlineData("Level3", "Level2", null)]                  // no hint: the numbers are different
    [InlineData("Waterfall1", "Waterfall2 Watrfall1", "Watrfall1")]
    [InlineData("GO_TO_SHPO", "GO_TO_SHOP GO_TO_HOME", "GO_TO_SHOP")]
    public void Hint_suggests_the_most_similar_name(string written, string known, string? meant) =>
        Assert.Equal(meant is null ? "" : $" (is \"{meant}\" meant?)", Spelling.Hint(written, known.Split(' ')));

    [Fact]
    public void Packaged_program_logs_no_spelling_suggestions()
    {
        using var play = new Play();
        AppContext.SetData("PackedFiles", "1");
        try
        {
            Assert.Equal("", Spelling.Hint("Lapms", ["Lamps"]));
            Spelling.WarnAboutUnread("Lamp.json", ["Brihgtness"], new HashSet<string> { "Brightness" });
            Assert.Empty(play.LogLines);
        }
        finally
        {
            AppContext.SetData("PackedFiles", null);
        }
    }
}
