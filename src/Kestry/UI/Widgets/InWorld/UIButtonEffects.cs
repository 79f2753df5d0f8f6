using Kestry.Utilities;

namespace Kestry.UI.Components;

/// <summary>
/// Base class for effects that change an object while a button is pressed. Belongs on the same object as the
/// <see cref="UIButton"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class UIButtonEffect : Component
{
    /// <summary>The object to change. By default, this is the component's own object.</summary>
    [Authored] public SceneObject? ObjectToEffect;

    private UIButton? _button;

    protected override void OnWake()
    {
        if (ObjectToEffect == null) ObjectToEffect = Object;
        _button = Object.Need<UIButton>();
        _button.ButtonCancelResponse += OnButtonCancel;
        _button.ButtonDownResponse += OnButtonDown;
        _button.ButtonFiredResponse += OnButtonFire;
        _button.ButtonUpResponse += OnButtonUp;
    }

    protected override void OnDestroyed()
    {
        if (_button is not { } button) return;
        button.ButtonCancelResponse -= OnButtonCancel;
        button.ButtonDownResponse -= OnButtonDown;
        button.ButtonFiredResponse -= OnButtonFire;
        button.ButtonUpResponse -= OnButtonUp;
    }

    protected abstract void OnButtonCancel();
    protected abstract void OnButtonDown();
    protected abstract void OnButtonFire();
    protected abstract void OnButtonUp();
}

/// <summary>Changes the scale of the object while the button is pressed.</summary>
public class UIButtonScaleEffect : UIButtonEffect
{
    [Authored] private Vector3 _downScale = Vector3.One;
    /// <summary>
    /// If true, the scale while the button is pressed is the original scale multiplied by <see cref="_scaleByFactor"/>.
    /// If false, it is <see  cref="_downScale"/>.
    /// </summary>
    [Authored] private bool _useScaleByFactor = false;
    [Authored] private float _scaleByFactor = 1;

    private PressedScale _scale;

    protected override void OnWake()
    {
        base.OnWake();
        _scale = PressedScale.Of(ObjectToEffect!.Transform, _downScale, _useScaleByFactor ? _scaleByFactor : null);
    }

    /// <summary>
    /// Restores the scale, because a button that is hidden while it is pressed raises no further events.
    /// </summary>
    protected override void OnDisabled() => ResetSize();

    public void ResetSize() => _scale.Show(false);

    protected override void OnButtonDown() => _scale.Show(true);
    protected override void OnButtonUp() => ResetSize();
    protected override void OnButtonFire() => OnButtonUp();
    protected override void OnButtonCancel() => OnButtonUp();
}

/// <summary>
/// When the initial position of an object is read: in OnWake, in OnStart, or one frame later, after the first layout.
/// </summary>
public enum SetupTiming { Creation, Start, LateStart }

/// <summary>Changes the scale of the object and also moves it while the button is pressed.</summary>
public class UIButtonScaleAndOffsetEffect : UIButtonScaleEffect
{
    [Authored] private Vector3 _offset = default;
    [Authored] private SetupTiming _setupTiming = SetupTiming.Creation;

    private Vector3 _initialPosition;

    protected override void OnWake()
    {
        base.OnWake();
        if (_setupTiming == SetupTiming.Creation) StoreInitialPosition();
    }

    protected override void OnStart()
    {
        if (_setupTiming == SetupTiming.Start) StoreInitialPosition();
        else if (_setupTiming == SetupTiming.LateStart) DelayCall.ByOneFrame(StoreInitialPosition);
    }

    private void StoreInitialPosition()
    {
        if (ObjectToEffect != null) _initialPosition = ObjectToEffect.Transform.LocalPosition;
    }

    protected override void OnButtonDown()
    {
        ObjectToEffect!.Transform.LocalPosition = _initialPosition + _offset;
        base.OnButtonDown();
    }

    protected override void OnButtonUp()
    {
        ObjectToEffect!.Transform.LocalPosition = _initialPosition;
        base.OnButtonUp();
    }
}
