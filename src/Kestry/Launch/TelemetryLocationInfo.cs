using Kestry.Core;
using Kestry.Localization;
using Kestry.Purchasing;

namespace Kestry.Launch;

/// <summary>The locations of the device and of the store account, for analytics.</summary>
public static class TelemetryLocationInfo
{
    private static Action? s_infoChanged;

    static TelemetryLocationInfo() => Statics.Resetting += static () => s_infoChanged = null;

    /// <summary>
    /// Raised by <see cref="Initialize"/>, and when <see cref="StoreLocalization.Locale"/> has changed. Subscribing
    /// twice has no effect.
    /// </summary>
    public static event Action InfoChanged
    {
        add => s_infoChanged = s_infoChanged - value + value;
        remove => s_infoChanged -= value;
    }

    public static string DeviceLocation =>
        CoreServices.Get<ILocalizationService>()?.SystemLocale?.Region.GetTag() ?? "Unknown";

    /// <summary>The currency code of the store account.</summary>
    /// <remarks>Despite its name, it contains no location. The name is only kept for historical reasons.</remarks>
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
