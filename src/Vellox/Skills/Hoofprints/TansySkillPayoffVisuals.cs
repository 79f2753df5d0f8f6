using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.WorldMap;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

/// <summary>
/// An animation in front of the whole stage: two halves of a vase become one, and the NPC that broke it says thanks to
/// the character that repaired it.
/// </summary>
/// <remarks>The animation starts each time this object is activated.</remarks>
public sealed class TansySkillPayoffVisuals : Component
{
    private const float BodyHeight = 1.6f, RiseDuration = 0.5f;               // metres, seconds

    private static readonly int s_whiteRatioPropertyID = Material.PropertyId("_WhiteRatio");
    private static readonly int s_mainTexPropertyID = Material.PropertyId("_MainTex");
    private static readonly int s_alphaScalePropertyID = Material.PropertyId("_AlphaScale");

    [Authored] private MeshRenderer? _fullVase = null;
    /// <summary>
    /// The halves and the full vase share their materials, so it is enough to change those of the left half.
    /// </summary>
    [Authored] private MeshRenderer? _leftVaseHalf = null, _rightVaseHalf = null;
    [Authored] private MeshRenderer? _fadeBackground = null, _vaseGlow = null;
    [Authored] private float _fadeBackgroundBaseAlpha = 0;
    [Authored] private ParticleSystem? _starBurstParticleSystem = null, _dotBurstParticleSystem = null;
    /// <summary>
    /// X coordinates of the halves of the vase. The right half slides from the first value to the second one. The left
    /// half slides from the negative first value to 0.
    /// </summary>
    [Authored] private float _vaseInitialX = 0, _vaseRightEndX = 0;
    /// <summary>Start times, counted from the beginning of the animation, and durations. All in seconds.</summary>
    [Authored] private float _initialFadeDuration = 1, _vaseSlideStart = 1, _vaseSlideDuration = 1, _vaseGlowDuration = 0.5f, _vaseGlowDownStart = 1.5f, _vaseGlowDownDuration = 0.25f;
    [Authored] private float _vaseGlowAlphaScaleMax = 3;
    [Authored] private float _endFadeStart = 4.5f, _endFadeDuration = 1;
    [Authored] private AudioClip? _vaseFixSFX = null, _vaseShineSFX = null;
    /// <summary>Where the NPC and the character that helped rise into view when the vase is repaired.</summary>
    [Authored] private Transform? _ownerSpot = null, _helperSpot = null;
    [Authored] private VoiceoverResource? _mareThanks = null, _stallionThanks = null;

    private readonly List<IUIElement> _hiddenControls = [];
    private Sequence? _payoffSequence;
    private SceneObject? _owner, _helper;
    private VoiceoverResource? _thanks;

    public event Action? SequenceCompleted;

    protected override void OnEnabled()
    {
        ShowHalves();
        _payoffSequence = Build();
    }

    protected override void OnDisabled()
    {
        _payoffSequence?.Kill();
        _payoffSequence = null;
        RemoveBodies();
        ShowControls();
    }

    private void ShowHalves()
    {
        ShowWhole(false);
        PutAt(_leftVaseHalf, -_vaseInitialX);
        PutAt(_rightVaseHalf, _vaseInitialX);
        SetBackgroundAlpha(0);
        SetVaseAlpha(0);
        SetVaseGlow(0);
        SetGlowAlphaScale(0);

        static void PutAt(Component? half, float x) =>
            half?.Transform.Position = half.Transform.Position with { X = x };
    }

    private void ShowWhole(bool isWhole)
    {
        _fullVase?.Object.SetActive(isWhole);
        _leftVaseHalf?.Object.SetActive(!isWhole);
        _rightVaseHalf?.Object.SetActive(!isWhole);
        _starBurstParticleSystem?.Object.SetActive(isWhole);
        _dotBurstParticleSystem?.Object.SetActive(isWhole);
    }

    private Sequence Build()
    {
        float repairTime = _vaseSlideStart + _vaseSlideDuration;
        var sequence = new Sequence();
        sequence.InsertCallback(0, HideControls);
        sequence.Insert(0, Tweens.Value(0, _fadeBackgroundBaseAlpha, _initialFadeDuration, SetBackgroundAlpha));
        sequence.Insert(0, Tweens.Value(0, 1, _initialFadeDuration, SetVaseAlpha));

        sequence.InsertCallback(_vaseSlideStart, () => PlaySound(_vaseFixSFX));
        if (_leftVaseHalf != null)
            sequence.Insert(_vaseSlideStart, _leftVaseHalf.Transform.MoveTo(0, 0, _vaseSlideDuration));
        if (_rightVaseHalf != null)
            sequence.Insert(_vaseSlideStart, _rightVaseHalf.Transform.MoveTo(0, _vaseRightEndX, _vaseSlideDuration));

        sequence.Insert(repairTime, Tweens.Value(0, 1, _vaseGlowDuration, SetVaseGlow));
        sequence.Insert(repairTime, Tweens.Value(0, _vaseGlowAlphaScaleMax, _vaseGlowDuration, SetGlowAlphaScale));
        sequence.InsertCallback(repairTime, Thank);
        sequence.Insert(repairTime, Tweens.Value(0, 1, RiseDuration, RaiseBodies).Ease(Ease.OutBack));
        sequence.InsertCallback(repairTime + _vaseGlowDuration, GlowFilled);
        sequence.Insert(_vaseGlowDownStart, Tweens.Value(1, 0, _vaseGlowDownDuration, SetVaseGlow));
        var shrinkGlow = Tweens.Value(_vaseGlowAlphaScaleMax, 1, _vaseGlowDownDuration, SetGlowAlphaScale);
        sequence.Insert(_vaseGlowDownStart, shrinkGlow);

        sequence.Insert(_endFadeStart, Tweens.Value(1, 0, _endFadeDuration, SetVaseAlpha));
        sequence.Insert(_endFadeStart, Tweens.Value(1, 0, _endFadeDuration, SetGlowAlphaScale));
        sequence.Insert(_endFadeStart, Tweens.Value(_fadeBackgroundBaseAlpha, 0, _endFadeDuration, SetBackgroundAlpha));
        sequence.Insert(_endFadeStart, Tweens.Value(1, 0, RiseDuration, RaiseBodies).Ease(Ease.InBack));
        sequence.OnComplete(Complete);
        return sequence;
    }

