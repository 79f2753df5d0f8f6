using Kestry.AgeGates;
using Kestry.Initialization;
using Kestry.Saving;

namespace Kestry.Debugging.Dashboard;

/// <summary>Has the corner of the screen watched, and begins what the panel does from the program's start on.</summary>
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
/// Opens the panel after three quick taps into the upper right corner of the screen, for those who are allowed to and know the access code. Nobody
/// else ever notices anything.
/// </summary>
public sealed class DashboardActivator : Component
{
    /// <summary>Opens the corner for a player. It comes from the maker's servers, or is given to the program when it is started.</summary>
    private const string ActivationKey = "kestry.debugging.dashboard.cloudActivation";

    private const string ActivatorUri = "com.kestry.debugging.dashboard/TracewellDashboardActivator.prefab", DashboardUri = "com.kestry.debugging.dashboard/Dashboard.prefab";
    private const float TapInterval = 0.4f;
    private const int TapsRequiredToActivate = 3;

    private static Handle<SceneObject>? s_activator, s_dashboard;
    private static bool s_isAllowed, s_accessCodeUsedThisSession;

    /// <summary>Shares of the screen's width and height, from its upper right corner.</summary>
    [Authored] private Vector2 _hitZone = Vector2.Zero;

    private Vector2 _measuredScreen;
    private float _timeAtLastTap;
    private int _tapCount;

    static DashboardActivator() => Statics.Resetting += static () =>
    {
        s_activator = s_dashboard = null;
        s_isAllowed = s_accessCodeUsedThisSession = false;
    };

    /// <summary>For whoever starts the program himself: this run can be opened by that code. Nothing of it is saved.</summary>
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
            if (Input.GetTouch(i) is { Phase: TouchPhase.Ended } touch && IsValidInputPosition(touch.Position)) InputOccurred();
    }

    /// <summary>A screen that is turned keeps its corner, which then lies on its side. A window of another size gets a new one.</summary>
    public bool IsValidInputPosition(Vector2 position)
    {
        var screen = Display.Main.RenderingSize;
        bool isTurned = screen != _measuredScreen && screen == new Vector2(_measuredScreen.Y, _measuredScreen.X);
        if (!isTurned) _measuredScreen = screen;
        var corner = _measuredScreen - _hitZone * _measuredScreen;
        return isTurned ? position.X >= corner.Y && position.Y >= corner.X : position.X >= corner.X && position.Y >= corner.Y;
    }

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

    // ---- The panel ----

    /// <summary>It is made when it is first opened, and then stays.</summary>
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
