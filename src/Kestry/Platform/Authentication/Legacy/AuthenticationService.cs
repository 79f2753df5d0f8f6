using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Authentication.Legacy.Services
{
    /// <summary>An outdated service that detects the publisher's own devices. Not used by this app.</summary>
    public interface IAuthenticationService
    {
        event Action<IAuthenticationService>? Updated;
        bool IsAuthenticated { get; }
        void Refresh();
    }

    public sealed class AuthenticationService : IAuthenticationService, IDisposable
    {
        private bool _isInternalDevice = Device.IsInternal;

        public AuthenticationService() => Device.FileRequestComplete += OnFileRequestComplete;

        public event Action<IAuthenticationService>? Updated;

        public bool IsAuthenticated => _isInternalDevice || Device.IsInternal;

        public void Refresh() => Device.UpdateStatus();
        public void Dispose() => Device.FileRequestComplete -= OnFileRequestComplete;

        private void OnFileRequestComplete()
        {
            if (Device.IsInternal == _isInternalDevice) return;
            _isInternalDevice = Device.IsInternal;
            Guard.Raise(Updated, this);
        }
    }
}

namespace Kestry.Authentication.Legacy.Initialization
{
    public sealed class AuthenticationInitializer : ModuleInitializer
    {
        public override bool IsModuleInitialized => CoreServices.Get<Services.IAuthenticationService>() is not null;

        protected override void InitializeModule()
        {
            CoreServices.Set<Services.IAuthenticationService>(new Services.AuthenticationService());
            OnSuccess();
        }
    }
}
