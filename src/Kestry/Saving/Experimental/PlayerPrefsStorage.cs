using System.Globalization;

namespace Kestry.Saving.Experimental;

/// <summary>Keeps values among the preferences, whoever wrote them there.</summary>
public sealed class PlayerPrefsStorage : IKeyValueStorage
{
    public bool IsFirstLaunch { get; private set; } = true;

    public void AddKey(string key)
    {
        SavingService.CheckKey(key);
        if (!Preferences.Has(key)) Preferences.Set(key, "");
    }

    /// <summary>It takes what no other store does, also when somebody has just cleared the preferences.</summary>
    public bool ContainsKey(string key) => key == SavingService.Wildcard || Preferences.Has(key);
    public void Clear() => Preferences.DeleteAll();
    public void Save() => Preferences.Save();

    // Only looked at: the telemetry writes it once it has told of the first launch.
    public void Load() => IsFirstLaunch = Preferences.GetInt("FirstLaunch", 1) != 0;

    public void Remove(string key)
    {
        SavingService.CheckKey(key);
        Preferences.Delete(key);
    }

    public T? Get<T>(string key)
    {
        SavingService.CheckKey(key);
        return SavingHelper.FromText<T>(string.Create(CultureInfo.InvariantCulture, $"{Preferences.Get(key)}"));
    }

    public void Set<T>(string key, T value)
    {
        SavingService.CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        var stored = SavingHelper.ToStored(value, static one => one is bool or int or float or string);
        Preferences.Set(key, stored is bool truth ? truth ? 1 : 0 : stored);
    }
}
