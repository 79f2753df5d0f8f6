namespace Kestry.UI;

/// <summary>Changes the scale of an object while the button is pressed.</summary>
/// <remarks>By default, the object is the button itself.</remarks>
public class ScaleButtonEffect : PressedEffect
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

    protected override void Show(bool isPressed) => _scale.Show(isPressed);
    protected override void OnButtonSelected(IKUIButton button) => Show(false);
}
