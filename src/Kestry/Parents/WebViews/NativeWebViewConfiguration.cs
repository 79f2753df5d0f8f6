using Kestry.Configurations;
using Kestry.Debugging;
using Kestry.Serialization.Json;

namespace Kestry.WebViews;

/// <summary>Remote configuration of the domains that may be opened.</summary>
/// <remarks>It is loaded as soon as this object is created.</remarks>
public sealed class NativeWebViewConfiguration : FilterableConfiguration
{
    private string[] _whitelist = [], _blacklist = [];

    public override string Key => "NativeWebView";

    public string Whitelist => string.Join(',', _whitelist);
    public string Blacklist => string.Join(',', _blacklist);
    public bool HasWhitelist => _whitelist.Length > 0;
    public bool HasBlacklist => _blacklist.Length > 0;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Load();
    }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        _whitelist = Read(document, nameof(Whitelist)) ?? _whitelist;
        _blacklist = Read(document, nameof(Blacklist)) ?? _blacklist;
    }

    private static string[]? Read(JsonFile document, string key)
    {
        if (document.GetObjectValue(key, null) is not ArrayList domains) return null;
        Tracewell.LogFormat(nameof(NativeWebViewConfiguration), "Loading NativeWebView {0} from Config.", key);
        return [.. domains.OfType<string>()];
    }
}
