using Kestry.Patterns.Singleton;
using Kestry.Saving;

namespace Kestry.Platforms;

/// <summary>Requests permissions, for example for the camera.</summary>
/// <remarks>The result is sent as a message to a scene object.</remarks>
[UnscaledTime]
public sealed class Permissions : SingletonComponent<Permissions>
{
    private const string StatusSuffix = "_KESTRY_PERMISSION_STATUS";

    /// <summary>
    /// The area in front of the UI camera that the permission dialog covers on a phone, in world coordinates.
    /// </summary>
    public static readonly Box NativePopupBounds = new(new(0.55f, 0.2f, 0), new(269.99f, 126.3f, 1));
    /// <summary>
    /// The area that the "OK" button of a phone's permission dialog covers, in world coordinates in front of the UI
    /// camera.
    /// </summary>
    public static readonly Box NativeOkButtonBounds = new(new(68.2f, -40.4f, 0), new(135.4f, 44.6f, 1));

    private Action? _callbacks;

    /// <summary>Returns <c>Unknown</c>, and not <c>Denied</c>, for a permission that is not granted.</summary>
    public static PermissionStatusType GetDeviceStatus(PermissionMediaType mediaType) =>
        IsGranted(mediaType) ? PermissionStatusType.Granted : PermissionStatusType.Unknown;

    internal static bool IsGranted(PermissionMediaType mediaType) =>
        !Phone.Current.DeniedPermissions.Contains(mediaType);

    public static bool AreRequiredPermissionsGranted() => Phone.Current.DeniedPermissions.Count == 0;

    /// <summary>Does nothing on a desktop computer, which has no such settings. A phone would open them.</summary>
    public static void GoToPrivacySettings() { }

    /// <summary>
    /// Requests a permission. When the user has answered, calls a method of a scene object with "GRANTED" or "DENIED".
    /// </summary>
    /// <remarks>
    /// On a desktop computer, the user is not asked, and the callback method is called in the next frame.
    /// </remarks>
    public static void RequestPermission(
        PermissionMediaType mediaType, string callbackGameObjectName, string callbackFunctionName)
    {
        FrameLoop.Post(() =>
        {
            var answer = IsGranted(mediaType) ? "GRANTED" : "DENIED";
            Objects.Find(callbackGameObjectName)?.Send(callbackFunctionName, answer);
        });
    }

    /// <summary>
    /// Requests a permission. The callback stays registered, so later requests call it as well. Registering it twice
    /// has no effect.
    /// </summary>
    public void RequestPermission(PermissionMediaType mediaType, Action permissionCallback)
    {
        _callbacks = _callbacks - permissionCallback + permissionCallback;
        RequestPermission(mediaType, Object.Name, nameof(TriggerPermissionCallback));
    }

    public void TriggerPermissionCallback() => Guard.Raise(_callbacks);

    /// <summary>
    /// Returns the status that the app has saved with <see cref="SetKestryStatus"/>. It can differ from the status in
    /// the operating system's settings.
    /// </summary>
    public static PermissionStatusType GetKestryStatus(PermissionMediaType mediaType) =>
        (PermissionStatusType)SaveManager.Instance.Load(mediaType + StatusSuffix, (int)PermissionStatusType.Unknown);
    public static void SetKestryStatus(PermissionMediaType mediaType, PermissionStatusType statusType) =>
        SaveManager.Instance.Save(mediaType + StatusSuffix, (int)statusType);
}
