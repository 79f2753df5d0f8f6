using Kestry.Analytics;
using Kestry.Audio;
using Kestry.Flow;
using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;

namespace Kestry.UI.Components;

public delegate void UIButtonResponse();

/// <summary>A button that is placed in the scene instead of on a canvas: a sprite with a collider.</summary>
/// <remarks>
/// <para>Changes its sprite while it is pressed, plays sounds, and notifies its observers of each press, release and
/// cancellation.</para>
/// <para>If the object also has a <see cref="KUIButton"/>, that one receives the touches and decides what is a press.
/// This button then needs no collider, and only fires.</para>
/// </remarks>
public class UIButton : BaseTouchable, IButton
{
    [Authored] public KestrySprite? Sprite;
    [Authored] public KestrySprite? IconSprite;
    [Authored] public string ButtonUpSpriteName = "";
    [Authored] public string ButtonDownSpriteName = "";
    [Authored] public string ButtonDisableSpriteName = "";
    [Authored] public string IconEnableSpriteName = "";
    [Authored] public string IconDisableSpriteName = "";

    /// <summary>Moves by <see cref="IconObjectDownOffset"/> while the button is pressed.</summary>
    [Authored] public Transform? IconObject;
    [Authored] public Vector3 IconObjectDownOffset;
    /// <summary>
    /// Local position of the icon while the button is not pressed, as it was in <see cref="OnStart"/>.
    /// </summary>
    public Vector3 IconObjectInitialPosition;

    [Authored] public AudioClip? ButtonFireSFX;
    [Authored] public AudioClip? ButtonDownSFX;
    /// <summary>
    /// Whether the button's sounds play in addition to those of other buttons, instead of stopping them.
    /// </summary>
    [Authored] public bool IsPlaySFXOneShot = true;
    [Authored] public bool MuteSFX;

    [Authored] public bool TelemetryEnabled;
    /// <summary>Identifies the button for its observers.</summary>
    [Authored] public int UIButtonID;

    [Authored] public bool SwallowsTouches = true;
    /// <summary>Whether the button accepts a touch while there are others on the screen.</summary>
    [Authored] public bool UseMultiTouches = true;
    [Authored] public bool CancelPreviousTouches;
    /// <summary>Whether dragging a touch off the button also presses it.</summary>
    [Authored] public bool ClickOnDrag;
    [Authored] private TouchPriority _touchPriority = TouchPriority.Lowest;
    [Authored] private float _cancelThreshold = 0;

    private bool _isIconDown;
    private IKUIButton? _screenButton;                       // on the same object

    public event UIButtonResponse? ButtonDownResponse;
    /// <summary>Raised when a touch slides off the button, and again each time it moves outside.</summary>
    /// <remarks>
    /// When the touch ends, <see cref="ButtonFiredResponse"/> or <see cref="ButtonCancelResponse"/> is raised instead.
    /// </remarks>
    public event UIButtonResponse? ButtonUpResponse;
    public event UIButtonResponse? ButtonFiredResponse;
    public event UIButtonResponse? ButtonCancelResponse;

    public ButtonComponent? ButtonCtrl { get; private set; }
    public TouchHandler? TouchHandler => ButtonCtrl?.TouchHandler;
    /// <summary>While observers are being notified: what has happened to the button.</summary>
    /// <remarks>Otherwise, <see cref="ButtonComponentState.ButtonIdle"/>.</remarks>
    public ButtonComponentState ButtonComponentState =>
        ButtonCtrl?.CurrentButtonState ?? ButtonComponentState.ButtonIdle;

    /// <summary>Disabling the button also cancels the touches on it.</summary>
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

    /// <summary>
    /// Cancels the press when the touch has moved this many pixels away from its start. 0 disables this.
    /// </summary>
    public float CancelThreshold
    {
        get => _cancelThreshold;
        set
        {
            _cancelThreshold = value;
            if (ButtonCtrl is { } control) control.CancelThreshold = value;
        }
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        // The colliders of a UI element only receive touches, so they become triggers. Those of a prop stay solid, so
        // that other objects can lie on it.
        if (Transform is LayoutRect || Object.Layer == Layers.Find("GUI"))
            BaseTouchComponent.MakeCollidersTriggers(Object);
        ButtonCtrl = new ButtonComponent(this) { CancelThreshold = _cancelThreshold };
        // If both buttons received touches, the button would sink at its edge, but do nothing: their areas differ.
        _screenButton = Object.Get<IKUIButton>();
        if (_screenButton is not null) _screenButton.Released += OnScreenButtonReleased;
        else ButtonCtrl.RegisterTouchComponent(_touchPriority);
        ButtonCtrl.TouchHandler.SwallowsTouches = SwallowsTouches;
        ButtonCtrl.TouchHandler.HandleMultipleTouch = UseMultiTouches;
        ButtonCtrl.TouchHandler.ShouldCancelPreviousTouches = CancelPreviousTouches;
        ButtonCtrl.TouchHandler.IsEnabled = IsEnabled;
    }

    protected override void OnStart()
    {
        if (IconObject != null) IconObjectInitialPosition = IconObject.LocalPosition;
        RefreshVisualStartState();
    }

