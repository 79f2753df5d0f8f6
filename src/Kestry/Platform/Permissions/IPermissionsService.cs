namespace Kestry.Platforms;

/// <summary>Checks and requests the permissions that the user can grant to the app.</summary>
public interface IPermissionsService
{
    /// <summary>Raised when the user has granted or denied a permission.</summary>
    /// <remarks>Call <see cref="IsAllowed"/> to get the result.</remarks>
    event Action<Permission>? Updated;
    Permission Camera { get; }
    Permission Microphone { get; }
    bool IsAllowed(Permission permission);
    void Request(Permission permission);
}

public sealed class Permission
{
    public Permission(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        ID = id;
    }

    public string ID { get; }
}

public enum PermissionMediaType { Camera, Mic, Contacts, Location, Phone, Sensors, Sms, Storage, Photo }
public enum PermissionStatusType { Unrestricted = -1, Unknown, Granted, Denied, Restricted }
