using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Trotlings;

/// <summary>Shows a speech bubble above a Trotling while it is speaking.</summary>
public sealed class TrotlingEmotes : Component
{
    [Authored] private MarkerTarget? _speechBubble = null;

    protected override void OnEnabled()
    {
        if (_speechBubble != null) _speechBubble.Transform.Rotation = Quaternion.Identity;
    }

    /// <param name="topicImage">The image in the bubble. If null, the bubble shows its initial image.</param>
    public void ShowSpeechBubble(Texture? topicImage = null)
    {
        SetActive(_speechBubble!, true);
        if (topicImage == null) _speechBubble!.ResetIcon();
        else _speechBubble!.ChangeIcon(topicImage, changeOffscreen: false, changeOnscreen: true);
    }

    public void HideSpeechBubble() => SetActive(_speechBubble!, false);

    public static void SetActive(MarkerTarget target, bool isActive)
    {
        if (IsMissing(target)) throw new ArgumentNullException(nameof(target));
        target.IsMarkersActive = isActive;
    }
}
