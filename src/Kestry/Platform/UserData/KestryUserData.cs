using Kestry.Debugging;

namespace Kestry.UserData;

/// <summary>The random ID of this installation, created at the first launch.</summary>
/// <remarks>Anybody who knows it can change the player's saved cloud data.</remarks>
public sealed class KestryUserData : LoadUserData<KestryUserData>
{
    public const string PrivateIdKey = "KESTRY_UNIQUE_USER_ID";

    private string _privateId = "";
    private bool _newPrivateId;

    public string PrivateId => _privateId;
    /// <summary>A hash of the private ID.</summary>
    /// <remarks>It identifies the player to others, but gives no access to the player's data.</remarks>
    public string Fingerprint
    {
        get
        {
            if (_privateId.Length == 0) return "";
            var id = System.Text.Encoding.UTF8.GetBytes(_privateId);
            return Convert.ToHexStringLower(System.Security.Cryptography.SHA256.HashData(id));
        }
    }

    /// <summary>True if the ID was created in this session.</summary>
    public bool NewPrivateId => _newPrivateId;

    protected override void LoadData()
    {
        if (_privateId.Length > 0) return;
        LegacyDataConverter.ConvertOldUserIdToNewFormat();
        LoadString(PrivateIdKey, OnPrivateIdLoaded);
    }

    private void OnPrivateIdLoaded(string text)
    {
        _privateId = text;
        if (text.Length > 0)
        {
            Tracewell.Log(nameof(KestryUserData), "Loaded the private ID");
            return;
        }
        _newPrivateId = true;
        _privateId = Guid.NewGuid().ToString();
        UserDataManager.SaveString(PrivateIdKey, _privateId);
        Tracewell.Log(nameof(KestryUserData), "Created a new private ID");
    }
}
