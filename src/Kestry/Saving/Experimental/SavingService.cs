using System.Globalization;
using Kestry.Debugging;

namespace Kestry.Saving.Experimental;

/// <summary>
/// Saves values in an ordered list of storages. When loading, the last storage in the list that has a value takes
/// precedence.
/// </summary>
/// <remarks>
/// A value is written to each storage that already contains its key. If the first storage does not contain it, the
/// value is also written to all storages that accept any key.
/// </remarks>
public class SavingService : ISavingService
{
    /// <summary>Storages that accept any key return true for <c>ContainsKey("*")</c>.</summary>
    public const string Wildcard = "*";
    private const string SaveKeyMetadataProviderName = "SaveKeyMetadataProvider";

    private readonly Dictionary<string, object> _overrides = new(StringComparer.Ordinal);
    // Descriptions of keys for developers. Not used by this app.
    private List<SaveKeyMetadataProvider>? _saveKeyMetadataProviders;

    public SavingService()
    {
        App.Quitting += SaveAndLogErrors;
        if (Objects.Find("SavingService") is null)
        {
            var pauseObject = Objects.New("SavingService");
            pauseObject.Add<ApplicationPauseHandler>().Invoked += (_, isPaused) =>
            {
                if (isPaused) SaveAndLogErrors();
            };
            pauseObject.KeepAcrossScenes();
        }
        LoadMetadata();
    }

    /// <remarks>Not used by this app.</remarks>
    public static bool IsProductionBuild => false;
    public List<IKeyValueStorage?> Stores { get; protected set; } = [];
    public bool IsFirstLaunch => GetStorage<PlayerPrefsStorage>()?.IsFirstLaunch ?? true;

    public void AddStorage(IKeyValueStorage storage)
    {
        ArgumentNullException.ThrowIfNull(storage);
        if (!Stores.Contains(storage)) Stores.Add(storage);
    }

    public T? GetStorage<T>() where T : class => Stores.OfType<T>().FirstOrDefault();
    public bool ContainsKey(string key) => Stores.Any(store => store?.ContainsKey(key) == true);

    // ---- Values ----

    public virtual void Save<T>(string key, T value)
    {
        CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        bool firstHasIt = false;
        for (int i = 0; i < Stores.Count; i++)
        {
            if (Stores[i] is not { } store) continue;
            if (store.ContainsKey(key))
            {
                store.Set(key, value);
                firstHasIt |= i == 0;
            }
            // If the key is not in the first storage of the list, the value is also written to all storages that accept
            // any key.
            else if (!firstHasIt && store.ContainsKey(Wildcard)) store.Set(key, value);
        }
    }

    public virtual T? Load<T>(string key, T? defaultValue)
    {
        ArgumentNullException.ThrowIfNull(key);
        if (TryLoadOverride(key, out T? overridden)) return overridden ?? defaultValue;
        var result = defaultValue;
        foreach (var store in Stores)
            // SecureStorage.ContainsKey is also true for registered keys without a value, so call HasValue instead.
            if (store is Security.SecureStorage secure ? secure.HasValue(key) : store?.ContainsKey(key) == true)
                result = SavingHelper.ReadIfPossible(key, () => store.Get<T>(key), result);
        return result;
    }

    public void DeleteKey(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        foreach (var store in Stores)
            if (store?.ContainsKey(key) == true) store.Remove(key);
    }

    public void DeleteAll()
    {
        foreach (var store in Stores)
        {
            store?.Clear();
            store?.Save();
        }
    }

    /// <summary>Saves every store, even if an earlier one fails.</summary>
    /// <remarks>The first exception is thrown at the end, as an <see cref="IOException"/>.</remarks>
    public void Save()
    {
        Exception? first = null;
        foreach (var store in Stores)
            try
            {
                store?.Save();
            }
            catch (Exception e)
            {
                first ??= e;
            }
        if (first is not null) throw new IOException(first.Message, first);
    }

    private void SaveAndLogErrors() => Guard.Run(Save, this);

    // ---- Overrides: in memory only ----

    public void SetOverride<T>(string key, T value)
    {
        CheckKey(key);
        ArgumentNullException.ThrowIfNull(value);
        _overrides[key] = value;
    }

    public bool HasOverride(string key) => !string.IsNullOrEmpty(key) && _overrides.ContainsKey(key);

    public void RemoveOverride(string key)
    {
        if (!string.IsNullOrEmpty(key)) _overrides.Remove(key);
    }

    private bool TryLoadOverride<T>(string key, out T? value)
    {
        value = default;
        if (!_overrides.TryGetValue(key, out var overridden)) return false;
        try
        {
            if (overridden is T typed)
                value = typed;
            else if (SavingHelper.IsValueTypeOrString(typeof(T)))
                value = (T)Convert.ChangeType(overridden, typeof(T), CultureInfo.InvariantCulture);
            else
                value = SavingHelper.Deserialize<T>($"{overridden}");
            return true;
        }
        catch (Exception)                                   // deserializing can throw any type of exception
        {
            Tracewell.LogWarning("SavingService", $"Override {key} is invalid!");
            return false;
        }
    }

    internal static void CheckKey(string key)
    {
        ArgumentNullException.ThrowIfNull(key);
        if (key.Length == 0) throw new ArgumentException("key");
    }

    // ---- Key metadata ----

    private void LoadMetadata()
    {
        var locations = Content.Locations(SaveKeyMetadataProviderName);
        locations.Completed += found =>
        {
            if (found.Result is not { Count: > 0 } all) return;
            Content.LoadAll<SaveKeyMetadataProvider>(all).Completed += loaded =>
            {
                if (loaded.Result is { } providers) _saveKeyMetadataProviders = [.. providers];
                loaded.Release();
            };
        };
    }
}

/// <summary>Raises an event when the app is paused or resumed. Losing the focus counts as a pause.</summary>
public sealed class ApplicationPauseHandler : Component
{
    public event Action<ApplicationPauseHandler, bool>? Invoked;

    protected override void OnPaused(bool paused) => Guard.Raise(Invoked, this, paused);

    // Desktop apps are rarely paused, so save when the window loses focus.
    protected override void OnFocused(bool focused)
    {
        if (!focused) Guard.Raise(Invoked, this, true);
    }
}
