namespace Kestry.Assets;

/// <summary>What becomes of errors around assets: they are thrown, or, when a preference says so, only logged.</summary>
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
