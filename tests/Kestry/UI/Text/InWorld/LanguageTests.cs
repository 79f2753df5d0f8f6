using Kestry.Core;
using Kestry.Localization;
using Kestry.UI.Components.Text;

namespace Kestry.Tests.Touch.Lettering;

public sealed class LanguageTests
{
    [Fact]
    public void A_label_takes_other_letters_and_its_own_again()
    {
        using var play = new Play();
        Font usual = Font.Default, other = Resources.Load<Font>("Fonts/Hopround-Regular")!;
        var replacement = new LocalizedFont(other, [Locale.Parse("ja")]);
        typeof(LocalizedFont).GetProperty(nameof(LocalizedFont.Scale))!.SetValue(replacement, 2f);             // as content does
        var service = new LocalizationService([replacement]);
        CoreServices.Set<ILocalizationService>(service);

        var sign = Objects.New("Sign");
        sign.SetActive(false);
        var label = sign.Add<TextMesh>();
        (label.Font, label.CharacterSize) = (usual, 10);
        var text = sign.Add<LocalizedText>();
        text.DefaultText = "...";
        sign.Add<LocalizedFontText>();
        sign.SetActive(true);
        play.Step(2);
        Assert.Equal((usual, 10f, "..."), (label.Font, label.CharacterSize, label.Value));
        foreach (var language in (string[])["ja", "en", "ja"]) service.Locale = Locale.Parse(language);
        Assert.Equal((other, 20f), (label.Font, label.CharacterSize));
        service.Locale = Locale.Parse("en");
        Assert.Equal((usual, 10f), (label.Font, label.CharacterSize));
    }

    [Fact]
    public void A_sign_speaks_another_language_as_soon_as_it_is_chosen()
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
