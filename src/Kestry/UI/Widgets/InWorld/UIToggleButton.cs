using Kestry.Audio;
using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;

namespace Kestry.UI.Components;

/// <summary>A toggle button that is placed in the scene instead of on a canvas.</summary>
/// <remarks>Not used by this app.</remarks>
public class UIToggleButton : BaseTouchable, IButton
{
    /// <summary>Identifies the button in its <see cref="ToggleButtonGroup"/>.</summary>
    [Authored] public int UIButtonID;
    /// <summary>Played when a tap turns the button on.</summary>
    [Authored] public AudioClip? ButtonFireSFX;
    /// <summary>Played when a tap turns the button off.</summary>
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
    /// <summary>If true, a button that is off shows the sprite for "on" while it is pressed.</summary>
    [Authored] public bool UseButtonPressState = true;
    /// <summary>If true, a button that is off shows the icon for "on" while it is pressed.</summary>
    /// <remarks>Requires <see cref="UseButtonPressState"/>.</remarks>
    [Authored] public bool SwitchIconOnButtonPress;
    [Authored] public KestrySprite? Sprite;
    /// <summary>
    /// The animation clip for each state. If the object has a <see cref="KestryAnimatedSprite"/>, it plays these clips,
    /// and the sprite names are ignored.
    /// </summary>
    [Authored] public int ButtonOnAnimationId;
    [Authored] public int ButtonOffAnimationId = 1;

    public bool Initialized { get; private set; }
    public ButtonComponent? ButtonCtrl { get; private set; }
    public KestryAnimatedSprite? AnimatedSprite { get; private set; }

    protected override void OnStart()
    {
        if (!Initialized) SetButtonOn(ButtonOn);
    }

    /// <summary>A hidden button cannot be pressed, so its touches are cancelled.</summary>
    protected override void OnDisabled() => ButtonCtrl?.TouchHandler.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ButtonCtrl?.UnregisterTouchComponent();
        ButtonCtrl = null;
    }

    /// <summary>Registers the button for touches and finds its sprites.</summary>
    /// <remarks>Called in <see cref="OnStart"/> at the latest. Further calls have no effect.</remarks>
    public virtual void Initialize()
    {
        if (Initialized) return;
        Initialized = true;
        ButtonCtrl = new ButtonComponent(this);
        ButtonCtrl.RegisterTouchComponent(TouchPriority);
        ButtonCtrl.TouchHandler.SwallowsTouches = SwallowsTouches;
        ButtonCtrl.TouchHandler.HandleMultipleTouch = UseMultiTouches;
        AnimatedSprite = Get<KestryAnimatedSprite>();
        if (Sprite == null) Sprite = Get<KestrySprite>();
    }

    public virtual void SetButtonOn(bool on)
    {
        Initialize();
        ButtonOn = on;
        ShowState(on, withIcon: true);
    }

    private void ShowState(bool on, bool withIcon)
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
        Notify(ButtonComponentState.ButtonDown, isLocked: true);
        return true;
    }

    public virtual void OnButtonUp()
    {
        ShowPressed(false);
        Notify(ButtonComponentState.ButtonUp, IsTouchLocked);
    }

    public virtual void OnButtonCancel()
    {
        ShowPressed(false);
        Notify(ButtonComponentState.ButtonCancel, isLocked: false);
    }

    public virtual void OnButtonFire()
    {
        if ((ButtonOn ? ButtonIsDownSFX : ButtonFireSFX) is { } sound) AudioManager.Instance.PlayUISFX(sound);
        SetButtonOn(!ButtonOn);
        Notify(ButtonComponentState.ButtonFire, isLocked: false);
    }

    private void ShowPressed(bool isPressed)
    {
        if (UseButtonPressState && !ButtonOn) ShowState(isPressed, SwitchIconOnButtonPress);
    }

    private void Notify(ButtonComponentState state, bool isLocked)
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

/// <summary>
/// Turns on the button that was tapped last, and turns off all others. Observers receive the
/// <see cref="UIToggleButton.UIButtonID"/> of the button that is on.
/// </summary>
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
