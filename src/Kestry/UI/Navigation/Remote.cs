namespace Kestry.UI;

// All components in this file are meant for platforms that only have a remote control. In this app, they do little or
// nothing.

/// <remarks>Not used by this app.</remarks>
public class AutoSelectCloseButton : Component;
public class AutoSelectScrollBar : Component;

/// <summary>Clears the selection when a view opens, because touch and mouse don't need a selected control.</summary>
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

/// <summary>Stores how fast lists scroll when the player uses the remote control of a television.</summary>
public class ScrollInputModifier : Component
{
    [Authored] private float _scrollActionsPerSecond = 100, _scrollRepeatDelay = 0.5f;

    public float ScrollActionsPerSecond => _scrollActionsPerSecond;
    public float ScrollRepeatDelay => _scrollRepeatDelay;
}
