using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>Replaces one part of a clip name in all languages except the default one.</summary>
/// <remarks>For example, replaces "EN" with "FR".</remarks>
[Known]
public sealed class KeyVariant
{
    [Authored] public string CurrentKey { get; set; } = "";
    /// <summary>The clip name is only changed for voiceovers whose asset name contains all of these texts.</summary>
    [Authored] public List<string> IdentifierKeys { get; set; } = [];
    /// <summary>The text that replaces <see cref="CurrentKey"/> in the clip name.</summary>
    /// <remarks>If empty, <see cref="CurrentKey"/> is removed from the name.</remarks>
    [Authored] public string NewKey { get; set; } = "";

    internal string Apply(string assetName, string clipName)
    {
        if (!IdentifierKeys.TrueForAll(key => assetName.Contains(key, StringComparison.Ordinal))) return clipName;
        var pattern = "_" + CurrentKey;
        var replacement = NewKey.Length == 0 ? "" : "_" + NewKey;
        if (!assetName.EndsWith(pattern, StringComparison.Ordinal))
            (pattern, replacement) = (pattern + "_", replacement + "_");
        var renamed = clipName.Replace(pattern, replacement);
        return renamed.EndsWith('_') ? renamed[..^1] : renamed;
    }
}

public sealed class VoiceoverLocaleDefinitionAsset : SettingsAsset
{
    [Authored] private string _defaultLocaleID = "en";
    [Authored] private List<KeyVariant> _variants = [];

    public string DefaultLocaleID => _defaultLocaleID;
    public List<KeyVariant> Variants => _variants;
}

/// <summary>A voiceover whose clip has a different name in languages other than the default one.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AddressableVoiceoverLocaleVariant : AddressableVoiceover
{
    [Authored] private VoiceoverLocaleDefinitionAsset? _voiceoverDefinitions = null;

    protected override AudioClip? GetAudioClip()
    {
        if (_voiceoverDefinitions is { } definitions && _isLocalized && _audioClipName.Length == 0)
        {
            var locale = _localeID.Length > 0 ? _localeID : ActiveLocaleID;
            if (locale != definitions.DefaultLocaleID)
            {
                _audioClipName = definitions.Variants.Aggregate(
                    ResourceName,
                    (name, variant) => variant.Apply(ResourceName, name));
            }
        }
        return base.GetAudioClip();
    }
}
