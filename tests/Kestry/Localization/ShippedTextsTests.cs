using Kestry.Localization;

namespace Kestry.Tests.Localization;

/// <summary>The game's own documents, texts and letters.</summary>
public sealed class ShippedTextsTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    [Fact]
    public void Fonts_stand_in_where_a_language_needs_them()
    {
        Font hopround = Font.Default, other = Resources.Load<Font>("Fonts/Hopround-Regular")!;
        var service = new LocalizationService([new LocalizedFont(other, [Locale.Parse("ja"), null])]);
        Assert.Same(other, service.GetFont(Locale.Parse("ja-JP")!, hopround)?.Font);
        Assert.Null(service.GetFont(Locale.Parse("en")!, hopround));
    }

    [Fact]
    public void Every_shipped_language_has_every_text()
    {
        var provider = new JsonContentProvider();
        var service = new LocalizationService([]);
        var english = provider.GetStrings(Locale.Parse("en")!).Keys.Order().ToArray();
        Assert.NotEmpty(english);
        Assert.All(service.SupportedLocales!, locale => Assert.Equal(english, provider.GetStrings(locale!).Keys.Order()));
        Assert.Equal(["en", "fr", "es", "de", "pt-BR", "ja"], service.SupportedLocales!.Select(locale => locale!.ID));
    }
}
