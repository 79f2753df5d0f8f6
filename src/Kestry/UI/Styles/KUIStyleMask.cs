using Kestry.Collections;

namespace Kestry.UI;

/// <summary>Which parts of a style a widget takes.</summary>
[Flags]
public enum KUIStyleMask
{
    Background = 1,
    SoundEffects = 2,
    Text = 4,
    Default = int.MaxValue
}

/// <remarks>Nobody in this program uses it.</remarks>
public enum KUIButtonStyle { Default, Alternate }

[Known]
public sealed class PlatformStyleMaskPair : SerializableKeyValuePair<Platform, KUIStyleMask>;

/// <summary>Widgets may take other parts of a style on some platforms.</summary>
[Known]
public sealed class PlatformStyleMaskDictionary : EditableSerializableDictionary<Platform, KUIStyleMask, PlatformStyleMaskPair>
{
    /// <summary>A platform that is listed again is kept under the number that follows from its place in the list.</summary>
    public override void OnAfterDeserialize()
    {
        Clear();
        for (int i = 0; i < KeyValuePairList.Count; i++)
        {
            var pair = KeyValuePairList[i];
            this[ContainsKey(pair.Key) ? pair.Key + i : pair.Key] = pair.Value;
        }
    }

    public KUIStyleMask MaskOr(KUIStyleMask otherwise) => TryGetValue(PlatformUtility.GetTargetPlatform(), out var mask) ? mask : otherwise;
}

public static class PlatformUtility
{
    public static Platform GetTargetPlatform() => App.Platform == Platform.Mac && App.IsEditor ? Platform.Android : App.Platform;
}
