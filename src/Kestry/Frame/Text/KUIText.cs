namespace Kestry.UI;

/// <summary>A text that can follow the language: it knows the key of what it says.</summary>
public class KUIText : Text
{
    [Authored] private string _localizationKey = "";

    public string LocalizationKey { get => _localizationKey; set => SetLocalizationKey(value); }
    public bool IsLocalized => _localizationKey.Length > 0;

    public FontStyle FontStyle { get => GetStyle(); set => SetStyle(value); }

    public string GetValue() => Value;
    public void SetValue(string? value) => throw new NotImplementedException("on its way");
    public FontStyle GetStyle() => Style;
    public void SetStyle(FontStyle style) => throw new NotImplementedException("on its way");
    public void SetLocalizationKey(string? key) => throw new NotImplementedException("on its way");
    public void UpdateLocalization() => throw new NotImplementedException("on its way");

    public static string? GetLocalizedText(string key, string? defaultValue) => throw new NotImplementedException("on its way");
}
