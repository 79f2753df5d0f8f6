using Kestry.Animations.Interpolation;
using Kestry.Audio;
using Kestry.Patterns.Observer;

namespace Kestry.UI.Components;

public delegate void PanelAnimationCompleteDelegate(bool isHidden);

/// <summary>A part of the interface that slides out of sight and back.</summary>
public class UIPanel : Observer
{
    /// <summary>The two ways to begin hidden, by name.</summary>
    public const string HiddenAtStart = nameof(IsHiddenAtStart), HideOnStart = nameof(ShouldHideOnStart);

    /// <summary>From where it is seen to where it hides.</summary>
    [Authored] public Vector3 HiddenPositionDiff;
    [Authored] public float AnimationDuration = 0.3f;
    /// <summary>Places are meant as its parent sees them.</summary>
    [Authored] public bool IsLocal = true;
    /// <summary>It was put where it is seen, and begins hidden.</summary>
    [Authored] public bool ShouldHideOnStart;
    /// <summary>It was put where it hides.</summary>
    [Authored] public bool IsHiddenAtStart;
    [Authored] public AudioClip? SfxShow;
    [Authored] public AudioClip? SfxHide;
    [Authored] private InterpolationEaseInOutType _easeType = InterpolationEaseInOutType.Quad;

    /// <summary>The one by which it slides now.</summary>
    public InterpolationAnimation? CurrentAnimation { get; private set; }
    public bool IsInitialized { get; private set; }
    public bool IsHidden { get; set; }
    public Vector3 DisplayedPosition
    {
        get;
        set
        {
            InitializeOnce();
            field = value;
        }
    }
    /// <summary>It has arrived, or another movement has taken over.</summary>
    public PanelAnimationCompleteDelegate? PanelAnimationComplete { get; set; }

    private Vector3 Goal => IsHidden ? DisplayedPosition + HiddenPositionDiff : DisplayedPosition;

    /// <summary>A part of a screen is placed by its anchors, or it would be lost when the window gets another shape.</summary>
    private Vector3 Place
    {
        get => !IsLocal ? Transform.Position : Transform is LayoutRect rect ? rect.AnchoredPosition3 : Transform.LocalPosition;
        set
        {
            if (!IsLocal) Transform.Position = value;
            else if (Transform is LayoutRect rect) rect.AnchoredPosition3 = value;
            else Transform.LocalPosition = value;
        }
    }

    protected override void OnStart()
    {
        base.OnStart();
        InitializeOnce();
    }

    /// <summary>Switched off, it does not slide on: it is there when it comes back.</summary>
    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (CurrentAnimation == null) return;
        Place = Goal;
        StopAnimation();
    }

    private void InitializeOnce()
    {
        if (IsInitialized) return;
        IsInitialized = true;
        Initialize();
    }

    /// <summary>At its start, or when it is first shown or hidden.</summary>
    protected virtual void Initialize()
    {
        DisplayedPosition = IsHiddenAtStart ? Place - HiddenPositionDiff : Place;
        if (IsHiddenAtStart) IsHidden = true;
        else if (ShouldHideOnStart) Hide(0, playSFX: false);
    }

    public void Toggle(bool display)
    {
        if (display) Show();
        else Hide();
    }

    public virtual void Show(bool playSFX = true, bool canPause = true, bool useUnscaledTime = false)
    {
        InitializeOnce();
        if (playSFX && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(SfxShow);
        IsHidden = false;
        Slide(AnimationDuration, canPause, useUnscaledTime);
    }

    public virtual void Hide(bool playSFX = true, bool canPause = true, bool useUnscaledTime = false)
    {
        InitializeOnce();
        Hide(AnimationDuration, playSFX, canPause, useUnscaledTime);
    }

    public virtual void Hide(float duration, bool playSFX = true, bool canPause = true, bool useUnscaledTime = false)
    {
        InitializeOnce();
        if (playSFX && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(SfxHide);
        IsHidden = true;
        Slide(duration, canPause, useUnscaledTime);
    }

    /// <summary>Without a movement; only after its start.</summary>
    public virtual void HideImmediate(bool stopAnimation)
    {
        if (stopAnimation) StopAnimation();
        IsHidden = true;
        Place = Goal;
    }

    private void Slide(float duration, bool canPause, bool useUnscaledTime)
    {
        StopAnimation();
        if (CurrentAnimation != null) return;                // whoever has heard of that has asked for the next one
        if (duration <= 0)
        {
            Place = Goal;
            return;
        }
        var (from, euler) = IsLocal ? (Transform.LocalPosition, Transform.LocalEuler) : (Transform.Position, Transform.Euler);
        CurrentAnimation = InterpolationAnimation.InterpolateObject(Object, from + Goal - Place, euler, Transform.LocalScale, duration, _easeType,
            InterpolationCompleteDelegate, canPause, useUnscaledTime);
        CurrentAnimation.IsLocal = IsLocal;
        CurrentAnimation.StartAnimation();
    }

    private void StopAnimation()
    {
        var running = CurrentAnimation;
        CurrentAnimation = null;
        if (running != null) running.StopAnimation(callCompleteDelegate: true);
    }

    protected virtual void InterpolationCompleteDelegate(SceneObject animatedObj)
    {
        if (CurrentAnimation != null) Place = Goal;        // it was not stopped on its way; the window may have changed meanwhile
        CurrentAnimation = null;
        Guard.CallEach(PanelAnimationComplete, listener => listener(IsHidden));
    }
}
