using Kestry.Analytics;
using Kestry.Audio;
using Kestry.Flow;
using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;

namespace Kestry.UI.Components;

public delegate void UIButtonResponse();

/// <summary>
/// A button that stands in the world: a picture on a collider. It changes its picture while it is pressed, sounds, and tells its observers what has
/// happened to it.
/// </summary>
public class UIButton : BaseTouchable, IButton
{
    [Authored] public KestrySprite? Sprite;
    [Authored] public KestrySprite? IconSprite;
    [Authored] public string ButtonUpSpriteName = "";
    [Authored] public string ButtonDownSpriteName = "";
    [Authored] public string ButtonDisableSpriteName = "";
    [Authored] public string IconEnableSpriteName = "";
    [Authored] public string IconDisableSpriteName = "";

    /// <summary>Is pushed in with the button.</summary>
    [Authored] public Transform? IconObject;
    [Authored] public Vector3 IconObjectDownOffset;
    /// <summary>Where the icon rests: as it lay when the button started.</summary>
    public Vector3 IconObjectInitialPosition;

    [Authored] public AudioClip? ButtonFireSFX;
    [Authored] public AudioClip? ButtonDownSFX;
    /// <summary>Its sounds do not end those of other buttons.</summary>
    [Authored] public bool IsPlaySFXOneShot = true;
    [Authored] public bool MuteSFX;

    [Authored] public bool TelemetryEnabled;
    /// <summary>For those who listen.</summary>
    [Authored] public int UIButtonID;

    [Authored] public bool SwallowsTouches = true;
    [Authored] public bool UseMultiTouches = true;
    [Authored] public bool CancelPreviousTouches;
    /// <summary>Who pulls it, or slips off, has pressed it, too.</summary>
    [Authored] public bool ClickOnDrag;
    [Authored] private TouchPriority _touchPriority = TouchPriority.Lowest;
    [Authored] private float _cancelThreshold = 0;

    private bool _isPushed;

    public event UIButtonResponse? ButtonDownResponse;
    public event UIButtonResponse? ButtonUpResponse;
    public event UIButtonResponse? ButtonFiredResponse;
    public event UIButtonResponse? ButtonCancelResponse;

    public ButtonComponent? ButtonCtrl { get; private set; }
    public TouchHandler? TouchHandler => ButtonCtrl?.TouchHandler;
    /// <summary>What is being told right now; idle otherwise.</summary>
    public ButtonComponentState ButtonComponentState => ButtonCtrl?.CurrentButtonState ?? ButtonComponentState.ButtonIdle;

    /// <summary>Off, it also loses the finger that presses it.</summary>
    [Authored]
    public bool IsEnabled
    {
        get;
        set
        {
            field = value;
            if (TouchHandler is not { } handler) return;
            handler.IsEnabled = value;
            if (!value) handler.CancelAllTouches();
        }
    } = true;

    public TouchPriority TouchPriority
    {
        get => _touchPriority;
        set
        {
            _touchPriority = value;
            if (TouchHandler is { } handler) handler.Priority = value;
        }
    }

    public float CancelThreshold
    {
        get => _cancelThreshold;
        set
        {
            _cancelThreshold = value;
            if (ButtonCtrl is { } control) control.CancelThreshold = value;
        }
    }

    // ---- Life ----

    protected override void OnWake()
    {
        // What belongs to a screen is there for fingers alone. A toy, or the table that it lies on, is as solid as it looks.
        if (Transform is LayoutRect || Object.Layer == Layers.Find("GUI")) BaseTouchComponent.MakeCollidersTriggers(Object);
        ButtonCtrl = new ButtonComponent(this) { CancelThreshold = _cancelThreshold };
        ButtonCtrl.RegisterTouchComponent(_touchPriority);
        (ButtonCtrl.TouchHandler.SwallowsTouches, ButtonCtrl.TouchHandler.HandleMultipleTouch, ButtonCtrl.TouchHandler.ShouldCancelPreviousTouches) = (SwallowsTouches, UseMultiTouches, CancelPreviousTouches);
        ButtonCtrl.TouchHandler.IsEnabled = IsEnabled;
    }

    protected override void OnStart()
    {
        if (IconObject != null) IconObjectInitialPosition = IconObject.LocalPosition;
        RefreshVisualStartState();
    }

