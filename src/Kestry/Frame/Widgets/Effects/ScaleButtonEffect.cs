namespace Kestry.UI;

/// <summary>Makes the button smaller while it is pressed.</summary>
public class ScaleButtonEffect : KUIButtonEffect
{
    [Authored] public Transform? TransformToAffect;
    [Authored] private Vector3 _downScale = Vector3.One;
    [Authored] private bool _useScaleByFactor = false;
    [Authored] private float _scaleByFactor = 1;
    private Vector3 _initialScale = Vector3.One;

    protected override void OnWake()
    {
        base.OnWake();
        if (TransformToAffect == null) TransformToAffect = Transform;
        _initialScale = TransformToAffect!.LocalScale;
        if (_useScaleByFactor) _downScale = _initialScale * _scaleByFactor;
    }

    protected override void OnButtonPressed(IKUIButton button)
    {
        base.OnButtonPressed(button);
        Show(_downScale);
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        Show(_initialScale);
    }

    protected override void OnButtonSelected(IKUIButton button)
    {
        base.OnButtonSelected(button);
        Show(_initialScale);
    }

    protected override void OnButtonDeselected(IKUIButton button)
    {
        base.OnButtonDeselected(button);
        Show(_initialScale);
    }

    private void Show(Vector3 scale)
    {
        if (TransformToAffect != null) TransformToAffect!.LocalScale = scale;
    }
}
