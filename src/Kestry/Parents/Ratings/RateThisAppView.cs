using Kestry.Audio;
using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Ratings;

/// <summary>A view that asks for a rating. Voices are paused while it is open.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class RateThisAppView : View
{
    [Authored] private SceneObject? _starContainer = null, _message = null;
    /// <summary>Local position of the message if the row of rating stars is hidden.</summary>
    [Authored] private Vector3 _newMessagePosition = default;
    [Authored] private KUIButton? _remindLaterButton = null;

    public KUIButton? RemindLaterButton => _remindLaterButton;

    protected override void OnWake()
    {
        base.OnWake();
        if (_starContainer == null) return;
        _starContainer.SetActive(false);
        if (_message != null) _message.Transform.LocalPosition = _newMessagePosition;
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (AudioManager.Instance.IsVOEnabled) AudioPause.Request(this, Sounds.Voices | Sounds.Narrator);
    }

    protected override void OnRemoved() => AudioPause.Release(this);
}

/// <summary>A row of stars in the primary colour of the view's style. Hidden until code activates it.</summary>
public sealed class RateThisAppPromptStars : Component, IKUIStylable
{
    [Authored] private List<KUIImage?> _stars = [];
    private KUIStyleResource? _style;

    public KUIStyleResource? Style { get => _style; set => SetStyle(value); }

    protected override void OnWake() => Object.SetActive(false);

    private void SetStyle(KUIStyleResource? style)
    {
        _style = style;
        if (style == null) return;
        foreach (var star in _stars)
            if (star != null) star.CrossFade(style.PrimaryColor, 0);
    }
}
