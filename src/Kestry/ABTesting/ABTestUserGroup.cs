using Kestry.Saving;

namespace Kestry.ABTesting;

/// <summary>A group of users in an A/B test. All of them get the same variant of some configurations.</summary>
public sealed class ABTestUserGroup(string name = "", string variant = "", IEnumerable<string>? configsAffected = null)
{
    private const string NameKey = "ABTestUserGroupName", VariantKey = "ABTestUserGroupVariant", ConfigsKey = "ABTestUserGroupConfigs";

    public string Name { get; } = name;
    public string Variant { get; } = variant;
    /// <summary>Keys of the configurations that are different for this group.</summary>
    public List<string> ConfigsAffected { get; } = [.. configsAffected ?? []];

    public string ConfigsText => string.Join(',', ConfigsAffected);
    public bool IsComplete => Name.Length > 0 && Variant.Length > 0 && ConfigsAffected.Count > 0;

    public void Save()
    {
        EncryptKeys();
        SaveManager.Instance.Save(NameKey, Name);
        SaveManager.Instance.Save(VariantKey, Variant);
        SaveManager.Instance.Save(ConfigsKey, ConfigsText);
    }

    /// <summary>Returns null if the name, the variant or the configurations of the group were not saved.</summary>
    public static ABTestUserGroup? Load()
    {
        EncryptKeys();
        var saved = SaveManager.Instance;
        string[] keys = [NameKey, VariantKey, ConfigsKey];
        if (!Array.TrueForAll(keys, saved.ContainsEncryptedKey)) return null;
        return new(saved.Load(NameKey, "")!, saved.Load(VariantKey, "")!, saved.Load(ConfigsKey, "")!.Split(','));
    }

    public static void Delete()
    {
        foreach (var key in (string[])[NameKey, VariantKey, ConfigsKey]) SaveManager.Instance.Remove(key);
    }

    private static void EncryptKeys()
    {
        foreach (var key in (string[])[NameKey, VariantKey, ConfigsKey]) SaveManager.Instance.AddEncryptedKey(key);
    }
}
