using System.Collections.Specialized;

namespace Kestry.Platforms;

/// <summary>The app store that distributes this app. Its methods are in <see cref="DistributionService"/>.</summary>
public interface IDistributionService;

/// <remarks>Not used by this app, although <see cref="PlatformsInitializer"/> registers it.</remarks>
public abstract class DistributionService : IDistributionService
{
    /// <param name="parameters">Added to the URL as query parameters.</param>
    public abstract void OpenProductPage(string appIdentifier, NameValueCollection? parameters = null);

    public static string ToQueryString(NameValueCollection parameters)
    {
        ArgumentNullException.ThrowIfNull(parameters);
        return string.Join('&', parameters.AllKeys.SelectMany(Escape));

        IEnumerable<string> Escape(string? key)
        {
            var values = parameters.GetValues(key) ?? [];
            return values.Select(value => $"{Uri.EscapeDataString(key ?? "")}={Uri.EscapeDataString(value)}");
        }
    }

    protected static void OpenProductPage(
        string page, string idParameter, string appIdentifier, NameValueCollection? parameters)
    {
        ArgumentNullException.ThrowIfNull(appIdentifier);
        parameters ??= [];
        parameters.Set(idParameter, appIdentifier);
        App.OpenUrl($"{page}?{ToQueryString(parameters)}");
    }
}

public sealed class GoogleDistributionService : DistributionService
{
    public override void OpenProductPage(string appIdentifier, NameValueCollection? parameters = null) =>
        OpenProductPage("https://play.google.com/store/apps/details", "id", appIdentifier, parameters);
}

/// <remarks>Not used by this app.</remarks>
public sealed class AmazonDistributionService : DistributionService
{
    public override void OpenProductPage(string appIdentifier, NameValueCollection? parameters = null) =>
        OpenProductPage("https://www.amazon.com/gp/mas/dl/android", "p", appIdentifier, parameters);
}
