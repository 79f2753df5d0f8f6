using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Trotlings;

/// <summary>Shows over a Trotling's head that it speaks.</summary>
public sealed class TrotlingEmotes : Component
{
    [Authored] private MarkerTarget? _speechBubble = null;

    protected override void OnEnabled()
    {
        if (_speechBubble != null) _speechBubble.Transform.Rotation = Quaternion.Identity;
    }

    /// <param name="about">Its picture.</param>
    public void ShowSpeechBubble(Texture? about = null)
    {
        SetActive(_speechBubble!, true);
        _speechBubble!.ChangeIcon(about, changeOffscreen: false, changeOnscreen: true);
    }

    public void HideSpeechBubble() => SetActive(_speechBubble!, false);

    public static void SetActive(MarkerTarget target, bool isActive)
    {
        if (IsMissing(target)) throw new ArgumentNullException(nameof(target));
        target.IsMarkersActive = isActive;
    }
}
