using Kestry.Extensions;
using Kestry.Saving;

namespace Kestry.Configurations;

/// <summary>Replaces values of a remote configuration if the save data meets certain conditions.</summary>
public sealed class SaveManagerFilter : AnyAllFilter
{
    public enum EValueTypes { Int = 0, Float = 1, Bool = 2, String = 3 }

    public class SaveManagerFilterKeys : AnyAllKeys
    {
        public override string AnyKey => "AnyKeyValuePairs";
        public override string AllKey => "AllKeyValuePairs";
        public string Key => "Key";
        public string ValueType => "ValueType";
        public string ExpectedValue => "ExpectedValue";
    }

    private readonly SaveManagerFilterKeys _keys = new();

    public override AnyAllKeys AnyAllFilterKeys => _keys;

    protected override bool IsAnyValid(ArrayList array) => array.OfType<Hashtable>().Any(IsExpectedValue);
    protected override bool IsAllValid(ArrayList array) => array.OfType<Hashtable>().All(IsExpectedValue);

    public bool IsExpectedValue(Hashtable pair)
    {
        var saved = SaveManager.Instance;
        var key = pair[_keys.Key] as string ?? "";
        bool isExpected = pair.GetValue(_keys.ValueType, EValueTypes.Int) switch
        {
            EValueTypes.Float => saved.Load(key, 0f) == pair.GetValue(_keys.ExpectedValue, 0f),
            EValueTypes.Bool => saved.Load(key, false) == pair.GetValue(_keys.ExpectedValue, false),
            EValueTypes.String => saved.Load(key, "") == pair.GetValue<string>(_keys.ExpectedValue),
            _ => saved.Load(key, 0) == pair.GetValue(_keys.ExpectedValue, 0)
        };
        return isExpected && saved.ContainsKey(key);
    }
}
