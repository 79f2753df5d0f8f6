using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Saving.Experimental.Security;

namespace Kestry.Saving.Experimental.Initialization;

public sealed class SavingSettings : ModuleSettings
{
    [Authored] private string[]? _secureKeys = [];

    /// <summary>Keys whose values are stored in the signed save file instead of the preferences.</summary>
    public IList<string>? SecureKeys => _secureKeys;
}

/// <summary>
/// Creates the saving service with its two storages: one for the values whose keys are listed in
/// <see cref="SavingSettings.SecureKeys"/>, and one for all other values.
/// </summary>
public sealed class SavingInitializer : ModuleInitializer<SavingSettings>
{
    private const string UseSnapshotConfigKey = "UseSnapshotSavingService";

    public override bool IsModuleInitialized => CoreServices.Get<ISavingService>() is not null;

    protected override void InitializeModule()
    {
        var service = CoreServices.Get<ISavingService>();
        if (service is null)
        {
            CoreServices.Set(service = new SavingService());
            ConfigurationManager.OnConfigManagerInitialized += OnConfigurationsInitialized;
            OnConfigurationsInitialized();
        }
        var secure = CreateSecureStorage(Settings!.SecureKeys!);
        secure.Load();
        service.AddStorage(secure);
        var preferences = CreatePlayerPrefsStorage();
        preferences.Load();
        service.AddStorage(preferences);
        OnSuccess();
    }

    /// <summary>
    /// If the remote configuration enables snapshots, replaces the saving service with one that also keeps snapshots of
    /// all saved data. The new service uses the same storages.
    /// </summary>
    public static void OnConfigurationsInitialized()
    {
        if (ConfigurationManager.IsInstanceNull) return;
        if (ConfigurationManager.Instance.GetBoolValue(UseSnapshotConfigKey, false))
            CoreServices.Set<ISavingService>(new SnapshotSavingService(CoreServices.Get<ISavingService>()!));
    }

    public static SecureStorage CreateSecureStorage(IList<string> keys)
    {
        ArgumentNullException.ThrowIfNull(keys);
        var storage = new SecureStorage();
        foreach (var key in keys)
            if (!string.IsNullOrEmpty(key)) storage.AddKey(key);
        return storage;
    }

    public static PlayerPrefsStorage CreatePlayerPrefsStorage() => new();
}
