namespace Kestry.Assets;

/// <summary>Handles errors of asset handles: throws the exception, or only logs it if a preference says so.</summary>
public static class AssetExceptions
{
    private const string IsThrowEnabledKey = "Kestry.Assets.AssetExceptions.Is_THROW_ENABLED";

    public static bool IsThrowEnabled => Preferences.GetInt(IsThrowEnabledKey, 1) == 1;

    public static void Handle(Exception exception)
    {
        ArgumentNullException.ThrowIfNull(exception);
        if (IsThrowEnabled) throw exception;
        Log.Exception(exception);
    }
}
