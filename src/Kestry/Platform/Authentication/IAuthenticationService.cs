namespace Kestry.Authentication.Services;

/// <summary>Whether this is a device of the maker's own staff. It guards nothing: it only answers yes or no.</summary>
public interface IAuthenticationService
{
    event Action<IAuthenticationService>? Updated;
    bool IsAuthenticated { get; }
    void Refresh();
}
