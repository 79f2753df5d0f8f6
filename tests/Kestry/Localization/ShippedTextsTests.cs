using Kestry.Localization;

namespace Kestry.Tests.Localization;

/// <summary>The game's own configuration, texts and fonts.</summary>
public sealed class ShippedTextsTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void LocalizedFont_replaces_other_fonts_only_in_its_own_languages()
    {
        Font hopround = Font.Default, other = Resources.Load<Font>("Fonts/Hopround-Regular")!;
        var service = new LocalizationService([new LocalizedFont(other, [Locale.Parse("ja"), null])]);
        Assert.Same(other, service.GetFont(Locale.Parse("ja-JP")!, hopround)?.Font);
        Assert.Null(service.GetFont(Locale.Parse("en")!, hopround));
    }

    /// <summary>Without a no-break space, a French question mark may end up alone in the next line.</summary>
    [Fact]
    public void Game_texts_use_typographic_quotes_and_French_spacing()
    {
        var provider = new JsonContentProvider();
        foreach (var locale in new LocalizationService([]).SupportedLocales!)
            Assert.All(provider.GetStrings(locale!).Values, text => Assert.DoesNotMatch(locale!.ID == "fr" ? "['\"]| [?!:;»]|« " : "['\"]", text));
    }
}
