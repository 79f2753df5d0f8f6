using Kestry.Vellox.Rendering;

namespace Kestry.Vellox.Props;

/// <summary>Whoever looks through it is seen at the other end: a great eye that comes and goes, in time with how the friend moves.</summary>
public sealed class TelescopeProp : CharacterPropFurniture
{
    private const string LookingStateName = "Telescope";
    private const float FadeInDelay = 0.3f;

    [Authored] private SceneObject? _fadingObjectsParent = null;
    [Authored] private Clip? _characterTelescopeAnimation = null;
    /// <summary>Seconds before the end of that clip at which the eye goes.</summary>
    [Authored] private float _animationOutTime = 0.3f;
    [Authored] private float _fadeDuration = 0.4f;

    private readonly List<Material> _eyeMaterials = [];
    private TaskHandle? _looking;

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

    /// <summary>Copies of its own: another telescope has eyes of the same kind.</summary>
    private void GatherMaterials()
    {
        if (_fadingObjectsParent == null) return;
        foreach (var renderer in _fadingObjectsParent.AllInChildren<MeshRenderer>(inactive: true))
        {
            if (renderer.Material is not { } own) continue;
            RendererFader.SetTransparent(own, true);
            _eyeMaterials.Add(own);
        }
    }

    /// <summary>Where two look through it, the eye is that of whoever came last.</summary>
    private void ShowEyeBlink(FurniturePlacementAnimatedProp character)
    {
        _looking?.Stop();
        _looking = StartTask(Look(character));
    }

    private void HideEyeBlink(FurniturePlacementAnimatedProp character) => HideEyeBlink(immediate: false);

    private void HideEyeBlink(bool immediate)
    {
        _looking?.Stop();
        Fade(0, immediate ? 0 : _fadeDuration);
    }

    private IEnumerator Look(FurniturePlacementAnimatedProp character)
    {
        float left = ClipLength - _fadeDuration;
        if (character.IsStateName(LookingStateName, 0))
        {
            left = character.GetCurrentStateRemainingTime(0, 0);
            Fade(1, _fadeDuration);
        }
        else
        {
            TriggerAnimation(character);
            Fade(1, _fadeDuration, FadeInDelay);
        }
        for (; ; left = ClipLength)
        {
            yield return Wait.Seconds(left - _animationOutTime);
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
