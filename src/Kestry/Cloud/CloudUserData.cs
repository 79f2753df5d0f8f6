using Kestry.UserData;

namespace Kestry.Saving.Cloud;

/// <summary>The id by which the account service calls the user.</summary>
public sealed class CloudUserData : LoadUserData<CloudUserData>
{
    private const string PublicIdKey = "CloudSaveId";

    /// <summary>Empty for who has none.</summary>
    public string PublicId { get; private set; } = "";

    public void SavePublicId(string value) => UserDataManager.SaveString(PublicIdKey, PublicId = value);

    protected override void LoadData()
    {
        if (PublicId.Length == 0) LoadString(PublicIdKey, text => PublicId = text);
    }
}
