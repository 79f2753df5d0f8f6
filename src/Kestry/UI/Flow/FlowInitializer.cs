using Kestry.Core;
using Kestry.Hardware;
using Kestry.Initialization;
using Kestry.LoadingScreens;
using Kestry.Localization;
using Kestry.Platforms;
using Kestry.UI;

namespace Kestry.Flow;

public sealed class FlowSettings : ModuleSettings
{
    [Authored] private string _flowResourcePath = "XML/Flow";
    [Authored] private PlatformSpecificString _initialViewKey = new("SPLASH");
    [Authored] private LoadingScreen? _loadingScreen = null;
    [Authored] private SceneObject? _overlay = null;
    [Authored] private string _storageErrorButtonKey = "OK";
    [Authored] private string _storageErrorMessageKey = "Insufficient free space.";
    [Authored] private string _storageErrorTitleKey = "Error";
    [Authored] private long _requiredFreeSpace = -1;
    [Authored] private bool _isCloudSyncOnSceneChangeEnabled = true;

    public string FlowResourcePath => _flowResourcePath;
    public string? InitialViewKey => _initialViewKey.Value;
    public LoadingScreen? LoadingScreen => _loadingScreen;
    /// <summary>Template of the overlay that dims everything behind a popup.</summary>
    public SceneObject? Overlay => _overlay;
    public string StorageErrorButtonKey => _storageErrorButtonKey;
    public string StorageErrorMessageKey => _storageErrorMessageKey;
    public string StorageErrorTitleKey => _storageErrorTitleKey;
    /// <summary>In bytes.</summary>
    public long RequiredFreeSpace => _requiredFreeSpace;
    /// <summary>Whether saved values are sent to the cloud each time the view changes.</summary>
    public bool IsCloudSyncOnSceneChangeEnabled => _isCloudSyncOnSceneChangeEnabled;
}

/// <summary>
/// Sets up the flow. The first view is shown later, by <see cref="FlowPostInitializationAction"/>, when the rest of the
/// app is initialized.
/// </summary>
public sealed class FlowInitializer : ModuleInitializer<FlowSettings>
{
    public override bool IsModuleInitialized => !FlowManager.IsInstanceNull;

    protected override void InitializeModule()
    {
        var settings = Settings!;
        var flow = FlowManager.Instance;
        flow.SetBackButton(CreateBackButton());
        flow.LoadingScreenTemplate = settings.LoadingScreen;
        flow.OverlayTemplate = settings.Overlay;
        // The default, until the app sets its own.
        flow.AppQuitConfirmationDialog = new AppQuitConfirmationDialog();
        flow.IsCloudSyncOnSceneChangeEnabled = settings.IsCloudSyncOnSceneChangeEnabled;
        flow.Initialize(settings.FlowResourcePath, settings.InitialViewKey);
        if (flow.Views.Count == 0) Fail($"\"{settings.FlowResourcePath}\" contains no views.");
        if (settings.InitialViewKey is { } first && !flow.Views.ContainsKey(first))
            Log.Error($"Settings/Flow.asset.json: _initialViewKey: no {settings.FlowResourcePath}.xml has a view \"{first}\"{Spelling.Hint(first, flow.Views.Keys)}, so the window stays empty");

        var hardware = CoreServices.Get<IHardwareService>();
        if (hardware is null || GetAvailableFreeSpace(hardware) >= GetRequiredFreeSpace(settings))
        {
            Scribe.DiskFull += ReportFullDisk;
            OnSuccess();
        }
        else if (!ShowInsufficientFreeSpaceDialog(settings, OnFailure)) Fail("There is too little free storage space, and no platform service to show the error dialog.");

        // Shows the dialog only once: the game continues, and saves everything as soon as there is space again.
        void ReportFullDisk()
        {
            Scribe.DiskFull -= ReportFullDisk;
            ShowInsufficientFreeSpaceDialog(settings, static () => { });
        }
    }

    public static Platforms.IButton CreateBackButton()
    {
        var button = BackButton.Create();
        button.Object.KeepAcrossScenes();
        return button;
    }

    /// <summary>In bytes. -1 if the device has no storage that could be full.</summary>
    public static long GetAvailableFreeSpace(IHardwareService service)
    {
        ArgumentNullException.ThrowIfNull(service);
        return service.GetDevice<IStorage>()?.AvailableFreeSpace ?? -1;
    }

    public static long GetRequiredFreeSpace(FlowSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        return settings.RequiredFreeSpace;
    }

    /// <summary>Returns false if no platform service can show a dialog.</summary>
    public static bool ShowInsufficientFreeSpaceDialog(FlowSettings settings, Action onConfirm)
    {
        ArgumentNullException.ThrowIfNull(settings);
        if (CoreServices.Get<IPlatformService>()?.CreateNativeDialog() is not { } dialog) return false;
        // The startup is paused until the button is pressed. If the dialog could be closed by a tap beside it, the
        // player would be left with an empty window.
        if (dialog is AndroidNativeDialog closable) closable.IsCancellable = false;
        dialog.Message = GetLocalizedText(settings.StorageErrorMessageKey) ?? settings.StorageErrorMessageKey;
        dialog.Title = GetLocalizedText(settings.StorageErrorTitleKey) ?? settings.StorageErrorTitleKey;
        var buttonText = GetLocalizedText(settings.StorageErrorButtonKey) ?? settings.StorageErrorButtonKey;
        dialog.AddButton(new(0, buttonText, onConfirm));
        dialog.Show();
        return true;
    }

    public static string? GetLocalizedText(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        return CoreServices.Get<ILocalizationService>()?.GetText(key, key);
    }
}

/// <summary>Shows the first view.</summary>
public sealed class FlowPostInitializationAction : ScriptableAction
{
    public override void Invoke()
    {
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.LaunchFromScene(Scene.Active);
    }
}
