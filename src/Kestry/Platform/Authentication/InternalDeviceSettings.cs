using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Authentication;

/// <summary>By what the older ways know a device of the staff. Without this file they know none.</summary>
[ResourcePath("Authentication/Staff")]
public sealed class InternalDeviceSettings : ScriptableSingleton<InternalDeviceSettings>
{
    /// <summary>The half of the key that signs for the staff's devices which everybody may know, as XML.</summary>
    [Authored] public string PublicKey { get; init; } = "";

    /// <summary>A host that only the maker's own net has, and the public key of its certificate in hexadecimal digits.</summary>
    [Authored] public string Host { get; init; } = "";
    [Authored] public string HostKey { get; init; } = "";
}
