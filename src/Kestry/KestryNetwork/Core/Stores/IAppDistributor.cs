using Kestry.Analytics;
using Kestry.Configurations;

namespace Kestry.KestryNetwork;

/// <summary>Shows the pages of the maker's other programs in a shop. Their parameters tell the maker where somebody came from.</summary>
public interface IAppDistributor
{
    void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>One that may have been prepared.</summary>
    void OpenPreloadedProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>Shows nothing yet.</summary>
    void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters);
    /// <summary>A shop's page lies over the program.</summary>
    bool StoreViewActive { get; }
    event Action<bool> StoreViewOpened;
}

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
    public virtual void OpenPreloadedProductPage(string appIdentifier, Dictionary<string, object> parameters) => OpenProductPage(appIdentifier, parameters);
    public virtual void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters) { }

    protected static void OpenUrl(string url) => App.OpenUrl(url);

    /// <summary>For an address: names and tokens may hold anything.</summary>
    protected static string Escaped(Dictionary<string, object> parameters, string name) => Uri.EscapeDataString(parameters.GetValueOrDefault(name)?.ToString() ?? "");
}

public sealed class GooglePlay : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        ArgumentNullException.ThrowIfNull(appIdentifier);
        ArgumentNullException.ThrowIfNull(parameters);
        if (OnlineServices.Instance?.StoreURL is not { Length: > 0 } store)
        {
            Log.Info($"there is no shop to show \"{appIdentifier}\" in");
            return;
        }
        var link = $"{store.TrimEnd('/')}/store/apps/details?id={Uri.EscapeDataString(appIdentifier)}" +
            $"&utm_campaign={Escaped(parameters, "utm_campaign")}&utm_medium={Escaped(parameters, "utm_medium")}&utm_source={Escaped(parameters, "utm_source")}";
        KestryTelemetry.LogDebug("DEBUG", new() { ["url"] = link });
        KestryNetworkNativeUtilities.OpenGoogleStore(link);
    }
}

/// <summary>This program is not sold there.</summary>
public sealed class AmazonAppStore : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters) =>
        KestryNetworkNativeUtilities.OpenAmazonStore("amzn://apps/android?p=" + Uri.EscapeDataString(appIdentifier));
}

/// <summary>Nor there. The parameter "id" names the page.</summary>
public sealed class AppleAppStore : AppDistributor
{
    public override void OpenProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        PreloadProductPage(appIdentifier, parameters);
        if (OnlineServices.Instance?.StoreURL is { Length: > 0 } store) OpenUrl($"{store.TrimEnd('/')}/app/id{Escaped(parameters, "id")}");
    }

    public override void PreloadProductPage(string appIdentifier, Dictionary<string, object> parameters)
    {
        ArgumentNullException.ThrowIfNull(parameters);
        parameters["mt"] = "8";
        parameters["pt"] = KestryNetworkService.Configuration?.ProviderToken ?? "";
    }
}

/// <summary>What a phone would have to do itself.</summary>
public static class KestryNetworkNativeUtilities
{
    public static void OpenGoogleStore(string? url)
    {
        if (!string.IsNullOrEmpty(url)) App.OpenUrl(url);
    }

    public static string GetAndroidDeviceArchitecture() => System.Runtime.InteropServices.RuntimeInformation.ProcessArchitecture.ToString();
    public static float GetDeviceVolume() => Core.CoreServices.Get<Hardware.IHardwareService>()?.GetDevice<Hardware.ISpeaker>()?.Volume ?? 0;

    /// <summary>There is no such shop on this device.</summary>
    public static void OpenAmazonStore(string url) { }

    /// <summary>A page opens in the browser, which is not ours to close.</summary>
    public static void CloseStore() { }
}
