using System.Globalization;

namespace Kestry.Saving.Experimental;

/// <summary>Stores values of the <see cref="SavingService"/> in the preferences.</summary>
/// <remarks>Can also read preferences that other code has saved.</remarks>
public sealed class PlayerPrefsStorage : IKeyValueStorage
{
    public bool IsFirstLaunch { get; private set; } = true;

    public void AddKey(string key)
    {
        SavingService.CheckKey(key);
        if (!Preferences.Has(key)) Preferences.Set(key, "");
    }

    /// <summary>Always true for <see cref="SavingService.Wildcard"/>, because this storage accepts any key.</summary>
    public bool ContainsKey(string key) => key == SavingService.Wildcard || Preferences.Has(key);
    public void Clear() => Preferences.DeleteAll();
    public void Save() => Preferences.Save();

    // Telemetry sets this preference to 0 at the second launch.
    public void Load() => IsFirstLaunch = Preferences.GetInt("FirstLaunch", 1) != 0;

    public void Remove(string key)
    {
        SavingService.CheckKey(key);
        Preferences.Delete(key);
    }

    public T? Get<T>(string key)
    {
        SavingService.CheckKey(key);
        return SavingHelper.ParseStored<T>(string.Create(CultureInfo.InvariantCulture, $"{Preferences.Get(key)}"));
    }

    public void Set<T>(string key, T value)
    {
        SavingService.CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        var stored = SavingHelper.ToStored(value, static candidate => candidate is bool or int or float or string);
        Preferences.Set(key, stored is bool flag ? flag ? 1 : 0 : stored);
    }
}
