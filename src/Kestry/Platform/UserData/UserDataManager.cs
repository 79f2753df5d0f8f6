namespace Kestry.UserData;

/// <summary>Where texts about the user are kept that should follow to a new device.</summary>
public interface IUserDataProvider
{
    void SaveString(string key, string? value);
    void LoadString(string key, Action<string>? loadComplete);
}

public static class UserDataManager
{
    private static readonly AndroidUserDataProvider s_provider = new();

    public static void SaveString(string key, string? value) => s_provider.SaveString(key, value);
    /// <summary>Empty when there is none.</summary>
    public static void LoadString(string key, Action<string>? loadComplete) => s_provider.LoadString(key, loadComplete);
}
