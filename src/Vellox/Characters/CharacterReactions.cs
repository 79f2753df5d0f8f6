using Kestry.Characters;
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

/// <summary>Sent where no way leads, a character turns there and shakes its ears.</summary>
public sealed class UnreachableReaction : Component
{
    private const float Turn = 400;                         // degrees a second
    private const float Stride = 0.2f;                      // whoever went further was on the way

    [Authored] private AudioClip? _sound = null;
    [Authored] private Navigator? _agent = null;

    private Vector3 _from;
    private Vector3? _towards;

    protected override void OnFieldsRestored() => _agent ??= Get<Navigator>();
    protected override void OnDisabled() => _towards = null;

    /// <summary>Somebody may stand at the goal, or a fence before it: only the walk itself shows whether it leads anywhere.</summary>
    /// <param name="from">Where the character stood before.</param>
    public void Watch(Vector3 from, Vector3 towards) => (_from, _towards) = (from, towards);

    protected override void Update()
    {
        if (_towards is not { } towards || _agent == null) return;
        if (!_agent.Enabled || Vector3.Distance(Transform.Position, _from) > Stride) _towards = null;
        if (_towards is null || _agent.HasPath || _agent.Velocity != Vector3.Zero || _agent.TurnTo(towards, Turn * Clock.Delta)) return;
        _towards = null;
        Get<CharacterAnimator>()?.MainAnimator?.PlayGesture(IdleGesture.ShakeMane);
        CoreServices.Get<IAudioService>()?.PlaySFX(_sound, isStageSFX: true);
    }
}
