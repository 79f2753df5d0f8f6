using Kestry.Patterns.Singleton;

namespace Kestry.UserData;

/// <summary>
/// Loads saved strings that belong to the user, such as IDs, and calls back when all of them have been loaded.
/// </summary>
public abstract class LoadUserData<T> : Singleton<T> where T : LoadUserData<T>, new()
{
    private Action? _loadComplete;
    private bool _userDataLoaded, _dataLoadInitialized;
    private int _loadingKeys;

    public bool UserDataLoaded => _userDataLoaded;

    public override void Initialize() => LoadData(null);

    /// <summary>Override this to call <see cref="LoadString"/> once for each value of the user data.</summary>
    protected abstract void LoadData();

    /// <summary>Calls the callback when all strings have been loaded.</summary>
    /// <remarks>If none are being loaded, calls it before this method returns.</remarks>
    public void LoadData(Action? loadComplete)
    {
        _loadComplete += loadComplete;
        if (!_dataLoadInitialized)
        {
            _dataLoadInitialized = true;
            LoadData();
        }
        OnLoadComplete();
    }

    public bool IsLoadInProgress() => _loadingKeys > 0;

    protected void LoadString(string key, Action<string>? loadComplete)
    {
        _loadingKeys++;
        Log.Debug("LoadUserData Incrementing loading counter for key: " + key);
        UserDataManager.LoadString(key, text =>
        {
            Log.Debug("LoadUserData decrementing loading counter for key: " + key);
            _loadingKeys--;
            Guard.Raise(loadComplete, text);
            OnLoadComplete();
        });
    }

    public void OnLoadComplete()
    {
        if (_loadingKeys != 0) return;
        _userDataLoaded = true;
        if (_loadComplete is not { } callbacks) return;
        _loadComplete = null;
        Log.Debug("LoadUserData OnLoadComplete");
        Guard.Raise(callbacks);
    }
}
