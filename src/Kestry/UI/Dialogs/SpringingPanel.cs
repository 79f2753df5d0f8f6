using Kestry.Audio;
using Kestry.Flow;

namespace Kestry.UI;

/// <summary>A panel that springs up when its screen opens, and is heard to come and go.</summary>
public class SpringingPanel : ViewComponent
{
    private const float Seconds = 0.28f, SmallAtFirst = 0.8f;

    [Authored] private AudioClip? _openingSound = null, _closingSound = null;

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        base.OpenView(parameters);
        AudioManager.Instance.PlayUISFX(_openingSound);
        var size = Transform.LocalScale;
        Transform.LocalScale = size * SmallAtFirst;
        Transform.ScaleTo(size, Seconds).Ease(Ease.OutBack);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        base.CloseView(parameters);
        AudioManager.Instance.PlayUISFX(_closingSound);
    }
}
