namespace Kestry.Platforms;

/// <summary>What the user lets the program use.</summary>
public interface IPermissionsService
{
    /// <summary>The user has answered; the answer is asked for with <see cref="IsAllowed"/>.</summary>
    event Action<Permission>? Updated;
    Permission Camera { get; }
    Permission Microphone { get; }
    bool IsAllowed(Permission permission);
    void Request(Permission permission);
}

public sealed class Permission
{
    public string ID { get; }

    public Permission(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        ID = id;
    }
}

public enum PermissionMediaType { Camera, Mic, Contacts, Location, Phone, Sensors, Sms, Storage, Photo }
public enum PermissionStatusType { Unrestricted = -1, Unknown, Granted, Denied, Restricted }
