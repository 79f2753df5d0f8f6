using Kestry.AgeGates;
using Kestry.Initialization;
using Kestry.Saving;

namespace Kestry.Debugging.Dashboard;

/// <summary>
/// Enables the gesture that opens the dashboard, and starts those tabs that are set to run from launch.
/// </summary>
public sealed class DashboardInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        DashboardActivator.Initialize();
        Dashboard.Prewarm();
        OnSuccess();
    }
}

/// <summary>
/// Opens the dashboard after three quick taps in the upper right corner of the screen, if <see cref="ActivationKey"/>
/// allows it.
/// </summary>
/// <remarks>Asks for the access code, unless the dashboard has already been opened in this session.</remarks>
public sealed class DashboardActivator : Component
{
    /// <summary>
    /// Key of the saved value that determines whether the dashboard can be opened. The publisher's servers can set it.
    /// <see cref="Allow"/> overrides it for one session.
    /// </summary>
    private const string ActivationKey = "kestry.debugging.dashboard.cloudActivation";

    private const string ActivatorUri = "com.kestry.debugging.dashboard/TracewellDashboardActivator.prefab", DashboardUri = "com.kestry.debugging.dashboard/Dashboard.prefab";
    private const float TapInterval = 0.4f;
    private const int TapsRequiredToActivate = 3;

    private static Handle<SceneObject>? s_activator, s_dashboard;
    private static bool s_isAllowed, s_accessCodeUsedThisSession;

    /// <summary>Size of the corner that reacts to taps, as fractions of the screen's width and height.</summary>
    [Authored] private Vector2 _hitZone = Vector2.Zero;

    private Vector2 _measuredScreen;
    private float _timeAtLastTap;
    private int _tapCount;

    static DashboardActivator() => Statics.Resetting += static () =>
    {
        s_activator = s_dashboard = null;
        s_isAllowed = s_accessCodeUsedThisSession = false;
    };

    /// <summary>Allows the dashboard for this session, with this access code.</summary>
    /// <remarks>Call it before <see cref="Initialize"/>. Nothing is saved.</remarks>
    public static void Allow(string accessCode) => s_isAllowed = AccessCodeAgeGate.SetAccessCode(accessCode);

    public static void Initialize()
    {
        if (s_isAllowed) SaveManager.Instance.Overrides[ActivationKey] = 1;
        s_activator ??= Engine.Content.Instantiate(ActivatorUri).WhenLoaded(static made => made.KeepAcrossScenes());
    }

    // ---- Taps ----

    protected override void Update()
    {
        if (Input.TouchCount == 0)
        {
            if (Input.MouseReleased(0) && IsValidInputPosition(Input.MousePosition)) InputOccurred();
            return;
        }
        for (int i = 0; i < Input.TouchCount; i++)
            if (Input.GetTouch(i) is { Phase: TouchPhase.Ended } touch && IsValidInputPosition(touch.Position))
                InputOccurred();
    }

    /// <summary>Returns whether a position is in the corner that reacts to taps.</summary>
    /// <remarks>The corner rotates with the screen, and is resized with the window.</remarks>
    public bool IsValidInputPosition(Vector2 position)
    {
        var screen = Display.Main.RenderingSize;
        bool isTurned = screen != _measuredScreen && screen == new Vector2(_measuredScreen.Y, _measuredScreen.X);
        if (!isTurned) _measuredScreen = screen;
        var corner = _measuredScreen - _hitZone * _measuredScreen;
        if (isTurned) corner = new(corner.Y, corner.X);
        return position.X >= corner.X && position.Y >= corner.Y;
    }

    /// <summary>Counts a tap in the corner. After the third quick one, opens the dashboard if it is allowed.</summary>
    public void InputOccurred()
    {
        float now = (float)Clock.Time;
        _tapCount = now <= _timeAtLastTap + TapInterval ? _tapCount + 1 : 1;
        _timeAtLastTap = now;
        if (_tapCount < TapsRequiredToActivate) return;
        _tapCount = 0;
        if (!SaveManager.Instance.Load(ActivationKey, false)) _timeAtLastTap = 0;
        else if (s_accessCodeUsedThisSession || Dashboard.IsLocked) ActivateDashboard();
        else AccessCodeAgeGate.Show(ActivateDashboard);
    }

    // ---- The dashboard ----

    /// <summary>Opens the dashboard. It is created at the first call, and then kept.</summary>
    public static void ActivateDashboard()
    {
        s_accessCodeUsedThisSession = true;
        if (s_dashboard is null)
            s_dashboard = Engine.Content.Instantiate(DashboardUri).WhenLoaded<Dashboard>(static dashboard =>
            {
                dashboard.Object.KeepAcrossScenes();
                dashboard.Activate();
            });
        else if (s_dashboard.Result is { } made) made.Need<Dashboard>().Activate();
    }
}
