using Kestry.Core;
using Kestry.Initialization;
using Kestry.Saving.Experimental.Security;

namespace Kestry.Saving.Experimental.Initialization;

public sealed class SavingSettings : ModuleSettings
{
    [Authored] private string[]? _secureKeys = [];

    public IList<string>? SecureKeys => _secureKeys;
}

/// <summary>Starts the saving service with its two stores: one for secure keys, one for all others.</summary>
public sealed class SavingInitializer : ModuleInitializer<SavingSettings>
{
    public override bool IsModuleInitialized => CoreServices.Get<ISavingService>() is not null;

    protected override void InitializeModule()
    {
        var service = CoreServices.Get<ISavingService>();
        if (service is null) CoreServices.Set(service = new SavingService());

        var secure = CreateSecureStorage(Settings!.SecureKeys!);
        secure.Load();
        service.AddStorage(secure);
        var preferences = CreatePlayerPrefsStorage();
        preferences.Load();
        service.AddStorage(preferences);
        OnSuccess();
    }

    public static SecureStorage CreateSecureStorage(IList<string> keys)
    {
        ArgumentNullException.ThrowIfNull(keys);
        var storage = new SecureStorage();
        foreach (var key in keys)
            if (!string.IsNullOrEmpty(key)) storage.AddKey(key);
        return storage;
    }

    public static PlayerPrefsStorage CreatePlayerPrefsStorage()
    {
        var storage = new PlayerPrefsStorage();
        storage.Set(SavingService.Wildcard, "");
        return storage;
    }
}
