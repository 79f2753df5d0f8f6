namespace Kestry.UI;

/// <summary>Makes the button smaller while it is pressed.</summary>
public class ScaleButtonEffect : KUIButtonEffect
{
    [Authored] public Transform? TransformToAffect;
    [Authored] private Vector3 _downScale = Vector3.One;
    [Authored] private bool _useScaleByFactor = false;
    [Authored] private float _scaleByFactor = 1;
    private PressedScale _scale;

    protected override void OnWake()
    {
        base.OnWake();
        if (TransformToAffect == null) TransformToAffect = Transform;
        _scale = PressedScale.Of(TransformToAffect, _downScale, _useScaleByFactor ? _scaleByFactor : null);
    }

    /// <summary>Hidden under the finger, it hears of no release.</summary>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        _scale.Show(false);
    }

    protected override void OnButtonPressed(IKUIButton button)
    {
        base.OnButtonPressed(button);
        _scale.Show(true);
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        _scale.Show(false);
    }

    protected override void OnButtonSelected(IKUIButton button)
    {
        base.OnButtonSelected(button);
        _scale.Show(false);
    }

    protected override void OnButtonDeselected(IKUIButton button)
    {
        base.OnButtonDeselected(button);
        _scale.Show(false);
    }
}
