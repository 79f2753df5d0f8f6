using Kestry.Vellox.Rendering;

namespace Kestry.Vellox.Props;

/// <summary>
/// A telescope. While a character looks through it, a great eye can be seen at the other end. The eye appears and
/// disappears in time with the character's animation.
/// </summary>
public sealed class TelescopeProp : CharacterPropFurniture
{
    private const string LookingStateName = "Telescope";
    private const float FadeInDelay = 0.3f;

    [Authored] private SceneObject? _fadingObjectsParent = null;
    [Authored] private Clip? _characterTelescopeAnimation = null;
    /// <summary>
    /// The huge eye in the telescope fades out this many seconds before the end of
    /// <see cref="_characterTelescopeAnimation"/>.
    /// </summary>
    [Authored] private float _animationOutTime = 0.3f;
    [Authored] private float _fadeDuration = 0.4f;

    private readonly List<Material> _eyeMaterials = [];
    private TaskHandle? _blinkTask;

    private float ClipLength => _characterTelescopeAnimation?.Length ?? 0;

    protected override void OnWake()
    {
        OnCharacterAttached += ShowEyeBlink;
        OnCharacterDetached += HideEyeBlink;
        GatherMaterials();
        HideEyeBlink(immediate: true);
        base.OnWake();
    }

    protected override void OnDestroyed()
    {
        OnCharacterAttached -= ShowEyeBlink;
        OnCharacterDetached -= HideEyeBlink;
        foreach (var material in _eyeMaterials) Tweens.Kill(material);
    }

    /// <summary>
    /// Collects this telescope's own copies of the materials, so that fading them does not affect other telescopes.
    /// </summary>
    private void GatherMaterials()
    {
        if (_fadingObjectsParent == null) return;
        foreach (var renderer in _fadingObjectsParent.AllInChildren<MeshRenderer>(inactive: true))
        {
            if (renderer.Material is not { } material) continue;
            RendererFader.SetTransparent(material, true);
            _eyeMaterials.Add(material);
        }
    }

    /// <summary>Shows the huge eye in the telescope, in time with the animation of this character.</summary>
    /// <remarks>
    /// If two characters look through the telescope, the eye follows the animation of the one that sat down last.
    /// </remarks>
    private void ShowEyeBlink(FurniturePlacementAnimatedProp character)
    {
        _blinkTask?.Stop();
        _blinkTask = StartTask(Blink(character));
    }

    private void HideEyeBlink(FurniturePlacementAnimatedProp character) => HideEyeBlink(immediate: false);

    private void HideEyeBlink(bool immediate)
    {
        _blinkTask?.Stop();
        Fade(0, immediate ? 0 : _fadeDuration);
    }

    private IEnumerator Blink(FurniturePlacementAnimatedProp character)
    {
        float remaining = ClipLength - _fadeDuration;
        if (character.IsStateName(LookingStateName, 0))
        {
            remaining = character.GetCurrentStateRemainingTime(0, 0);
            Fade(1, _fadeDuration);
        }
        else
        {
            TriggerAnimation(character);
            Fade(1, _fadeDuration, FadeInDelay);
        }
        for (; ; remaining = ClipLength)
        {
            yield return Wait.Seconds(remaining - _animationOutTime);
            Fade(0, _fadeDuration);
            yield return Wait.Seconds(_animationOutTime);
            Fade(1, _fadeDuration, FadeInDelay);
        }
    }

    private void Fade(float alpha, float seconds, float delay = 0)
    {
        foreach (var material in _eyeMaterials)
        {
            Tweens.Kill(material);
            if (seconds > 0) material.FadeTo(alpha, seconds).Delay(delay);
            else material.Color = material.Color.WithAlpha(alpha);
        }
    }
}
