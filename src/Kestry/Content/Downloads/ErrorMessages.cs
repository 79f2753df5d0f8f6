using Kestry.Core;
using Kestry.Localization;

namespace Kestry.Downloads;

/// <summary>Explains to the player why a download has failed.</summary>
public static class ErrorMessages
{
    public static string GetErrorMessageKey(FailReason reason) => reason switch
    {
        FailReason.Cancelled => "ERROR_DOWNLOAD_CANCELLED",
        FailReason.CannotConnectToInternet => "ERROR_NO_INTERNET",
        FailReason.DiskFull => "ERROR_DISK_FULL",
        FailReason.InvalidResponse => "ERROR_RETRIEVE_CONTENT",
        FailReason.TimeOut => "ERROR_DOWNLOAD_TIMEOUT",
        _ => "ERROR_UNEXPECTED"
    };

    /// <summary>
    /// Returns a message in the player's language, or the key of the message if there is no text for it.
    /// </summary>
    public static string GetDownloadFailureErrorMessage(FailReason reason)
    {
        var key = GetErrorMessageKey(reason);
        return CoreServices.Get<ILocalizationService>()?.GetText(key, null) ?? key;
    }
}
