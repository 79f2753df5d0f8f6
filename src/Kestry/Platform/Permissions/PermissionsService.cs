using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Platforms;

public sealed class PermissionsService : IPermissionsService
{
    public event Action<Permission>? Updated;

    public Permission Camera { get; } = new("Permission.Camera");
    public Permission Microphone { get; } = new("Permission.Microphone");

    public bool IsAllowed(Permission permission) => MediaTypeOf(permission) is { } mediaType && Permissions.GetDeviceStatus(mediaType) == PermissionStatusType.Granted;

    public void Request(Permission permission)
    {
        if (MediaTypeOf(permission) is not { } mediaType || Permissions.GetDeviceStatus(mediaType) == PermissionStatusType.Granted) return;
        Permissions.Instance.RequestPermission(mediaType, mediaType == PermissionMediaType.Camera ? OnCameraAnswer : OnMicrophoneAnswer);
    }

    private void OnCameraAnswer() => Guard.Raise(Updated, Camera);
    private void OnMicrophoneAnswer() => Guard.Raise(Updated, Microphone);

    private PermissionMediaType? MediaTypeOf(Permission permission)
    {
        ArgumentNullException.ThrowIfNull(permission);
        return permission.ID == Camera.ID ? PermissionMediaType.Camera : permission.ID == Microphone.ID ? PermissionMediaType.Mic : null;
    }
}

public sealed class PermissionsInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IPermissionsService>() is not null;

    protected override void InitializeModule()
    {
        CoreServices.Set<IPermissionsService>(new PermissionsService());
        OnSuccess();
    }
}
