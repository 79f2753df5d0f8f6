using Kestry.Analytics;

namespace Kestry.Authentication.Services;

/// <summary>Treats a device as internal if the publisher's authenticator app is installed on it.</summary>
public sealed class AndroidInternalAppAuthenticationService : IAuthenticationService
{
    public const string InternalAppPackageId = "com.kestry.authenticator";

    public event Action<IAuthenticationService>? Updated;

    public bool IsAuthenticated { get; private set; }

    public void Refresh()
    {
        if (AndroidAppSecurity.InstalledPackages is { } packages)
            IsAuthenticated = packages.Contains(InternalAppPackageId);
        Guard.Raise(Updated, this);
    }
}
