using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Authentication;

/// <summary>
/// Settings for two older ways to detect that a device belongs to the publisher. Without this asset, neither works.
/// </summary>
/// <remarks>
/// The device is detected by a file with the publisher's signature, or by its connection to the publisher's internal
/// network.
/// </remarks>
[ResourcePath("Authentication/Staff")]
public sealed class InternalDeviceSettings : ScriptableSingleton<InternalDeviceSettings>
{
    /// <summary>The public key that verifies signature files, as XML.</summary>
    [Authored] public string PublicKey { get; init; } = "";

    /// <summary>A host that only exists in the publisher's internal network.</summary>
    [Authored] public string Host { get; init; } = "";
    /// <summary>The public key in the certificate of <see cref="Host"/>, in hexadecimal digits.</summary>
    [Authored] public string HostKey { get; init; } = "";
}
