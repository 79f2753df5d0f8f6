using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tests;

public sealed class VoiceVariantTests : IDisposable
{
    private readonly ContentFolder _folder = new();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    /// <summary>In a language that is not the one in which the names were given.</summary>
    [Theory, InlineData("VO_HELLO_EN", "FR", "VO_HELLO_FR"), InlineData("VO_EN_HELLO", "FR", "VO_FR_HELLO"), InlineData("VO_HELLO_EN_", "FR", "VO_HELLO_FR")]
    [InlineData("VO_HELLO_EN", "", "VO_HELLO"), InlineData("VO_EN_HELLO", "", "VO_HELLO"), InlineData("XX_HELLO_EN", "FR", "XX_HELLO_EN")]
    public void Another_language_takes_its_own_clip(string name, string key, string clip)
    {
        _folder.Write("test/Names.asset.json", $$"""{"type": "VoiceoverLocaleDefinitionAsset", "_variants": [{"CurrentKey": "EN", "IdentifierKeys": ["VO"], "NewKey": "{{key}}"}]}""");
        _folder.Write($"test/{name}.asset.json", """{"type": "AddressableVoiceoverLocaleVariant", "_voiceoverDefinitions": "Names"}""");
        var line = Resources.Load<AddressableVoiceoverLocaleVariant>(name)!;
        _ = line.AudioClip;
        Assert.Equal(clip, line.AudioClipName);
    }

    [Theory, InlineData("STAL", "VO_X_STAL_01"), InlineData("mare", "VO_X_MARE_01"), InlineData("FOAL", "VO_X_STAL_01")]
    public void A_line_comes_in_the_voice_of_who_says_it_if_that_voice_has_it(string voice, string said)
    {
        foreach (var name in (string[])["VO_X_STAL_01", "VO_X_MARE_01"]) _folder.Write($"test/{name}.asset.json", """{"type": "AddressableVoiceover"}""");
        _folder.Write("test/Lines.asset.json", """
            {"type": "RandomVoiceoverVariants", "_voiceovers": ["VO_X_STAL_01"], "_mainCollectionVariantId": "STAL", "_variantCollections": [{"VariantId": "MARE", "Voiceovers": ["VO_X_MARE_01"]}]}
            """);
        Assert.Equal(said, Resources.Load<RandomVoiceoverVariants>("Lines")!.GetNext(voice)!.ResourceName);
    }
}
