using Kestry.Analytics;

namespace Kestry.Authentication.Services;

/// <summary>It is one of the staff's when the maker's authenticator is installed on it.</summary>
public sealed class AndroidInternalAppAuthenticationService : IAuthenticationService
{
    public const string InternalAppPackageId = "com.kestry.authenticator";

    public event Action<IAuthenticationService>? Updated;

    public bool IsAuthenticated { get; private set; }

    public void Refresh()
    {
        if (AndroidAppSecurity.InstalledPackages is { } packages) IsAuthenticated = packages.Contains(InternalAppPackageId);
        Guard.Raise(Updated, this);
    }
}
