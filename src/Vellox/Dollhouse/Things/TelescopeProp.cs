namespace Kestry.Vellox.Props;

/// <summary>Whoever looks through it is seen at the other end: a great eye that opens and blinks.</summary>
public sealed class TelescopeProp : Component
{
    private const float FadeDuration = 0.2f, Closed = 0.02f;

    [Authored] private CharacterPropFurniture? _furniture = null;
    [Authored] private Transform? _eye = null;
    /// <summary>Seconds from one look to the next.</summary>
    [Authored] private float _showDuration = 2.6f;

    private TaskHandle? _looking;
    private Tween? _lid;

    protected override void OnWake()
    {
        _furniture!.OnCharacterAttached += ShowEyeBlink;
        _furniture.OnCharacterDetached += HideEyeBlink;
        _eye!.Object.SetActive(false);
    }

    private void ShowEyeBlink(FurniturePlacementAnimatedProp character) => _looking = StartTask(Look(character));

    private void HideEyeBlink(FurniturePlacementAnimatedProp character)
    {
        _looking?.Stop();
        _lid?.Kill();
        _eye!.Object.SetActive(false);
    }

    private IEnumerator Look(FurniturePlacementAnimatedProp character)
    {
        _eye!.LocalScale = new(1, Closed, 1);
        _eye.Object.SetActive(true);
        while (true)
        {
            _furniture!.TriggerAnimation(character);
            _lid = _eye.ScaleTo(1, 1, FadeDuration);
            yield return Wait.Seconds(_showDuration);
            _lid = _eye.ScaleTo(1, Closed, FadeDuration);
            yield return Wait.Seconds(FadeDuration);
        }
    }
}
