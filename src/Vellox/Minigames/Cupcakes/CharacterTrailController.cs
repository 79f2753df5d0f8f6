using Kestry.Core;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>Shows the trail effect of a character for a limited time.</summary>
/// <remarks>The effect has to be a child of this object.</remarks>
public sealed class CharacterTrailController : Component
{
    private StageTimer? _durationTimer;

    /// <summary>Seconds until the trail is hidden, or 0 if it is hidden already.</summary>
    public float TimeRemaining => _durationTimer is { IsStarted: true } running ? running.TimeRemaining : 0;

    /// <summary>Applies to the next call of <see cref="ShowTrail"/>.</summary>
    /// <param name="duration">Seconds.</param>
    public void SetDuration(float duration)
    {
        if (_durationTimer is null)
        {
            _durationTimer = new(this, duration);
            _durationTimer.Completed += OnCompleted;
        }
        _durationTimer.Duration = duration;
    }

    public void ShowTrail()
    {
        _durationTimer?.Start();
        Object.SetActive(true);
    }

    public void HideTrail()
    {
        // Otherwise the timer would end the trail of the next player character.
        _durationTimer?.Stop();
        Object.SetActive(false);
    }

    private void OnCompleted(ITimer timer)
    {
        HideTrail();
        CoreServices.Get<ICupcakeService>()?.RemoveTrail();
    }
}
