namespace Kestry.UserData;

/// <summary>Stores strings that belong to the user and should be transferred to a new device.</summary>
public interface IUserDataProvider
{
    void SaveString(string key, string? value);
    void LoadString(string key, Action<string>? loadComplete);
}

public static class UserDataManager
{
    private static readonly AndroidUserDataProvider s_provider = new();

    public static void SaveString(string key, string? value) => s_provider.SaveString(key, value);
    /// <summary>Passes an empty string to the callback if the key has no value.</summary>
    public static void LoadString(string key, Action<string>? loadComplete) => s_provider.LoadString(key, loadComplete);
}