    /// <summary>A hidden button cannot be pressed, so its touches are cancelled.</summary>
    protected override void OnDisabled() => TouchHandler?.CancelAllTouches();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (_screenButton is not null) _screenButton.Released -= OnScreenButtonReleased;
        ButtonCtrl?.UnregisterTouchComponent();
        ButtonCtrl = null;
    }

    // ---- Sprites ----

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

    private void MoveIcon(bool isDown)
    {
        _isIconDown = isDown;
        if (IconObject == null) return;
        var offset = isDown ? IconObjectDownOffset : Vector3.Zero;
        IconObject.LocalPosition = IconObjectInitialPosition + offset;
    }

    // ---- Events ----

    public void SetTouchPriority(TouchPriority priority) => TouchPriority = priority;

    public void SetSwallowsTouches(bool swallowsTouches)
    {
        if (TouchHandler is not { } handler) return;
        handler.SwallowsTouches = SwallowsTouches = swallowsTouches;
    }

    private void OnScreenButtonReleased(IKUIButton button)
    {
        if (IsActive && IsEnabled) OnButtonFire();
    }

    /// <summary>
    /// Cancels the press because something else needs the touch, such as a list that begins to scroll.
    /// </summary>
    public void CancelButton()
    {
        if (ButtonCtrl is null) return;
        ButtonCtrl.TouchHandler.ClaimedTouches.Clear();
        OnButtonCancel();
    }

    public virtual bool OnButtonDown()
    {
        if (!IsActive || !IsEnabled) return false;
        SetState(ButtonComponentState.ButtonDown, BaseTouchableState.IsActive);
        SwitchSprite(ButtonDownSpriteName);
        // OnButtonDown is also called when the touch moves, which must not repeat the sound.
        if (!_isIconDown) PlaySound(ButtonDownSFX);
        MoveIcon(isDown: true);
        Guard.CallEach(ButtonDownResponse, static handler => handler());
        NotifyObservers(null);
        return true;
    }

    public virtual void OnButtonUp()
    {
        SetState(ButtonComponentState.ButtonUp, State);
        SwitchSprite(ButtonUpSpriteName);
        Guard.CallEach(ButtonUpResponse, static handler => handler());
        MoveIcon(isDown: false);
        NotifyObservers(null);
        if (!ClickOnDrag) return;
        CancelButton();
        OnButtonFire();
    }

    public virtual void OnButtonFire()
    {
        SwitchSprite(ButtonUpSpriteName);
        if (TelemetryEnabled)
        {
            var context = KestryTelemetry.GetCurrentContext();
            KestryTelemetry.LogEvent(context is null ? $"{Name}_Tapped" : $"{context.ContextName}.{Name}_Tapped");
        }
        if (ButtonCtrl is not null)
        {
            SetState(ButtonComponentState.ButtonFire, BaseTouchableState.IsDeactive);
            Guard.CallEach(ButtonFiredResponse, static handler => handler());
            NotifyObservers(null);
        }
        PlaySound(ButtonFireSFX);
        MoveIcon(isDown: false);
    }

    public virtual void OnButtonCancel()
    {
        SetState(ButtonComponentState.ButtonCancel, BaseTouchableState.IsDeactive);
        if (IsEnabled) SwitchSprite(ButtonUpSpriteName);
        Guard.CallEach(ButtonCancelResponse, static handler => handler());
        MoveIcon(isDown: false);
        NotifyObservers(null);
    }

    private void SetState(ButtonComponentState state, BaseTouchableState touchable)
    {
        if (ButtonCtrl is not null) ButtonCtrl.CurrentButtonState = state;
        State = touchable;
    }

    private void PlaySound(AudioClip? clip)
    {
        if (!MuteSFX && clip != null) AudioManager.Instance.PlayUISFX(clip, IsPlaySFXOneShot);
    }

    /// <summary>Notifies all observers of the button's current state, and then resets the state to idle.</summary>
    /// <param name="args">
    /// Null or a button state. Any other object is passed on to the observers instead of the current state.
    /// </param>
    public override void NotifyObservers(object? args)
    {
        if (args is not null and not TouchInput.ButtonComponentState) base.NotifyObservers(args);
        else if (ButtonCtrl is not null)
        {
            base.NotifyObservers(ButtonCtrl.CurrentButtonState);
            if (ButtonCtrl is not null) ButtonCtrl.CurrentButtonState = ButtonComponentState.ButtonIdle;
        }
    }

    // Observers can pass the arguments of OnNotify to these methods, to find out what has happened to this button.

    public bool IsFired(ISubject subject, object? args) =>
        ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonFire;
    public bool IsDown(ISubject subject, object? args) =>
        ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonDown;
    public bool IsUp(ISubject subject, object? args) =>
        ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonUp;
    public bool IsCanceled(ISubject subject, object? args) =>
        ReferenceEquals(subject, this) && args is ButtonComponentState.ButtonCancel;
}

/// <summary>The same methods as in <see cref="UIButton"/>, for a button that may be null.</summary>
/// <remarks>In that case, they return false.</remarks>
public static class UIButtonExtensions
{
    public static bool IsFired(this UIButton? button, ISubject subject, object? args) =>
        button?.IsFired(subject, args) == true;
    public static bool IsDown(this UIButton? button, ISubject subject, object? args) =>
        button?.IsDown(subject, args) == true;
    public static bool IsUp(this UIButton? button, ISubject subject, object? args) =>
        button?.IsUp(subject, args) == true;
    public static bool IsCanceled(this UIButton? button, ISubject subject, object? args) =>
        button?.IsCanceled(subject, args) == true;
}

/// <summary>Triggers a flow action when it is pressed, for example to open another view.</summary>
/// <remarks>Not used by this app.</remarks>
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
