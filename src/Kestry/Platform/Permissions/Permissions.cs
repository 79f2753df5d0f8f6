using Kestry.Patterns.Singleton;
using Kestry.Saving;

namespace Kestry.Platforms;

/// <summary>Asks the user's leave for a camera and the like. The answer comes as a message to a scene object.</summary>
[UnscaledTime]
public sealed class Permissions : SingletonComponent<Permissions>
{
    private const string StatusSuffix = "_KESTRY_PERMISSION_STATUS";

    private Action? _answered;

    /// <summary>Where a phone shows its question, and the button that says yes, as the interface's camera sees them.</summary>
    public static readonly Box NativePopupBounds = new(new(0.55f, 0.2f, 0), new(269.99f, 126.3f, 1));
    public static readonly Box NativeOkButtonBounds = new(new(68.2f, -40.4f, 0), new(135.4f, 44.6f, 1));

    public static PermissionStatusType GetDeviceStatus(PermissionMediaType mediaType) =>
        Phone.Current.Refused.Contains(mediaType) ? PermissionStatusType.Unknown : PermissionStatusType.Granted;

    public static bool AreRequiredPermissionsGranted() => Phone.Current.Refused.Count == 0;

    /// <summary>A phone has a page for it; a desk has none.</summary>
    public static void GoToPrivacySettings() { }

    /// <summary>Calls the method of that name when the user has answered. A desk answers by itself, a frame later.</summary>
    public static void RequestPermission(PermissionMediaType mediaType, string callbackGameObjectName, string callbackFunctionName) =>
        FrameLoop.Post(() => Objects.Find(callbackGameObjectName)?.Send(callbackFunctionName, GetDeviceStatus(mediaType) == PermissionStatusType.Granted ? "GRANTED" : "DENIED"));

    /// <summary>The callback is held once, and called at each later answer, too.</summary>
    public void RequestPermission(PermissionMediaType mediaType, Action permissionCallback)
    {
        _answered = _answered - permissionCallback + permissionCallback;
        RequestPermission(mediaType, Object.Name, nameof(TriggerPermissionCallback));
    }

    public void TriggerPermissionCallback() => Guard.Raise(_answered);

    /// <summary>What the program itself has noted down.</summary>
    public static PermissionStatusType GetKestryStatus(PermissionMediaType mediaType) => (PermissionStatusType)SaveManager.Instance.Load(mediaType + StatusSuffix, (int)PermissionStatusType.Unknown);
    public static void SetKestryStatus(PermissionMediaType mediaType, PermissionStatusType statusType) => SaveManager.Instance.Save(mediaType + StatusSuffix, (int)statusType);
}
