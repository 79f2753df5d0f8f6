using Kestry.Analytics;
using Kestry.Configurations;

namespace Kestry.KestryNetwork;

/// <summary>Opens the pages of the publisher's other apps in an app store.</summary>
/// <remarks>The parameters tell the publisher where the player came from.</remarks>
public interface IAppDistributor
{
    void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>
    /// Opens a page that was loaded by <see cref="PreloadProductPage"/>. If the store can't preload pages, opens the
    /// page like <see cref="OpenProductPage"/>.
    /// </summary>
    void OpenPreloadedProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>Loads a page without showing it.</summary>
    void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>True while a store page covers the app.</summary>
    bool StoreViewActive { get; }
    /// <summary>Raised with true when a store page covers the app, and with false when that page has closed.</summary>
    event Action<bool> StoreViewOpened;
}

/// <summary>Opens store pages outside of the app.</summary>
/// <remarks>They do not cover it, so <see cref="StoreViewOpened"/> is never raised.</remarks>
public abstract class AppDistributor : IAppDistributor
{
    private static Action<bool>? s_storeViewOpened;

    static AppDistributor() => Statics.Resetting += static () => s_storeViewOpened = null;

    public event Action<bool> StoreViewOpened
    {
        add => s_storeViewOpened += value;
        remove => s_storeViewOpened -= value;
    }

    public bool StoreViewActive => false;

    public abstract void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters);
    public virtual void OpenPreloadedProductPage(string appIdentifier, Dictionary<string, object> parameters) =>
        OpenProductPage(appIdentifier, parameters);
    public virtual void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters) { }

    protected static void OpenUrl(string url) => App.OpenUrl(url);

    /// <summary>
    /// Returns a parameter that is escaped for a URL, because names and tokens may contain any characters.
    /// </summary>
    protected static string Escaped(Dictionary<string, object> parameters, string name) =>
        Uri.EscapeDataString(parameters.GetValueOrDefault(name)?.ToString() ?? "");
}

public sealed class GooglePlay : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        ArgumentNullException.ThrowIfNull(appIdentifier);
        ArgumentNullException.ThrowIfNull(parameters);
        if (OnlineServices.Instance?.StoreURL is not { Length: > 0 } store)
        {
            Log.Info($"The store page of \"{appIdentifier}\" cannot be opened: OnlineServices has no StoreURL");
            return;
        }
        var link = $"{store.TrimEnd('/')}/store/apps/details?id={Uri.EscapeDataString(appIdentifier)}" +
            $"&utm_campaign={Escaped(parameters, "utm_campaign")}&utm_medium={Escaped(parameters, "utm_medium")}&utm_source={Escaped(parameters, "utm_source")}";
        KestryTelemetry.LogDebug("DEBUG", new() { ["url"] = link });
        KestryNetworkNativeUtilities.OpenGoogleStore(link);
    }
}

/// <summary>Not used by this app, which is not available in this store.</summary>
public sealed class AmazonAppStore : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters) =>
        KestryNetworkNativeUtilities.OpenAmazonStore("amzn://apps/android?p=" + Uri.EscapeDataString(appIdentifier));
}

/// <summary>Not used by this app, which is not available in this store.</summary>
/// <remarks>
/// The app is identified by the entry "id" of <c>parameters</c>. The argument <c>appIdentifier</c> is ignored.
/// </remarks>
public sealed class AppleAppStore : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        PreloadProductPage(appIdentifier, parameters);
        if (OnlineServices.Instance?.StoreURL is { Length: > 0 } store)
            OpenUrl($"{store.TrimEnd('/')}/app/id{Escaped(parameters, "id")}");
    }

    public override void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        ArgumentNullException.ThrowIfNull(parameters);
        // The type of the product (8 stands for apps) and the ID of the publisher.
        parameters["mt"] = "8";
        parameters["pt"] = KestryNetworkService.Configuration?.ProviderToken ?? "";
    }
}

/// <summary>Replaces functions that are implemented natively on phones.</summary>
public static class KestryNetworkNativeUtilities
{
    public static void OpenGoogleStore(string? url)
    {
        if (!string.IsNullOrEmpty(url)) App.OpenUrl(url);
    }

    public static string GetAndroidDeviceArchitecture() =>
        System.Runtime.InteropServices.RuntimeInformation.ProcessArchitecture.ToString();
    public static float GetDeviceVolume() =>
        Core.CoreServices.Get<Hardware.IHardwareService>()?.GetDevice<Hardware.ISpeaker>()?.Volume ?? 0;

    /// <summary>Does nothing, because this device has no such store.</summary>
    public static void OpenAmazonStore(string url) { }

    /// <summary>Does nothing: store pages open in the browser, which the app cannot close.</summary>
    public static void CloseStore() { }
}
