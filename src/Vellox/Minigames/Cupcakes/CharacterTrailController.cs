using Kestry.Core;
using Kestry.Timing;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>Carries the trail of a friend, and knows how long it lasts. What hangs below it is seen with it.</summary>
public sealed class CharacterTrailController : Component
{
    private AutoTimer? _durationTimer;

    /// <summary>Seconds; none while nothing is seen.</summary>
    public float TimeRemaining => _durationTimer is { IsStarted: true } running ? running.TimeRemaining : 0;

    /// <summary>From the next time when it is shown.</summary>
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
        _durationTimer?.Stop();                             // or it would end the trail of the next friend
        Object.SetActive(false);
    }

    private void OnCompleted(ITimer timer)
    {
        HideTrail();
        CoreServices.Get<ICupcakeService>()?.RemoveTrail();
    }
}
