using Kestry.Core;
using Kestry.Localization;
using Kestry.Purchasing;

namespace Kestry.Launch;

/// <summary>Where the device and the account at the shop belong.</summary>
public static class TelemetryLocationInfo
{
    private static Action? s_infoChanged;

    static TelemetryLocationInfo() => Statics.Resetting += static () => s_infoChanged = null;

    /// <summary>A handler is held once.</summary>
    public static event Action InfoChanged
    {
        add => s_infoChanged = s_infoChanged - value + value;
        remove => s_infoChanged -= value;
    }

    public static string DeviceLocation => CoreServices.Get<ILocalizationService>()?.SystemLocale?.Region.GetTag() ?? "Unknown";

    /// <summary>A currency, for historical reasons.</summary>
    public static string StoreLocation => StoreLocalization.Locale.CurrencyCode;

    public static void Initialize()
    {
        StoreLocalization.LocaleChanged -= OnLocaleChanged;
        StoreLocalization.LocaleChanged += OnLocaleChanged;
        OnLocaleChanged(StoreLocalization.Locale);
    }

    private static void OnLocaleChanged(StoreLocale? locale)
    {
        if (!string.IsNullOrEmpty(locale?.CurrencyCode)) Guard.Raise(s_infoChanged);
    }
}
