using Kestry.Analytics;

namespace Kestry.UI;

/// <summary>Logs telemetry events when the button is pressed, released, selected or deselected.</summary>
public class TelemetryButtonEffect : KUIButtonEffect
{
    private const string UserType = "Paid", TokenDelimiter = ".", StateDelimiter = "_", Toggled = "Toggled";

    [Authored] private string _eventName = "";
    [Authored] private bool _logDeselectedEvent = false, _logPressedEvent = false, _logReleasedEvent = false, _logSelectedEvent = false;
    // The user type is always "Paid". _ignoreWhitelist does not change which events are sent.
    [Authored] private bool _prependUserType = true, _ignoreWhitelist = true;

    public Dictionary<string, string> Parameters { get; } = [];

    protected override void OnButtonDeselected(IKUIButton button)
    {
        base.OnButtonDeselected(button);
        if (_logDeselectedEvent) LogEvent("Deselected");
    }

    protected override void OnButtonPressed(IKUIButton button)
    {
        base.OnButtonPressed(button);
        if (_logPressedEvent) LogEvent("Tapped");
    }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (_logReleasedEvent) LogEvent("Released");
    }

    protected override void OnButtonSelected(IKUIButton button)
    {
        base.OnButtonSelected(button);
        if (_logSelectedEvent) LogEvent("Selected");
    }

    private void LogEvent(string eventType)
    {
        // A toggle raises this event before it changes its value, so log the opposite of the current value.
        if (Button is KUIToggle toggle) Parameters[Toggled] = (!toggle.Value).ToString();
        var userType = _prependUserType ? UserType + TokenDelimiter : "";
        KestryTelemetry.LogEvent(userType + _eventName + StateDelimiter + eventType, Parameters, _ignoreWhitelist);
    }
}
