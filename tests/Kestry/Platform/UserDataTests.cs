using Kestry.Saving;
using Kestry.UserData;

namespace Kestry.Tests.Platform;

public sealed class UserDataTests : IDisposable
{
    private const string Id = KestryUserData.PrivateIdKey;

    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static string? Saved(string key) => SaveManager.Instance.Load(key, "");

    [Fact]
    public void New_installation_creates_an_ID_and_keeps_it()
    {
        var id = KestryUserData.Instance.PrivateId;
        Assert.True(Guid.TryParseExact(id, "D", out _));
        Assert.True(KestryUserData.Instance.NewPrivateId);
        Assert.Equal(
            (id, Id, 1),
            (Saved(Id), Saved(AndroidUserDataProvider.BackupKeys), GoogleBackupInterop.RequestCount));

        Preferences.Save();
        Statics.Reset();
        var data = KestryUserData.Instance;
        Assert.Equal((id, false, 0), (data.PrivateId, data.NewPrivateId, GoogleBackupInterop.RequestCount));
    }

    [Theory]
    [InlineData("save file", "old"), InlineData("network", "old"), InlineData("phone's network", "old"), InlineData("phone", "old"), InlineData("phone's record without ID", "stored")]
    public void ID_is_moved_from_the_storage_locations_of_earlier_versions(string location, string expected)
    {
        UserDataManager.SaveString(Id, "stored");
        switch (location)
        {
            case "save file":
                SaveManager.Instance.Remove(Id);
                SaveManager.Instance.AddEncryptedKey(Id);
                SaveManager.Instance.Save(Id, "old");
                SaveManager.Instance.Save();
                Preferences.Save();
                Statics.Reset();
                break;
            case "network": SaveManager.Instance.Save("KestryNetwork", """{"KestryID":"old","Plays":3}"""); break;
            case "phone's network": GoogleBackupInterop.SaveKestryTelemetrySharedPreferencesValue("KestryNetwork", """{"KestryID":"old","Plays":3}"""); break;
            case "phone's record without ID": GoogleBackupInterop.SaveKestryTelemetrySharedPreferencesValue("KestryNetwork", """{"Plays":3}"""); break;
            default: GoogleBackupInterop.SaveKestryTelemetrySharedPreferencesValue(Id, "old"); break;
        }
        Assert.Equal(expected, KestryUserData.Instance.PrivateId);
        Assert.Equal(expected, Saved(Id));
        Assert.False(SaveManager.Instance.ContainsEncryptedKey(Id));
        Assert.Equal(GoogleBackupInterop.NoValue, GoogleBackupInterop.LoadKestryTelemetrySharedPreferencesValue("KestryNetwork"));
        if (location.Contains("network") || location.Contains("record")) Assert.Equal("""{"Plays":3}""", Saved("KestryNetwork"));
    }

    [Fact]
    public void Backup_key_is_listed_once_even_if_a_longer_key_contains_its_name()
    {
        SaveManager.Instance.Save(AndroidUserDataProvider.RemovedKeys, "ID,Other");
        UserDataManager.SaveString("USER_ID", "1");
        UserDataManager.SaveString("ID", "1");
        UserDataManager.SaveString("ID", "1");
        UserDataManager.SaveString("ID", "2");
        Assert.Equal("USER_ID,ID", Saved(AndroidUserDataProvider.BackupKeys));
        Assert.Equal("Other", Saved(AndroidUserDataProvider.RemovedKeys));
        Assert.Equal(3, GoogleBackupInterop.RequestCount);
    }

    [Fact]
    public void Load_callback_runs_immediately_if_the_data_is_already_loaded()
    {
        int calls = 0;
        KestryUserData.Instance.LoadData(() => calls++);
        KestryUserData.Instance.LoadData(() => calls++);
        Assert.Equal(2, calls);
    }
}
