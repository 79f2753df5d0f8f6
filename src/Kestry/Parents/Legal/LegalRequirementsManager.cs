using Kestry.Analytics;
using Kestry.Initialization;
using Kestry.Saving;
using Kestry.UI;

namespace Kestry.Legal;

/// <summary>
/// Determines whether there is a message about the legal terms that the player has not confirmed yet.
/// </summary>
public static class LegalRequirementsManager
{
    private const string LastShownAppVersion = "LastShownAppVersion", LastShownConfigKey = "LastShownConfigKey";

    static LegalRequirementsManager() => Statics.Resetting += static () => Configuration = null;

    public static LegalPopupConfiguration? Configuration { get; private set; }

    /// <summary>
    /// True if the player still has to confirm a message, or if this is not known yet because the server has not
    /// answered.
    /// </summary>
    public static bool IsPopupPending => Configuration is not { IsFromServer: true } || ShouldShowPopup();

    public static void Initialize() =>
        Configuration = KUIInitializer.Load<LegalPopupConfiguration>("DynamicConfigs/LegalPopup");

    public static bool ShouldShowPopup() =>
        Configuration is { Enabled: true } popup && HasLocalizedString(popup.MessageKey) && ShouldShowCurrentPopup();

    /// <summary>Returns whether the current message has not been confirmed yet in this version of the app.</summary>
    public static bool ShouldShowCurrentPopup()
    {
        if (SaveManager.Instance.Load(LastShownAppVersion, "") != App.Version) return true;
        return SaveManager.Instance.Load(LastShownConfigKey, "") != Configuration?.MessageKey;
    }

    public static bool HasLocalizedString(string key) =>
        key.Length > 0 && KUIText.GetLocalizedText(key, null) is { Length: > 0 } text && text != key;

    public static void SaveLastShown()
    {
        SaveManager.Instance.Save(LastShownAppVersion, App.Version);
        SaveManager.Instance.Save(LastShownConfigKey, Configuration?.MessageKey ?? "");
    }
}

public sealed class LegalInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        LegalRequirementsManager.Initialize();
        OnSuccess();
    }
}

public static class LegalPopupTelemetry
{
    public static void LogEvent(string name, Dictionary<string, string>? parameters = null) =>
        KestryTelemetry.LogEvent(name, parameters, false);
}
