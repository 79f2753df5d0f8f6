namespace Kestry.Authentication.Services;

/// <summary>
/// Detects internal devices, which belong to the publisher. The remote configuration can contain other values for them.
/// </summary>
/// <remarks>The result does not restrict access to anything.</remarks>
public interface IAuthenticationService
{
    event Action<IAuthenticationService>? Updated;
    bool IsAuthenticated { get; }
    void Refresh();
}
