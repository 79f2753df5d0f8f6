using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>The voiceovers of a <see cref="RandomVoiceoverVariants"/>, recorded in another voice.</summary>
[Known]
public sealed class VariantCollection
{
    [Authored] public string VariantId { get; set; } = "";
    [Authored] public List<VoiceoverResource?> Voiceovers { get; set; } = [];
}

/// <summary>Picks random voiceovers in the voice of the speaker.</summary>
/// <remarks>Their names contain the ID of the voice, such as "STAL" in "VO_HELLO_STAL_01".</remarks>
public sealed class RandomVoiceoverVariants : RandomVoiceover
{
    /// <summary>
    /// ID of the main voice, which speaks the voiceovers that are listed directly in this asset.
    /// <see cref="_variantCollections"/> contains the same voiceovers in other voices.
    /// </summary>
    [Authored] private string _mainCollectionVariantId = "";
    [Authored] private List<VariantCollection> _variantCollections = [];
    /// <summary>For each voiceover, in the same order, an image of what it is about.</summary>
    [Authored] private Texture?[] _pictures = [];

    /// <summary>The image for the voiceover that was picked last. Null if it has none.</summary>
    public Texture? TopicImage => _pictures.ElementAtOrDefault(Voiceovers.IndexOf(Current));

    /// <summary>Picks the next voiceover, and returns its recording in the given voice.</summary>
    /// <remarks>If there is none, returns the one in the main voice.</remarks>
    public VoiceoverResource? GetNext(string variantId)
    {
        var picked = GetNextVoiceover();
        if (picked is null || variantId == _mainCollectionVariantId) return picked;
        var variantName = picked.ResourceName.Replace($"_{_mainCollectionVariantId}_", $"_{variantId}_");
        var variants = _variantCollections.Find(collection =>
            collection.VariantId.Equals(variantId, StringComparison.OrdinalIgnoreCase));
        var variant = variants?.Voiceovers.Find(voiceover =>
            variantName.Equals(voiceover?.ResourceName, StringComparison.OrdinalIgnoreCase));
        return variant ?? picked;
    }
}