    /// <summary>Nobody presses what is not seen.</summary>
    protected override void OnDisabled() => TouchHandler?.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ButtonCtrl?.UnregisterTouchComponent();
        ButtonCtrl = null;
    }

    // ---- How it looks ----

    public virtual void RefreshVisualStartState()
    {
        if (Sprite == null) Sprite = Object.InChildren<KestrySprite>(inactive: true);
        SwitchSprite(IsEnabled ? ButtonUpSpriteName : ButtonDisableSpriteName);
        SwitchIconSprite(IsEnabled ? IconEnableSpriteName : IconDisableSpriteName);
    }

    public virtual void SetEnabled(bool isEnabled)
    {
        IsEnabled = isEnabled;
        RefreshVisualStartState();
    }

    public virtual void SwitchSprite(string name)
    {
        if (Sprite != null && !string.IsNullOrEmpty(name)) Sprite.SwitchSprite(name);
    }

    public virtual void SwitchIconSprite(string name)
    {
        if (IconSprite != null && !string.IsNullOrEmpty(name)) IconSprite.SwitchSprite(name);
    }

    private void PushIcon(bool isDown)
    {
        _isPushed = isDown;
        if (IconObject != null) IconObject.LocalPosition = isDown ? IconObjectInitialPosition + IconObjectDownOffset : IconObjectInitialPosition;
    }

    // ---- What happens to it ----

    public void SetTouchPriority(TouchPriority priority) => TouchPriority = priority;

    public void SetSwallowsTouches(bool swallowsTouches)
    {
        if (TouchHandler is not { } handler) return;
        handler.SwallowsTouches = SwallowsTouches = swallowsTouches;
    }

    /// <summary>Something else wants its finger, such as a list that begins to move.</summary>
    public void CancelButton()
    {
        if (ButtonCtrl is null) return;
        ButtonCtrl.TouchHandler.ClaimedTouches.Clear();
        OnButtonCancel();
    }

    public virtual bool OnButtonDown()
    {
        if (!IsActive || !IsEnabled) return false;
        Enter(ButtonComponentState.ButtonDown, BaseTouchableState.IsActive);
        SwitchSprite(ButtonDownSpriteName);
        if (!_isPushed) Sound(ButtonDownSFX);                // not again with each move of the finger
        PushIcon(isDown: true);
        Guard.CallEach(ButtonDownResponse, static listener => listener());
        NotifyObservers(null);
        return true;
    }

    public virtual void OnButtonUp()
    {
        Enter(ButtonComponentState.ButtonUp, State);
        SwitchSprite(ButtonUpSpriteName);
        Guard.CallEach(ButtonUpResponse, static listener => listener());
        PushIcon(isDown: false);
        NotifyObservers(null);
        if (!ClickOnDrag) return;
        CancelButton();
        OnButtonFire();
    }

    public virtual void OnButtonFire()
    {
        SwitchSprite(ButtonUpSpriteName);
        if (TelemetryEnabled) KestryTelemetry.LogEvent(KestryTelemetry.GetCurrentContext() is { } context ? $"{context.ContextName}.{Name}_Tapped" : $"{Name}_Tapped");
        if (ButtonCtrl is not null)
        {
            Enter(ButtonComponentState.ButtonFire, BaseTouchableState.IsDeactive);
            Guard.CallEach(ButtonFiredResponse, static listener => listener());
            NotifyObservers(null);
        }
        Sound(ButtonFireSFX);
        PushIcon(isDown: false);
    }

    public virtual void OnButtonCancel()
    {
        Enter(ButtonComponentState.ButtonCancel, BaseTouchableState.IsDeactive);
        if (IsEnabled) SwitchSprite(ButtonUpSpriteName);
        Guard.CallEach(ButtonCancelResponse, static listener => listener());
        PushIcon(isDown: false);
        NotifyObservers(null);
    }

    private void Enter(ButtonComponentState state, BaseTouchableState touchable)
    {
        if (ButtonCtrl is not null) ButtonCtrl.CurrentButtonState = state;
        State = touchable;
    }

    private void Sound(AudioClip? clip)
    {
        if (!MuteSFX && clip != null) AudioManager.Instance.PlayUISFX(clip, IsPlaySFXOneShot);
    }

    /// <summary>Without something else to say, what has just happened to the button.</summary>
    public override void NotifyObservers(object? args)
    {
        if (args is not null and not TouchInput.ButtonComponentState) base.NotifyObservers(args);
        else if (ButtonCtrl is not null)
        {
            base.NotifyObservers(ButtonCtrl.CurrentButtonState);
            if (ButtonCtrl is not null) ButtonCtrl.CurrentButtonState = ButtonComponentState.ButtonIdle;
        }
    }

    // For observers: whether this button tells them that.

    public bool IsFired(ISubject subject, object? args) => ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonFire;
    public bool IsDown(ISubject subject, object? args) => ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonDown;
    public bool IsUp(ISubject subject, object? args) => ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonUp;
    public bool IsCanceled(ISubject subject, object? args) => ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonCancel;
}

/// <summary>The same questions for an observer that may have no button.</summary>
public static class UIButtonExtensions
{
    public static bool IsFired(this UIButton? button, ISubject subject, object? args) => button?.IsFired(subject, args) == true;
    public static bool IsDown(this UIButton? button, ISubject subject, object? args) => button?.IsDown(subject, args) == true;
    public static bool IsUp(this UIButton? button, ISubject subject, object? args) => button?.IsUp(subject, args) == true;
    public static bool IsCanceled(this UIButton? button, ISubject subject, object? args) => button?.IsCanceled(subject, args) == true;
}

/// <summary>Leads to another screen.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class ActionUIButton : UIButton
{
    [Authored] public string ActionKey = "";
    [Authored] private LoadMode _sceneMode = LoadMode.Additive;

    public override void OnButtonFire()
    {
        base.OnButtonFire();
        if (!string.IsNullOrEmpty(ActionKey)) FlowManager.Instance.TriggerAction(ActionKey, null, null, _sceneMode);
    }
}
