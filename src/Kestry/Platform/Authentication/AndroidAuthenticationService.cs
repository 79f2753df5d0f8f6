using Kestry.Analytics;

namespace Kestry.Authentication.Services;

/// <summary>
/// Treats a device as internal if the publisher's authenticator app is installed on it and the saved data includes a
/// file signed by the publisher.
/// </summary>
/// <remarks>Not used by this app: no module registers it.</remarks>
public sealed class AndroidAuthenticationService : IAuthenticationService
{
    public const string Payload = "This device belongs to the maker";

    public event Action<IAuthenticationService>? Updated;

    public static string SignatureFilePath => Path.Combine(App.PersistentFolder, "kestry.xml");

    public bool IsAuthenticated { get; private set; }

    /// <summary>Checks again whether this is an internal device. The result is available in a later frame.</summary>
    public void Refresh()
    {
        if (!SignatureFile.IsValid(SignatureFilePath, Payload)) return;
        FrameLoop.Post(() =>
        {
            const string internalApp = AndroidInternalAppAuthenticationService.InternalAppPackageId;
            OnStatusRefreshed(AndroidAppSecurity.InstalledPackages?.Contains(internalApp) == true);
        });
    }

    public void OnStatusRefreshed(bool isAuthenticated)
    {
        if (isAuthenticated == IsAuthenticated) return;
        IsAuthenticated = isAuthenticated;
        Guard.Raise(Updated, this);
    }
}
