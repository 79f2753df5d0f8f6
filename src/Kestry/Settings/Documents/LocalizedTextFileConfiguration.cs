using Kestry.Configurations;
using Kestry.Core;
using Kestry.Debugging;
using Kestry.Localization;
using Kestry.Serialization.Json;

namespace Kestry.Settings;

/// <summary>
/// Base class of remote configurations that contain a long text in several languages, such as the privacy policy. Each
/// text is a list of lines.
/// </summary>
public abstract class LocalizedTextFileConfiguration : FilterableConfiguration
{
    private const string LogTag = nameof(LocalizedTextFileConfiguration), DefaultLocale = "en";

    private Dictionary<string, string> _texts = [];

    protected abstract string TitleLocalizationKey { get; }

    public string Title => CoreServices.Get<ILocalizationService>()?.GetText(TitleLocalizationKey, "") ?? "";
    public string Text => GetLocalizedContent();

    protected override void LoadFromJsonFile(JsonFile document)
    {
        var texts = new Dictionary<string, string>();
        foreach (DictionaryEntry entry in document.Values)
        {
            if (entry is not { Key: string locale, Value: Hashtable table }) continue;
            var lines = (table["Content"] as ArrayList ?? []).Cast<object?>();
            texts[locale] = string.Concat(lines.Select(static line => $"{line as string}\n"));
        }
        // If a new version of the configuration contains no texts, keep the earlier ones. Parents must always be able
        // to read texts such as the privacy policy.
        if (texts.Values.All(string.IsNullOrEmpty)) Log.ErrorOnce($"Could not load {Key} from config file.");
        else _texts = texts;
    }

    public string GetLocalizedContent()
    {
        var id = CoreServices.Get<ILocalizationService>()?.Locale?.ID;
        if (id is not null && _texts.TryGetValue(id, out var text)) return text;
        Tracewell.LogWarningFormat(LogTag, "No localized content found for \"{0}\"; defaulting to \"{1}\".", id, DefaultLocale);
        if (_texts.TryGetValue(DefaultLocale, out text)) return text;
        Log.Error($"document \"{Key}\": No content found for {DefaultLocale}");
        return "";
    }
}

public sealed class PrivacyPolicyConfiguration : LocalizedTextFileConfiguration
{
    public override string Key => "PrivacyPolicy";
    protected override string TitleLocalizationKey => "SETTINGS_PRIVACY_POLICY_BUTTON";
}

public sealed class UserAgreementConfiguration : LocalizedTextFileConfiguration
{
    public override string Key => "UserAgreement";
    protected override string TitleLocalizationKey => "SETTINGS_USER_AGREEMENT_BUTTON";
}

public sealed class HelpAndFaqConfiguration : LocalizedTextFileConfiguration
{
    public override string Key => "HelpAndFaq";
    protected override string TitleLocalizationKey => "SETTINGS_HELP_BUTTON";
}
