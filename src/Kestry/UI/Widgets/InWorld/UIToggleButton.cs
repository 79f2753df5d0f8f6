using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;

namespace Kestry.UI.Components;

/// <summary>A button in the world that is on or off.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class UIToggleButton : BaseTouchable, IButton
{
    /// <summary>By which its group knows it.</summary>
    [Authored] public int UIButtonID;
    /// <summary>It goes on.</summary>
    [Authored] public AudioClip? ButtonFireSFX;
    /// <summary>It goes off.</summary>
    [Authored] public AudioClip? ButtonIsDownSFX;
    [Authored] public string ButtonOnSpriteName = "";
    [Authored] public string ButtonOffSpriteName = "";
    [Authored] public KestrySprite? IconSprite;
    [Authored] public string ButtonOnIconSpriteName = "";
    [Authored] public string ButtonOffIconSpriteName = "";
    [Authored] public TouchPriority TouchPriority = TouchPriority.Lowest;
    [Authored] public bool SwallowsTouches = true;
    [Authored] public bool UseMultiTouches = true;
    [Authored] public bool ButtonOn = true;
    /// <summary>While it is off, it looks on as long as it is pressed.</summary>
    [Authored] public bool UseButtonPressState = true;
    /// <summary>And its icon does, too.</summary>
    [Authored] public bool SwitchIconOnButtonPress;
    [Authored] public KestrySprite? Sprite;
    /// <summary>The clips of an animated sprite beside it.</summary>
    [Authored] public int ButtonOnAnimationId;
    [Authored] public int ButtonOffAnimationId = 1;

    public bool Initialized { get; private set; }
    public ButtonComponent? ButtonCtrl { get; private set; }
    public KestryAnimatedSprite? AnimatedSprite { get; private set; }

    protected override void OnStart()
    {
        if (!Initialized) SetButtonOn(ButtonOn);
    }

    /// <summary>Nobody presses what is not seen.</summary>
    protected override void OnDisabled() => ButtonCtrl?.TouchHandler.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ButtonCtrl?.UnregisterTouchComponent();
        ButtonCtrl = null;
    }

    /// <summary>At its start, or when it is first switched.</summary>
    public virtual void Initialize()
    {
        if (Initialized) return;
        Initialized = true;
        ButtonCtrl = new ButtonComponent(this);
        ButtonCtrl.RegisterTouchComponent(TouchPriority);
        (ButtonCtrl.TouchHandler.SwallowsTouches, ButtonCtrl.TouchHandler.HandleMultipleTouch) = (SwallowsTouches, UseMultiTouches);
        AnimatedSprite = Get<KestryAnimatedSprite>();
        if (Sprite == null) Sprite = Get<KestrySprite>();
    }

    public virtual void SetButtonOn(bool on)
    {
        Initialize();
        ButtonOn = on;
        Show(on, withIcon: true);
    }

    private void Show(bool on, bool withIcon)
    {
        if (AnimatedSprite != null) AnimatedSprite.Play(on ? ButtonOnAnimationId : ButtonOffAnimationId);
        else Switch(Sprite, on ? ButtonOnSpriteName : ButtonOffSpriteName);
        if (withIcon) Switch(IconSprite, on ? ButtonOnIconSpriteName : ButtonOffIconSpriteName);

        static void Switch(KestrySprite? sprite, string name)
        {
            if (sprite != null && !string.IsNullOrEmpty(name)) sprite.SwitchSprite(name);
        }
    }

    public virtual void CancelButton()
    {
        if (ButtonCtrl is null) return;
        ButtonCtrl.TouchHandler.ClaimedTouches.Clear();
        OnButtonCancel();
    }

    public virtual bool OnButtonDown()
    {
        if (!IsActive) return false;
        ShowPressed(true);
        Tell(ButtonComponentState.ButtonDown, isLocked: true);
        return true;
    }

    public virtual void OnButtonUp()
    {
        ShowPressed(false);
        Tell(ButtonComponentState.ButtonUp, IsTouchLocked);
    }

    public virtual void OnButtonCancel()
    {
        ShowPressed(false);
        Tell(ButtonComponentState.ButtonCancel, isLocked: false);
    }

    public virtual void OnButtonFire()
    {
        if ((ButtonOn ? ButtonIsDownSFX : ButtonFireSFX) is { } sound) AudioManager.Instance.PlayUISFX(sound);
        SetButtonOn(!ButtonOn);
        Tell(ButtonComponentState.ButtonFire, isLocked: false);
    }

    private void ShowPressed(bool isPressed)
    {
        if (UseButtonPressState && !ButtonOn) Show(isPressed, SwitchIconOnButtonPress);
    }

    private void Tell(ButtonComponentState state, bool isLocked)
    {
        if (ButtonCtrl is null) return;
        ButtonCtrl.CurrentButtonState = state;
        IsTouchLocked = isLocked;
        NotifyObservers(state);
    }

    public override void NotifyObservers(object? args)
    {
        base.NotifyObservers(args);
        if (ButtonCtrl is not null) ButtonCtrl.CurrentButtonState = ButtonComponentState.ButtonIdle;
    }
}

/// <summary>Of several buttons, the one that was tapped last is on. It tells its observers which.</summary>
public class ToggleButtonGroup : Subject, IObserver
{
    [Authored] public List<UIToggleButton> ToggleButtons = [];
    [Authored] public int Priority { get; set; }

    protected override void OnStart()
    {
        foreach (var button in ToggleButtons)
            if (button != null) button.RegisterObserver(this);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ToggleButtons.Clear();
    }

    public virtual void SetActiveButton(int btnId)
    {
        foreach (var button in ToggleButtons)
            if (button != null) button.SetButtonOn(button.UIButtonID == btnId);
    }

    public virtual void OnNotify(ISubject subject, object? args)
    {
        if (subject is not UIToggleButton fired || args is not ButtonComponentState.ButtonFire) return;
        SetActiveButton(fired.UIButtonID);
        NotifyObservers(fired.UIButtonID);
    }
}
