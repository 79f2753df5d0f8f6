namespace Kestry.Authentication.Services;

/// <summary>Detects internal devices, which belong to the publisher. The result is for information only and does not restrict access to anything.</summary>
public interface IAuthenticationService
{
    event Action<IAuthenticationService>? Updated;
    bool IsAuthenticated { get; }
    void Refresh();
}
