using Kestry.Saving;

namespace Kestry.Debugging.Dashboard;

/// <summary>The tab that the dashboard shows first.</summary>
public sealed class HomeTab : ContentTab
{
    private const string ClearCloudStorageMessage = "Please close the application immediately.";

    public override string ContentName => "Home";
    protected override string ContentTemplateUri => "com.kestry.debugging.dashboard/HomeTab.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        if (createdObject.Get<HomeTabLayout>() is not { } layout) return;
        if (Objects.FindFirst<Dashboard>() is { } dashboard)
        {
            InitializeToggle(layout.DisplayFPSToggle, dashboard.GetFPSDisplayState(), dashboard.ToggleFPSDisplay);
            bool hasBackground = dashboard.GetFPSDisplayBackgroundState();
            InitializeToggle(layout.DisplayFPSBackgroundToggle, hasBackground, dashboard.ToggleFPSDisplayBackground);
        }
        else Tracewell.Log("HomeTab", "The Home Tab in the Tracewell Dashboard was unable to find the Dashboard. Enabling FPS might result it multiple UI elements.");
        layout.ClearCloudStorageButton?.Click.Add(() =>
        {
            if (SaveManager.IsInstanceNull) return;
            // Has no effect, because the platform has no such storage.
            SaveManager.Instance.DebugClearCloudStorage();
            layout.ActivatePopup(ClearCloudStorageMessage, null);
        });
    }

    private static void InitializeToggle(Toggle? toggle, bool isOn, Action<bool> change)
    {
        if (toggle == null) return;
        toggle.Value = isOn;
        toggle.Changed.Add(change);
    }
}

public sealed class HomeTabLayout : Component
{
    [Authored] private Toggle? _displayFPSToggle = null, _displayFPSBackgroundToggle = null;
    [Authored] private Button? _clearCloudStorageButton = null;
    /// <summary>Covers all other UI elements while the popup is open. Tapping this button closes the popup.</summary>
    [Authored] private Button? _popupButton = null;
    [Authored] private Text? _popupText = null;

    private Action? _popupClosed;

    public Toggle? DisplayFPSToggle => _displayFPSToggle;
    public Toggle? DisplayFPSBackgroundToggle => _displayFPSBackgroundToggle;
    public Button? ClearCloudStorageButton => _clearCloudStorageButton;

    protected override void OnWake() => _popupButton?.Click.Add(ClosePopup);

    /// <param name="popupClosed">Called once, when the popup has closed.</param>
    public void ActivatePopup(string message, Action? popupClosed)
    {
        if (_popupButton == null || _popupText == null) return;
        _popupText.Value = message;
        _popupClosed += popupClosed;
        _popupButton.Object.SetActive(true);
    }

    private void ClosePopup()
    {
        var closed = _popupClosed;
        _popupClosed = null;
        _popupButton!.Object.SetActive(false);
        Guard.Raise(closed);
    }
}
