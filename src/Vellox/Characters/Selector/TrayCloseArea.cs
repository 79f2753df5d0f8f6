using Kestry.TouchInput;

namespace Kestry.Vellox.Characters.UI;

/// <summary>The area around the expanded tray. A touch there collapses the tray.</summary>
/// <remarks>
/// If the player still has time to choose a character, the tray only collapses when that time is over.
/// Each touch also does what it does while the tray is collapsed. So a player who doesn't want to choose a character
/// simply plays on, and one player can choose while another one plays.
/// </remarks>
public sealed class TrayCloseArea : Component
{
    /// <summary>Seconds to choose a character, from when the tray has expanded or was last touched.</summary>
    private const double ChoosingTime = 8;

    [Authored] private CharacterSelector? _tray = null;
    private double _choosingEnd;
    private bool _isTouched;                                // since the tray was last used

    protected override void OnEnabled()
    {
        Restart();
        TouchManager.Instance.OnTouchBegan += OnTouchBegan;
    }

    protected override void OnDisabled()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchBegan -= OnTouchBegan;
    }

    protected override void Update()
    {
        if (_isTouched && Clock.UnscaledTime >= _choosingEnd) _tray?.OnCloseTouched();
    }

    private void Restart() => (_isTouched, _choosingEnd) = (false, Clock.UnscaledTime + ChoosingTime);

    private void OnTouchBegan(TouchEvent touch)
    {
        bool isOnTray = EventSystem.FindFirst(touch.Position)?.Transform.IsChildOf(_tray!.Transform) == true;
        if (isOnTray) Restart();
        else _isTouched = true;
    }
}
