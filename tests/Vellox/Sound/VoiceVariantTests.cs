using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tests;

public sealed class VoiceVariantTests : IDisposable
{
    private readonly TestContent _folder = new();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    /// <summary>The clips are named for English, but the test uses another language.</summary>
    [Theory, InlineData("VO_HELLO_EN", "FR", "VO_HELLO_FR"), InlineData("VO_EN_HELLO", "FR", "VO_FR_HELLO"), InlineData("VO_HELLO_EN_", "FR", "VO_HELLO_FR")]
    [InlineData("VO_HELLO_EN", "", "VO_HELLO"), InlineData("VO_EN_HELLO", "", "VO_HELLO"), InlineData("XX_HELLO_EN", "FR", "XX_HELLO_EN")]
    public void Language_code_in_a_clip_name_is_replaced_for_other_languages(
        string name, string newKey, string expectedClip)
    {
        _folder.Write("test/Names.asset.json", $$"""{"type": "VoiceoverLocaleDefinitionAsset", "_variants": [{"CurrentKey": "EN", "IdentifierKeys": ["VO"], "NewKey": "{{newKey}}"}]}""");
        _folder.Write($"test/{name}.asset.json", """{"type": "AddressableVoiceoverLocaleVariant", "_voiceoverDefinitions": "Names"}""");
        var voiceover = Resources.Load<AddressableVoiceoverLocaleVariant>(name)!;
        _ = voiceover.AudioClip;
        Assert.Equal(expectedClip, voiceover.AudioClipName);
    }

    [Theory, InlineData("STAL", "VO_X_STAL_01"), InlineData("mare", "VO_X_MARE_01"), InlineData("FOAL", "VO_X_STAL_01")]
    public void Voiceover_uses_the_requested_voice_if_it_was_recorded(string voice, string expected)
    {
        foreach (var name in (string[])["VO_X_STAL_01", "VO_X_MARE_01"]) _folder.Write($"test/{name}.asset.json", """{"type": "AddressableVoiceover"}""");
        _folder.Write("test/Lines.asset.json", """
            {"type": "RandomVoiceoverVariants", "_voiceovers": ["VO_X_STAL_01"], "_mainCollectionVariantId": "STAL", "_variantCollections": [{"VariantId": "MARE", "Voiceovers": ["VO_X_MARE_01"]}]}
            """);
        Assert.Equal(expected, Resources.Load<RandomVoiceoverVariants>("Lines")!.GetNext(voice)!.ResourceName);
    }
}
