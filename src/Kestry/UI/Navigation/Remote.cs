namespace Kestry.UI;

// Only where a remote control is all that there is do these do more; screens carry them everywhere.

/// <remarks>Nobody in this program uses it.</remarks>
public class AutoSelectCloseButton : Component;
public class AutoSelectScrollBar : Component;

/// <summary>Nothing is selected when a screen opens: here are fingers and a mouse.</summary>
public class InitializeFirstSelected : Component
{
    private EventSystem? _eventSystem;

    protected override void OnWake()
    {
        _eventSystem = Get<EventSystem>();
        if (_eventSystem == null) return;
        _eventSystem.FirstSelected = null;
        _eventSystem.Select(null);
    }
}

/// <summary>Keeps how fast a remote control scrolls.</summary>
public class ScrollInputModifier : Component
{
    [Authored] private float _scrollActionsPerSecond = 100, _scrollRepeatDelay = 0.5f;

    public float ScrollActionsPerSecond => _scrollActionsPerSecond;
    public float ScrollRepeatDelay => _scrollRepeatDelay;
}
