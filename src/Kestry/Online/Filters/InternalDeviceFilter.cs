using Kestry.Authentication.Services;
using Kestry.Core;

namespace Kestry.Configurations;

/// <summary>
/// Replaces values of a remote configuration on internal devices of the publisher. When the authentication of the
/// device changes, all filters are evaluated again.
/// </summary>
public sealed class InternalDeviceFilter : ConfigurationFilter
{
    protected override bool AreRequirementsMet(Hashtable entry)
    {
        if (CoreServices.Get<IAuthenticationService>() is not { } authentication) return false;
        authentication.Updated -= OnUpdated;
        authentication.Updated += OnUpdated;
        return authentication.IsAuthenticated;
    }

    private static void OnUpdated(IAuthenticationService service) => FilterStatusHandler.UpdateFilterStatuses();
}
