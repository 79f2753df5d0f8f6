using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.WorldMap;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Two halves of a vase slide together before everything else and are one again, and whoever has broken it says thanks. It plays whenever it is
/// activated.
/// </summary>
public sealed class TansySkillPayoffVisuals : Component
{
    private const float OwnerHeight = 1.6f, OwnerRise = 0.5f;                 // metres, seconds

    private static readonly int WhiteRatioPropertyID = Material.PropertyId("_WhiteRatio"), MainTexPropertyID = Material.PropertyId("_MainTex"), AlphaScalePropertyID = Material.PropertyId("_AlphaScale");

    [Authored] private MeshRenderer? _fullVase = null;
    /// <summary>They share their materials, with the whole one, too.</summary>
    [Authored] private MeshRenderer? _leftVaseHalf = null, _rightVaseHalf = null;
    [Authored] private MeshRenderer? _fadeBackground = null, _vaseGlow = null;
    [Authored] private float _fadeBackgroundBaseAlpha = 0;
    [Authored] private ParticleSystem? _starBurstParticleSystem = null, _dotBurstParticleSystem = null;
    /// <summary>How far to each side the halves begin, and where the right one stops.</summary>
    [Authored] private float _vaseInitialX = 0, _vaseRightEndX = 0;
    /// <summary>Seconds, all from the beginning.</summary>
    [Authored] private float _initialFadeDuration = 1, _vaseSlideStart = 1, _vaseSlideDuration = 1, _vaseGlowDuration = 0.5f, _vaseGlowDownStart = 1.5f, _vaseGlowDownDuration = 0.25f;
    [Authored] private float _vaseGlowAlphaScaleMax = 3;
    [Authored] private float _endFadeStart = 4.5f, _endFadeDuration = 1;
    [Authored] private AudioClip? _vaseFixSFX = null, _vaseShineSFX = null;
    /// <summary>Where whoever has broken it comes up, once it is whole.</summary>
    [Authored] private Transform? _ownerSpot = null;
    [Authored] private VoiceoverResource? _mareThanks = null, _stallionThanks = null;

    private readonly List<IUIElement> _hiddenControls = [];
    private Sequence? _payoffSequence;
    private SceneObject? _owner;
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
        Dismiss();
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

        static void PutAt(Component? half, float x) => half?.Transform.Position = half.Transform.Position with { X = x };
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
        float mended = _vaseSlideStart + _vaseSlideDuration;
        var play = new Sequence();
        play.InsertCallback(0, HideControls);
        play.Insert(0, Tweens.Value(0, _fadeBackgroundBaseAlpha, _initialFadeDuration, SetBackgroundAlpha));
        play.Insert(0, Tweens.Value(0, 1, _initialFadeDuration, SetVaseAlpha));

        play.InsertCallback(_vaseSlideStart, () => Sound(_vaseFixSFX));
        if (_leftVaseHalf != null) play.Insert(_vaseSlideStart, _leftVaseHalf.Transform.MoveTo(0, 0, _vaseSlideDuration));
        if (_rightVaseHalf != null) play.Insert(_vaseSlideStart, _rightVaseHalf.Transform.MoveTo(0, _vaseRightEndX, _vaseSlideDuration));

        play.Insert(mended, Tweens.Value(0, 1, _vaseGlowDuration, SetVaseGlow)).Insert(mended, Tweens.Value(0, _vaseGlowAlphaScaleMax, _vaseGlowDuration, SetGlowAlphaScale));
        play.InsertCallback(mended, Thank);
        play.Insert(mended, Tweens.Value(0, 1, OwnerRise, Raise).Ease(Ease.OutBack));
        play.InsertCallback(mended + _vaseGlowDuration, GlowFilled);
        play.Insert(_vaseGlowDownStart, Tweens.Value(1, 0, _vaseGlowDownDuration, SetVaseGlow));
        play.Insert(_vaseGlowDownStart, Tweens.Value(_vaseGlowAlphaScaleMax, 1, _vaseGlowDownDuration, SetGlowAlphaScale));

        play.Insert(_endFadeStart, Tweens.Value(1, 0, _endFadeDuration, SetVaseAlpha)).Insert(_endFadeStart, Tweens.Value(1, 0, _endFadeDuration, SetGlowAlphaScale));
        play.Insert(_endFadeStart, Tweens.Value(_fadeBackgroundBaseAlpha, 0, _endFadeDuration, SetBackgroundAlpha));
        play.Insert(_endFadeStart, Tweens.Value(1, 0, OwnerRise, Raise).Ease(Ease.InBack));
        play.OnComplete(Complete);
        return play;
    }

    /// <summary>At once, while it plays.</summary>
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
        Sound(_vaseShineSFX);
    }

    // ---- Its owner ----

    /// <summary>A likeness: who stands far away in the place has already left.</summary>
    /// <param name="body">None if nobody is there.</param>
    public void Invite(SceneObject? body, bool isStallion)
    {
        Dismiss();
        _thanks = isStallion ? _stallionThanks : _mareThanks;
        if (_ownerSpot == null || body == null) return;
        _owner = Objects.Copy(body, _ownerSpot);
        _owner.SetActive(false);
        _owner.Transform.LocalRotation = Quaternion.Identity;
        foreach (var part in _owner.AllInChildren<Transform>(inactive: true)) part.Object.Layer = Object.Layer;
    }

    private void Dismiss()
    {
        Objects.Destroy(_owner);
        (_owner, _thanks) = (null, null);
    }

    private void Thank()
    {
        if (_thanks != null) VoiceoverManager.Instance.Play(_thanks, onEnd: _ => Ask("HappyDanceTrigger"));
        _owner?.SetActive(true);
        Ask("StartTalkingTrigger");
    }

    private void Ask(string trigger) => _owner?.Get<Animator>()?.SetTrigger(trigger);

    /// <param name="part">Of its height, that is seen.</param>
    private void Raise(float part) => _owner?.Transform.LocalPosition = new(0, (part - 1) * OwnerHeight, 0);

    private static void Sound(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);

    // ---- Its looks ----

    public void SetVaseTexture(Texture? texture)
    {
        foreach (var material in MaterialsOf(_leftVaseHalf)) material.Set(MainTexPropertyID, texture);
    }

    private void SetVaseAlpha(float alpha) => SetAlpha(_leftVaseHalf, alpha);
    private void SetVaseGlow(float glow) => Set(_leftVaseHalf, WhiteRatioPropertyID, glow);
    private void SetBackgroundAlpha(float alpha) => SetAlpha(_fadeBackground, alpha);
    private void SetGlowAlphaScale(float scale) => Set(_vaseGlow, AlphaScalePropertyID, scale);

    private static void SetAlpha(Renderer? of, float alpha)
    {
        foreach (var material in MaterialsOf(of)) material.Color = material.Color.WithAlpha(alpha);
    }

    private static void Set(Renderer? of, int property, float value)
    {
        foreach (var material in MaterialsOf(of)) material.Set(property, value);
    }

    private static Material[] MaterialsOf(Renderer? renderer) => renderer == null ? [] : renderer.SharedMaterials;

    // ---- The controls of the place ----

    private void HideControls()
    {
        if (CoreServices.Get<IUIService>() is not { } elements) return;
        if (elements.Get(WorldMapPanel.ElementID) is WorldMapPanel { IsHidden: false } map) Hide(map);
        if (elements.Get(CharacterSelector.ElementID) is CharacterSelector { IsHidden: false } tray) Hide(tray);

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
