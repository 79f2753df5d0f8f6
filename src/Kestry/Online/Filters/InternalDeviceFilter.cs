using Kestry.Authentication.Services;
using Kestry.Core;

namespace Kestry.Configurations;

/// <summary>On devices of the staff. When that is found out late, the configuration is loaded again.</summary>
public sealed class InternalDeviceFilter : ConfigurationFilter
{
    private readonly IAuthenticationService? _authentication = CoreServices.Get<IAuthenticationService>();
    private readonly bool _previousInternalDeviceState;
    private FilterableConfiguration? _configuration;

    public InternalDeviceFilter()
    {
        if (_authentication is null) return;
        _previousInternalDeviceState = _authentication.IsAuthenticated;
        _authentication.Updated += OnUpdated;
    }

    public override void Process(FilterableConfiguration configuration, object? data)
    {
        _configuration = configuration;
        base.Process(configuration, data);
    }

    protected override bool AreRequirementsMet(Hashtable entry) => _authentication?.IsAuthenticated ?? _previousInternalDeviceState;

    private void OnUpdated(IAuthenticationService service)
    {
        _authentication!.Updated -= OnUpdated;
        if (_configuration != null && service.IsAuthenticated != _previousInternalDeviceState) _configuration.Load();
        _configuration = null;
    }
}
