using Kestry.Flow;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Stages;

/// <summary>
/// The narrator of the landing page. Players who have just stopped playing are not invited to go on, until somebody
/// touches the screen again.
/// </summary>
public sealed class LandingNarration : Narration
{
    /// <summary>Parameter of the landing page: true if it opens because the player has stopped playing.</summary>
    internal const string HasStopped = "HAS_STOPPED";

    private static LandingNarration? s_resting;

    private bool? _isResting;                                // null until the page has opened

    static LandingNarration() => Statics.Resetting += static () => s_resting = null;

    /// <summary>True from the moment a player has stopped playing until somebody touches the landing page.</summary>
    internal static bool IsResting => s_resting is not null;

    protected override bool IsShown => base.IsShown && _isResting == false;

    protected override void Update()
    {
        if (base.IsShown)
            _isResting = (_isResting ?? Object.InParents<View>()?.GetParameter(HasStopped) is true) && !Input.IsTouched;
        s_resting = _isResting == true ? this : null;
        base.Update();
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        s_resting = null;
    }
}
