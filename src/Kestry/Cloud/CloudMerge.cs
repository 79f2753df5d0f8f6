using System.Globalization;

namespace Kestry.Saving.Cloud;

/// <summary>What a device knows about its own value of a key.</summary>
internal enum SyncState
{
    /// <summary>The device has neither uploaded nor downloaded this key. For example, an older version of the app has only saved it on the device.</summary>
    NeverSynchronized,
    /// <summary>The value was uploaded or downloaded, and has not changed on this device since then.</summary>
    Synchronized,
    /// <summary>
    /// The player has changed the value on this device since it was synchronized. After the installation, changes before the first download count as well, unless
    /// <see cref="KeyValue.CancelRead"/> is false.
    /// </summary>
    Changed
}

internal enum Survivor { OnDevice, InCloud, Both }

internal static class CloudMerge
{
    /// <summary>Decides which value of a key survives when a device downloads the values in the cloud. The survivor replaces the other value.</summary>
    /// <remarks>
    /// The first line that applies counts:
    /// <code>
    /// Only one side has a value                                              this value survives
    /// The player has changed the value on this device (see SyncState)        the value on this device survives
    /// The number in the cloud is higher                                      the value in the cloud survives
    /// The value on this device was never synchronized                        the value on this device survives
    /// Otherwise: another device has changed the value in the cloud           both survive, until the player changes the value on this device
    /// </code>
    /// </remarks>
    /// <param name="onDevice">Null if there is no value.</param>
    /// <param name="inCloud">Null if there is no value.</param>
    public static Survivor Choose(string? onDevice, string? inCloud, SyncState state)
    {
        if (onDevice == inCloud) return Survivor.Both;
        if (onDevice is null) return Survivor.InCloud;
        if (inCloud is null || state == SyncState.Changed) return Survivor.OnDevice;
        if (IsNumber(onDevice, out double own) && IsNumber(inCloud, out double other) && other > own) return Survivor.InCloud;
        return state == SyncState.NeverSynchronized ? Survivor.OnDevice : Survivor.Both;
    }

    private static bool IsNumber(string text, out double number) => double.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number);
}
