using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Platforms;

public sealed class PermissionsService : IPermissionsService
{
    public event Action<Permission>? Updated;

    public Permission Camera { get; } = new("Permission.Camera");
    public Permission Microphone { get; } = new("Permission.Microphone");

    public bool IsAllowed(Permission permission) =>
        MediaTypeOf(permission) is { } mediaType && Permissions.IsGranted(mediaType);

    public void Request(Permission permission)
    {
        if (MediaTypeOf(permission) is not { } mediaType || Permissions.IsGranted(mediaType)) return;
        Action onAnswer = mediaType == PermissionMediaType.Camera ? OnCameraAnswer : OnMicrophoneAnswer;
        Permissions.Instance.RequestPermission(mediaType, onAnswer);
    }

    private void OnCameraAnswer() => Guard.Raise(Updated, Camera);
    private void OnMicrophoneAnswer() => Guard.Raise(Updated, Microphone);

    private PermissionMediaType? MediaTypeOf(Permission permission)
    {
        ArgumentNullException.ThrowIfNull(permission);
        if (permission.ID == Camera.ID) return PermissionMediaType.Camera;
        return permission.ID == Microphone.ID ? PermissionMediaType.Mic : null;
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
