using Kestry.Analytics;

namespace Kestry.Authentication.Services;

/// <summary>Asks the device only when a file signed by the maker lies among what is saved. No module starts it.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AndroidAuthenticationService : IAuthenticationService
{
    public const string Payload = "This device belongs to the maker";

    public event Action<IAuthenticationService>? Updated;

    public static string SignatureFilePath => Path.Combine(App.PersistentFolder, "kestry.xml");

    public bool IsAuthenticated { get; private set; }

    /// <summary>The answer comes in a later frame.</summary>
    public void Refresh()
    {
        if (SignatureFile.IsValid(SignatureFilePath, Payload))
            FrameLoop.Post(() => OnStatusRefreshed(AndroidAppSecurity.InstalledPackages?.Contains(AndroidInternalAppAuthenticationService.InternalAppPackageId) == true));
    }

    public void OnStatusRefreshed(bool isAuthenticated)
    {
        if (isAuthenticated == IsAuthenticated) return;
        IsAuthenticated = isAuthenticated;
        Guard.Raise(Updated, this);
    }
}
