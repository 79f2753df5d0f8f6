using Kestry.Platforms;

namespace Kestry.Authentication.Services;

/// <summary>It is one of the staff's when the maker's authenticator is installed on it.</summary>
public sealed class AndroidInternalAppAuthenticationService : IAuthenticationService
{
    public const string InternalAppPackageId = "com.kestry.authenticator";

    public event Action<IAuthenticationService>? Updated;

    public bool IsAuthenticated { get; private set; }

    public void Refresh()
    {
        if (Phone.Current.InstalledPackages is { } packages) IsAuthenticated = packages.Contains(InternalAppPackageId);
        Updated?.Invoke(this);
    }
}
