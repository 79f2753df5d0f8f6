using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Characters;

/// <summary>The glow under a character.</summary>
public sealed class CharacterHighlighter : Component
{
    [Authored] private Renderer? _highlighterRenderer = null;

    public void Show() => SetVisible(true);
    public void Hide() => SetVisible(false);

    private void SetVisible(bool isVisible)
    {
        if (_highlighterRenderer != null) _highlighterRenderer.Enabled = isVisible;
    }
}

public sealed class CharacterAudioReaction : Component
{
    [Authored] private AudioClip? _characterPoofInClip = null;

    public void PlayCharacterPoofIn() => CoreServices.Get<IAudioService>()?.PlaySFX(_characterPoofInClip, isStageSFX: false);
}
