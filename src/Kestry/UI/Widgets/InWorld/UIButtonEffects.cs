using Kestry.Utilities;

namespace Kestry.UI.Components;

/// <summary>Does something to a part of the button on the same object when that is pressed.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class UIButtonEffect : Component
{
    /// <summary>Its own object, unless content gives another one.</summary>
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

/// <summary>Has it another size while the button is pressed.</summary>
public class UIButtonScaleEffect : UIButtonEffect
{
    [Authored] private Vector3 _downScale = Vector3.One;
    /// <summary>The size counts from its usual one.</summary>
    [Authored] private bool _useScaleByFactor = false;
    [Authored] private float _scaleByFactor = 1;

    private PressedScale _scale;

    protected override void OnWake()
    {
        base.OnWake();
        _scale = PressedScale.Of(ObjectToEffect!.Transform, _downScale, _useScaleByFactor ? _scaleByFactor : null);
    }

    /// <summary>Hidden under the finger, it hears of no release.</summary>
    protected override void OnDisabled() => ResetSize();

    public void ResetSize() => _scale.Show(false);

    protected override void OnButtonDown() => _scale.Show(true);
    protected override void OnButtonUp() => ResetSize();
    protected override void OnButtonFire() => OnButtonUp();
    protected override void OnButtonCancel() => OnButtonUp();
}

/// <summary>When something is where it belongs: as it was made, at its start, or after the first layout.</summary>
public enum SetupTiming { Creation, Start, LateStart }

/// <summary>Moves it, too.</summary>
public class UIButtonScaleAndOffsetEffect : UIButtonScaleEffect
{
    [Authored] private Vector3 _offset = default;
    [Authored] private SetupTiming _setupTiming = SetupTiming.Creation;

    private Vector3 _initialPosition;

    protected override void OnWake()
    {
        base.OnWake();
        if (_setupTiming == SetupTiming.Creation) NotePosition();
    }

    protected override void OnStart()
    {
        if (_setupTiming == SetupTiming.Start) NotePosition();
        else if (_setupTiming == SetupTiming.LateStart) DelayCall.ByOneFrame(NotePosition);
    }

    private void NotePosition()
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
