using Kestry.UserData;

namespace Kestry.Saving.Cloud;

/// <summary>Loads and saves the ID that identifies the user at the account service.</summary>
public sealed class CloudUserData : LoadUserData<CloudUserData>
{
    private const string PublicIdKey = "CloudSaveId";

    /// <summary>Empty if the user has none.</summary>
    public string PublicId { get; private set; } = "";

    public void SavePublicId(string value) => UserDataManager.SaveString(PublicIdKey, PublicId = value);

    protected override void LoadData()
    {
        if (PublicId.Length == 0) LoadString(PublicIdKey, text => PublicId = text);
    }
}
