using System.Globalization;

namespace Kestry.Saving.Cloud;

/// <summary>What a device knows about its own value of a key.</summary>
/// <remarks>Saved beside the value, so a copy of the save data contains both.</remarks>
internal enum SyncState
{
    /// <summary>The device has neither uploaded nor downloaded this key.</summary>
    /// <remarks>For example, an older version of the app has only saved it on the device.</remarks>
    NeverSynchronized,
    /// <summary>The value was uploaded or downloaded, and has not changed on this device since then.</summary>
    /// <remarks>Another device may have changed it in the cloud.</remarks>
    Synchronized,
    /// <summary>
    /// The player has changed the value on this device, and the service has not confirmed the upload yet. While a
    /// download is due, keys that were never synchronized don't get this state, so that a higher number in the cloud
    /// survives. Exception: after the installation, keys with <see cref="KeyValue.CancelRead"/> do.
    /// </summary>
    Changed
}

internal enum Survivor { OnDevice, InCloud, Both }

internal static class CloudMerge
{
    /// <summary>
    /// Decides which value of a key survives when a device downloads the values in the cloud. The survivor replaces the
    /// other value.
    /// </summary>
    /// <remarks>
    /// Devices only download after the installation, and after an update of the app that declares other keys. At other
    /// times, each change is uploaded, and replaces the value in the cloud.
    /// <para/>
    /// The first line that applies counts:
    /// <code>
    /// Only one side has a value                                              this value survives
    /// The player has changed the value on this device (SyncState.Changed)    the value on this device survives
    /// The number in the cloud is higher                                      the value in the cloud survives
    /// The value on this device was never synchronized                        the value on this device survives
    /// Otherwise: another device has changed the value in the cloud           both stay, until the next change on this
    ///                                                                        device replaces the one in the cloud
    /// </code>
    /// </remarks>
    /// <param name="onDevice">Null if there is no value.</param>
    /// <param name="inCloud">Null if there is no value.</param>
    public static Survivor Choose(string? onDevice, string? inCloud, SyncState state)
    {
        if (onDevice == inCloud) return Survivor.Both;
        if (onDevice is null) return Survivor.InCloud;
        if (inCloud is null || state == SyncState.Changed) return Survivor.OnDevice;
        if (IsNumber(onDevice, out double own) && IsNumber(inCloud, out double other) && other > own)
            return Survivor.InCloud;
        return state == SyncState.NeverSynchronized ? Survivor.OnDevice : Survivor.Both;
    }

    /// <summary>Also true for a text that is a number, because a long is saved as text.</summary>
    private static bool IsNumber(string text, out double number) =>
        double.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number);
}
