using Kestry.Animations.Interpolation;
using Kestry.Audio;
using Kestry.Patterns.Observer;

namespace Kestry.UI.Components;

public delegate void PanelAnimationCompleteDelegate(bool isHidden);

/// <summary>A panel of the UI that slides off the screen and back.</summary>
public class UIPanel : Observer
{
    /// <summary>Names of the two fields that make a panel start hidden.</summary>
    public const string HiddenAtStart = nameof(IsHiddenAtStart), HideOnStart = nameof(ShouldHideOnStart);

    /// <summary>Offset from the displayed position to the hidden one.</summary>
    [Authored] public Vector3 HiddenPositionDiff;
    [Authored] public float AnimationDuration = 0.3f;
    /// <summary>Whether all positions are relative to the parent, instead of in world space.</summary>
    [Authored] public bool IsLocal = true;
    /// <summary>Whether to hide the panel at the start.</summary>
    /// <remarks>Its position in the scene file is the one at which it is displayed.</remarks>
    [Authored] public bool ShouldHideOnStart;
    /// <summary>Whether the panel is already at its hidden position in the scene file.</summary>
    [Authored] public bool IsHiddenAtStart;
    [Authored] public AudioClip? SfxShow;
    [Authored] public AudioClip? SfxHide;
    [Authored] private InterpolationEaseInOutType _easeType = InterpolationEaseInOutType.Quad;

    /// <summary>The running slide animation, or null.</summary>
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
    /// <summary>
    /// Called when the panel has finished sliding in or out, and also when a new slide movement replaces the current
    /// one.
    /// </summary>
    public PanelAnimationCompleteDelegate? PanelAnimationComplete { get; set; }

    private Vector3 TargetPosition => IsHidden ? DisplayedPosition + HiddenPositionDiff : DisplayedPosition;

    /// <summary>
    /// For a UI element, the local position is relative to its anchors, so that it stays correct when the aspect ratio
    /// of the window changes.
    /// </summary>
    private Vector3 CurrentPosition
    {
        get
        {
            if (!IsLocal) return Transform.Position;
            return Transform is LayoutRect rect ? rect.AnchoredPosition3 : Transform.LocalPosition;
        }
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

    /// <summary>If the panel was disabled during a slide, completes that slide immediately.</summary>
    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (CurrentAnimation == null) return;
        CurrentPosition = TargetPosition;
        StopAnimation();
    }

    private void InitializeOnce()
    {
        if (IsInitialized) return;
        IsInitialized = true;
        Initialize();
    }

    /// <summary>Stores the displayed position, and hides the panel if it starts hidden.</summary>
    /// <remarks>Called only once, in <see cref="OnStart"/> at the latest.</remarks>
    protected virtual void Initialize()
    {
        DisplayedPosition = IsHiddenAtStart ? CurrentPosition - HiddenPositionDiff : CurrentPosition;
        if (IsHiddenAtStart) IsHidden = true;
        else if (ShouldHideOnStart) Hide(0, playSFX: false);
    }

    public void Toggle(bool display)
    {
        if (display) Show();
        else Hide();
    }

    /// <param name="canPause">Whether the animation pauses together with the game.</param>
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

    /// <summary>Hides the panel without an animation. Must not be called before <see cref="OnStart"/>.</summary>
    public virtual void HideImmediate(bool stopAnimation)
    {
        if (stopAnimation) StopAnimation();
        IsHidden = true;
        CurrentPosition = TargetPosition;
    }

    private void Slide(float duration, bool canPause, bool useUnscaledTime)
    {
        StopAnimation();
        // A completion handler has already started to move the panel again.
        if (CurrentAnimation != null) return;
        if (duration <= 0)
        {
            CurrentPosition = TargetPosition;
            return;
        }
        var from = IsLocal ? Transform.LocalPosition : Transform.Position;
        var to = from + TargetPosition - CurrentPosition;
        var euler = IsLocal ? Transform.LocalEuler : Transform.Euler;
        CurrentAnimation = InterpolationAnimation.InterpolateObject(
            Object, to, euler, Transform.LocalScale, duration, _easeType,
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
        // The slide has reached its end; set the position again, because the target may have moved when the window was
        // resized.
        if (CurrentAnimation != null) CurrentPosition = TargetPosition;
        CurrentAnimation = null;
        Guard.CallEach(PanelAnimationComplete, handler => handler(IsHidden));
    }
}
