namespace Kestry.Ratings.Distribution;

/// <summary>The app store that the app was installed from.</summary>
/// <remarks>It has a page about the app, and players can rate the app there.</remarks>
public abstract class AppDistributionPlatform
{
    static AppDistributionPlatform() => Statics.Resetting += static () => Configuration = null;

    /// <summary>Raised when a browser has opened the store page.</summary>
    public event Action? PageOpened;

    protected static RateThisAppConfiguration? Configuration { get; private set; }

    public string BaseProductPageUri => Configuration?.Url ?? "";

    /// <summary>Name of the query parameter for the app's identifier.</summary>
    protected abstract string IdentifierKey { get; }

    public static AppDistributionPlatform Create(RateThisAppConfiguration config)
    {
        ArgumentNullException.ThrowIfNull(config);
        Configuration = config;
        return new GooglePlay();
    }

    /// <param name="parameters">Additional query parameters. The identifier is added to this dictionary.</param>
    public void OpenProductPage(string appIdentifier, IDictionary<string, string>? parameters)
    {
        ArgumentNullException.ThrowIfNull(appIdentifier);
        parameters ??= new Dictionary<string, string>();
        parameters[IdentifierKey] = appIdentifier;
        OpenPage(appIdentifier, ToQueryString(parameters)!);
    }

    /// <summary>Asks the player for a rating with the app's own dialog.</summary>
    /// <remarks>Overridden for stores that can provide a dialog.</remarks>
    public virtual void TriggerRating() => ShowPrompt();

    public static void ShowPrompt() =>
        new RateThisAppDialogBuilder { UseAgeGate = Configuration?.UseAgeGate ?? true, MaxAgeGateAttempts = 2 }.Show();

    public static string? ToQueryString(IDictionary<string, string>? parameters) => parameters switch
    {
        null => null,
        { Count: 0 } => "",
        _ => "?" + string.Join('&', parameters.Select(Escape))
    };

    private static string Escape(KeyValuePair<string, string> parameter) =>
        $"{Uri.EscapeDataString(parameter.Key)}={Uri.EscapeDataString(parameter.Value)}";

    protected virtual void OpenPage(string appIdentifier, string query)
    {
        if (BaseProductPageUri.Length > 0) Open(BaseProductPageUri + query);
    }

    protected void Open(string url)
    {
        if (App.OpenUrl(url)) Guard.Raise(PageOpened);
    }
}
