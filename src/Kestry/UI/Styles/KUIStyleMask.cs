using Kestry.Collections;

namespace Kestry.UI;

/// <summary>Selects the parts of a style that a widget uses.</summary>
[Flags]
public enum KUIStyleMask
{
    Background = 1,
    SoundEffects = 2,
    Text = 4,
    Default = int.MaxValue
}

/// <remarks>Not used by this app.</remarks>
public enum KUIButtonStyle { Default, Alternate }

[Known]
public sealed class PlatformStyleMaskPair : SerializableKeyValuePair<Platform, KUIStyleMask>;

/// <summary>Style masks for individual platforms, which replace the default mask of a widget.</summary>
[Known]
public sealed class PlatformStyleMaskDictionary
    : EditableSerializableDictionary<Platform, KUIStyleMask, PlatformStyleMaskPair>
{
    /// <summary>If the list contains two style masks for the same platform, uses the first one.</summary>
    public override void OnAfterDeserialize()
    {
        Clear();
        for (int i = 0; i < KeyValuePairList.Count; i++)
        {
            var pair = KeyValuePairList[i];
            // If the platform already has a mask, store this one under a different key, so that it is not lost when the
            // list is saved again.
            this[ContainsKey(pair.Key) ? pair.Key + i : pair.Key] = pair.Value;
        }
    }

    public KUIStyleMask MaskOr(KUIStyleMask defaultMask) =>
        TryGetValue(PlatformUtility.GetTargetPlatform(), out var mask) ? mask : defaultMask;
}

public static class PlatformUtility
{
    /// <summary>Returns the current platform. The exception is for an editor, which this app does not have.</summary>
    public static Platform GetTargetPlatform() =>
        App.Platform == Platform.Mac && App.IsEditor ? Platform.Android : App.Platform;
}
