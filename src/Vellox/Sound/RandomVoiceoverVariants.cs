using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>The same lines in another voice.</summary>
[Known]
public sealed class VariantCollection
{
    [Authored] public string VariantId { get; set; } = "";
    [Authored] public List<VoiceoverResource?> Voiceovers { get; set; } = [];
}

/// <summary>Chooses a line at random, in the voice of whoever says it. Lines are named like "VO_HELLO_STAL_01", with the voice in the middle.</summary>
public sealed class RandomVoiceoverVariants : RandomVoiceover
{
    /// <summary>In whose voice the lines of the collection itself are.</summary>
    [Authored] private string _mainCollectionVariantId = "";
    [Authored] private List<VariantCollection> _variantCollections = [];
    /// <summary>What each of its lines is about, in their order.</summary>
    [Authored] private Texture?[] _pictures = [];

    /// <summary>Of the line that was chosen last.</summary>
    public Texture? Picture => _pictures.ElementAtOrDefault(Voiceovers.IndexOf(Current));

    /// <summary>Where that voice lacks the line, it comes in the usual one.</summary>
    public VoiceoverResource? GetNext(string variantId)
    {
        var usual = GetNextVoiceover();
        if (usual is null || variantId == _mainCollectionVariantId) return usual;
        var wanted = usual.ResourceName.Replace($"_{_mainCollectionVariantId}_", $"_{variantId}_");
        var voices = _variantCollections.Find(collection => collection.VariantId.Equals(variantId, StringComparison.OrdinalIgnoreCase));
        return voices?.Voiceovers.Find(voiceover => wanted.Equals(voiceover?.ResourceName, StringComparison.OrdinalIgnoreCase)) ?? usual;
    }
}