    /// <summary>Ends the animation immediately. Has no effect if it is not playing.</summary>
    public void Complete()
    {
        if (!Object.ActiveInHierarchy) return;
        _payoffSequence?.Kill();
        _payoffSequence = null;
        Guard.Raise(SequenceCompleted);
    }

    private void GlowFilled()
    {
        ShowWhole(true);
        PlaySound(_vaseShineSFX);
    }

    // ---- NPC and helper ----

    /// <summary>Copies the NPC and the character that helped it for this animation.</summary>
    /// <remarks>The NPC is unloaded before the animation starts.</remarks>
    /// <param name="npc">Model of the NPC. If null, the animation plays without an NPC.</param>
    /// <param name="helper">Model of the character. If null, the animation plays without it.</param>
    public void SetBodies(SceneObject? npc, bool isStallion, SceneObject? helper)
    {
        RemoveBodies();
        _thanks = isStallion ? _stallionThanks : _mareThanks;
        (_owner, _helper) = (CopyTo(_ownerSpot, npc), CopyTo(_helperSpot, helper));
    }

    private SceneObject? CopyTo(Transform? spot, SceneObject? body)
    {
        if (spot == null || body == null) return null;
        var copy = Objects.Copy(body, spot);
        copy.SetActive(false);
        copy.Transform.LocalRotation = Quaternion.Identity;
        foreach (var part in copy.AllInChildren<Transform>(inactive: true)) part.Object.Layer = Object.Layer;
        return copy;
    }

    private void RemoveBodies()
    {
        Objects.Destroy(_owner);
        Objects.Destroy(_helper);
        (_owner, _helper, _thanks) = (null, null, null);
    }

    private void Thank()
    {
        if (_thanks != null)
            VoiceoverManager.Instance.Play(_thanks, onEnd: _ => SetTrigger(_owner, "HappyDanceTrigger"));
        _owner?.SetActive(true);
        _helper?.SetActive(true);
        SetTrigger(_owner, "StartTalkingTrigger");
        SetTrigger(_helper, "HappyDanceTrigger");
    }

    private static void SetTrigger(SceneObject? body, string trigger) => body?.Get<Animator>()?.SetTrigger(trigger);

    /// <param name="part">Visible part of the bodies' height, from 0 to 1.</param>
    private void RaiseBodies(float part)
    {
        var position = new Vector3(0, (part - 1) * BodyHeight, 0);
        _owner?.Transform.LocalPosition = position;
        _helper?.Transform.LocalPosition = position;
    }

    private static void PlaySound(AudioClip? clip) =>
        CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);

    // ---- Materials ----

    public void SetVaseTexture(Texture? texture)
    {
        foreach (var material in MaterialsOf(_leftVaseHalf)) material.Set(s_mainTexPropertyID, texture);
    }

    private void SetVaseAlpha(float alpha) => SetAlpha(_leftVaseHalf, alpha);
    private void SetVaseGlow(float glow) => Set(_leftVaseHalf, s_whiteRatioPropertyID, glow);
    private void SetBackgroundAlpha(float alpha) => SetAlpha(_fadeBackground, alpha);
    private void SetGlowAlphaScale(float scale) => Set(_vaseGlow, s_alphaScalePropertyID, scale);

    private static void SetAlpha(Renderer? renderer, float alpha)
    {
        foreach (var material in MaterialsOf(renderer)) material.Color = material.Color.WithAlpha(alpha);
    }

    private static void Set(Renderer? renderer, int property, float value)
    {
        foreach (var material in MaterialsOf(renderer)) material.Set(property, value);
    }

    private static Material[] MaterialsOf(Renderer? renderer) => renderer == null ? [] : renderer.SharedMaterials;

    // ---- UI of the stage ----

    private void HideControls()
    {
        if (CoreServices.Get<IUIService>() is not { } ui) return;
        if (ui.Get(WorldMapPanel.ElementID) is WorldMapPanel { IsHidden: false } map) Hide(map);
        if (ui.Get(CharacterSelector.ElementID) is CharacterSelector { IsHidden: false } tray) Hide(tray);

        void Hide(IUIElement control)
        {
            _hiddenControls.Add(control);
            control.Hide();
        }
    }

    private void ShowControls()
    {
        if (!WorldMapPanel.IsMapOpen)
            foreach (var control in _hiddenControls)
                if (!IsMissing(control)) control.Show();
        _hiddenControls.Clear();
    }
}
