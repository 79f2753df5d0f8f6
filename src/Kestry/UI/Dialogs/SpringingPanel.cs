using Kestry.Audio;
using Kestry.Flow;

namespace Kestry.UI;

/// <summary>
/// A panel that pops up with a slight bounce when its view opens, and plays a sound when the view opens and closes.
/// </summary>
public class SpringingPanel : ViewComponent
{
    private const float PopUpDuration = 0.28f, InitialScale = 0.8f;

    [Authored] private AudioClip? _openingSound = null, _closingSound = null;

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        base.OpenView(parameters);
        AudioManager.Instance.PlayUISFX(_openingSound);
        var size = Transform.LocalScale;
        Transform.LocalScale = size * InitialScale;
        Transform.ScaleTo(size, PopUpDuration).Ease(Ease.OutBack);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        base.CloseView(parameters);
        AudioManager.Instance.PlayUISFX(_closingSound);
    }
}
