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

/// <summary>Plays a sound when the player changes to this character and it appears beside the previous one.</summary>
public sealed class CharacterAudioReaction : Component
{
    [Authored] private AudioClip? _characterPoofInClip = null;

    public void PlayCharacterPoofIn() =>
        CoreServices.Get<IAudioService>()?.PlaySFX(_characterPoofInClip, isStageSFX: false);
}

/// <summary>Turns a character towards a goal that it cannot reach, and lets it shake its mane.</summary>
public sealed class UnreachableReaction : Component
{
    private const float TurnSpeed = 400;                    // degrees per second
    // Metres; a character shakes its mane if it can't reach its goal, but not if it has walked further than this.
    private const float MinWalkDistance = 0.2f;

    [Authored] private AudioClip? _sound = null;
    [Authored] private Navigator? _agent = null;

    private Vector3 _startPosition;
    private Vector3? _goal;

    protected override void OnFieldsRestored() => _agent ??= Get<Navigator>();
    protected override void OnDisabled() => _goal = null;

    /// <summary>
    /// Call this when the character has been sent to a goal. If it does not start to walk, it turns towards the goal
    /// and shakes its mane.
    /// </summary>
    /// <remarks>
    /// Only an attempt to walk shows whether the goal can be reached: another character or a fence may block the path.
    /// </remarks>
    /// <param name="startPosition">Position of the character before it was sent to the goal.</param>
    public void Watch(Vector3 startPosition, Vector3 goal) => (_startPosition, _goal) = (startPosition, goal);

    protected override void Update()
    {
        if (_goal is not { } goal || _agent == null) return;
        if (!_agent.Enabled || Vector3.Distance(Transform.Position, _startPosition) > MinWalkDistance) _goal = null;
        if (_goal is null || _agent.HasPath || _agent.Velocity != Vector3.Zero) return;
        if (_agent.TurnTo(goal, TurnSpeed * Clock.Delta)) return;
        _goal = null;
        Get<CharacterAnimator>()?.MainAnimator?.PlayGesture(IdleGesture.ShakeMane);
        CoreServices.Get<IAudioService>()?.PlaySFX(_sound, isStageSFX: true);
    }
}
