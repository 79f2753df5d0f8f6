using Kestry.Core;
using Kestry.Localization;
using Kestry.UI.Components.Text;

namespace Kestry.Tests.Touch.Text;

public sealed class LanguageTests
{
    [Fact]
    public void LocalizedFontText_changes_font_and_size_with_the_language()
    {
        using var play = new Play();
        Font defaultFont = Font.Default, japaneseFont = Resources.Load<Font>("Fonts/Hopround-Regular")!;
        var replacement = new LocalizedFont(japaneseFont, [Locale.Parse("ja")]);
        // Normally, content sets the scale.
        typeof(LocalizedFont).GetProperty(nameof(LocalizedFont.Scale))!.SetValue(replacement, 2f);
        var service = new LocalizationService([replacement]);
        CoreServices.Set<ILocalizationService>(service);

        var sign = Objects.New("Sign");
        sign.SetActive(false);
        var label = sign.Add<TextMesh>();
        (label.Font, label.CharacterSize) = (defaultFont, 10);
        var text = sign.Add<LocalizedText>();
        text.DefaultText = "...";
        var fontText = sign.Add<LocalizedFontText>();
        sign.SetActive(true);
        play.Step(2);
        Assert.Equal((defaultFont, 10f, "..."), (label.Font, label.CharacterSize, label.Value));
        foreach (var language in (string[])["ja", "en", "ja"]) service.Locale = Locale.Parse(language);
        Assert.Equal((japaneseFont, 20f), (label.Font, label.CharacterSize));
        service.Locale = Locale.Parse("en");
        Assert.Equal((defaultFont, 10f), (label.Font, label.CharacterSize));

        service.Locale = Locale.Parse("ja");
        fontText.SetCharacterSize(15);
        fontText.ForceRefresh();
        Assert.Equal(30, label.CharacterSize);
        service.Locale = Locale.Parse("en");
        Assert.Equal(15, label.CharacterSize);
    }

    [Fact]
    public void LocalizedText_changes_with_the_language()
    {
        using var play = new Play();
        var service = new LocalizationService([]) { Locale = Locale.Parse("en") };
        CoreServices.Set<ILocalizationService>(service);
        var label = Objects.New("Sign").Add<TextMesh>();
        label.Object.Add<LocalizedText>().LocalizedKey = "SETTINGS_CREDITS_LABEL";
        play.Step(2);
        Assert.Equal("Credits", label.Value);
        service.Locale = Locale.Parse("de");
        Assert.Equal("Mitwirkende", label.Value);
    }
}
