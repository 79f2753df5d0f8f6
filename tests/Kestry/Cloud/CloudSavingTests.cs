using System.Text;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.Serialization.Json;
using Kestry.UserData;
using Servers;

namespace Kestry.Tests.Online;

public sealed class CloudSavingTests : IDisposable
{
    private const string Keys = """
        {"KeyName": "Shimmers", "IsEncrypted": true}, {"KeyName": "Speed", "Type": "FLOAT"}, {"KeyName": "Name", "Type": "String"},
        {"KeyName": "Stage*", "IsWildcard": true}, {"KeyName": "Purse*", "IsEncrypted": true}, {"KeyName": "Secret", "CanBeUploaded": false}, {"KeyName": "Nick"}, {"KeyName": "Pet", "Type": "TEXT"}
        """;

    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly AccountService _service = new();

    public CloudSavingTests()
    {
        DeclareKeys(Keys);
        WriteConfiguration(true);
        ConnectServices();
    }

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void DeclareKeys(string keys) => _content.Write("cloud/CloudSaving/CloudSaveKeys.asset.json", $$"""{"type": "CloudKeys", "_tableKeys": [{"TableName": "Game", "SaveKeys": [{{keys}}]}]}""");
    private void WriteConfiguration(bool isEnabled) => _content.Write("cloud/Configs/CloudSaving.json", $$"""{"Enabled": {{(isEnabled ? "true" : "false")}}, "Url": "http://cloud.example/", "BatchLimit": 3, "BatchTime": 20}""");

    private void ConnectServices()
    {
        WebHosts.Fallback = _service.Respond;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        DataServerClient.IsOffline = true;                  // as if the server had sent the installed configuration
    }

    private CloudSaving Start(string publicId = "user")
    {
        UserDataManager.SaveString("CloudSaveId", publicId);
        var saving = new CloudSaving();
        saving.Initialize(static () => { }, static () => Assert.Fail("CloudKeys not found"));
        CoreServices.Set<ICloudSaving>(saving);
        _play.Step(3);
        return saving;
    }

    private CloudSaving Restart()
    {
        SaveManager.Instance.Save();
        Preferences.Save();
        Statics.Reset();
        ConnectServices();
        return Start();
    }

    [Fact]
    public void New_device_downloads_the_cloud_data_once()
    {
        _service.Store("Shimmers", "INT", 12);
        _service.Store("Speed", "UNKNOWN", "1,5");
        _service.Store("Name", "STRING", AccountService.Encode("Käthe"));
        _service.Store("Stage7", "UNKNOWN", 3);
        _service.Store("Undeclared", "UNKNOWN", 3);
        _service.Store("Secret", "INT", null);
        string? name = null;
        Start().ReadComplete += () => name = SaveManager.Instance.Load("Name", "");
        var saved = SaveManager.Instance;
        Assert.Equal((12, 1.5f, "Käthe", 3), (saved.Load("Shimmers", 0), saved.Load("Speed", 0f), name, saved.Load("Stage7", 0)));
        Assert.True(saved.ContainsEncryptedKey("Shimmers"));
        Assert.False(saved.ContainsKey("Undeclared"));

        saved.Save("Stage7", 4);
        saved.Save("Purse1", 5);
        Assert.True(saved.ContainsEncryptedKey("Purse1"));
        Restart().SendChangedValues();                       // after a restart, the data is not downloaded again
        _play.Step(3);
        Assert.Equal(["validate", "read", "validate", "update Stage7=4, Purse1=5"], _service.Requests);
    }

    [Fact]
    public void Debug_log_contains_neither_user_IDs_nor_saved_values()
    {
        _content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "Url": "http://cloud.example/", "BatchLimit": 2, "DebugLogging": true}""");
        _service.Id = "no815";
        _service.Store("Name", "STRING", AccountService.Encode("Käthe"));
        Start(_service.Id);
        SaveManager.Instance.Save("Shimmers", 4711);
        SaveManager.Instance.Save("Name", "Ann");
        _play.Step(3);
        var lines = _play.LogLines.Where(static line => line.Contains("-CloudSaving-")).ToArray();
        foreach (var step in (string[])["User ID is NOT new.", "Read received a table key: Game: Name", "marking for upload. Key: Shimmers", "Data is: Game: Shimmers", "Data sent was: Game: Shimmers"])
            Assert.Contains(lines, line => line.Contains(step));
        string[] secrets = [_service.Id, KestryUserData.Instance.PrivateId, "4711", "Ann", "Käthe"];
        foreach (var secret in secrets)
            Assert.DoesNotContain(_play.LogLines, line => line.Contains(secret, StringComparison.Ordinal));
    }

    [Fact]
    public void Changes_are_uploaded_in_batches()
    {
        var saving = Start();
        _service.Requests.Clear();
        var saved = SaveManager.Instance;
        saved.Save("Shimmers", 1);
        saved.Save("Shimmers", 2);
        saved.Save("Secret", 5);
        saved.Save("Other", 5);
        saved.Save("Speed", 0.5f);
        saved.Save("Name", "Ann");
        saved.Save("Shimmers", 2);                           // saves the same value again during the upload
        _play.Step(3);
        Assert.Equal("update Shimmers=2, Speed=0.5, Name=Ann", Assert.Single(_service.Requests));
        Assert.True(saved.Load("ShimmersIsSent", false));

        saved.Save("Shimmers", 3);
        saved.Save("Shimmers", 2);                           // back to the uploaded value, so there is no change to upload
        Assert.Equal(0, saving.CurrentBatchCount);
        saved.Save("Speed", 0.25f);
        _play.StepFor(21);
        Assert.Equal("update Speed=0.25", _service.Requests[^1]);
        foreach (float speed in (float[])[1, 2])
        {
            saved.Save("Speed", speed);
            saving.SendChangedValues();
        }
        _play.Step(3);
        // The other one waits: two uploads at a time could arrive in the wrong order.
        Assert.Equal("update Speed=1", _service.Requests[^1]);
        _play.StepFor(21);
        Assert.Equal("update Speed=2", _service.Requests[^1]);
    }

    [Fact]
    public void Full_batch_that_changed_during_an_upload_is_uploaded_next()
    {
        Start();
        for (int stage = 1; stage <= 6; stage++) SaveManager.Instance.Save($"Stage{stage}", 1);
        _play.Step(6);
        Assert.Equal(["update Stage1=1, Stage2=1, Stage3=1", "update Stage4=1, Stage5=1, Stage6=1"], _service.Requests[^2..]);
    }

    [Fact]
    public void Removed_values_do_not_fill_the_next_batches()
    {
        Start();
        string[] keys = ["Stage1", "Stage2", "Stage3"];
        foreach (var key in keys) SaveManager.Instance.Save(key, 1);
        foreach (var key in keys) SaveManager.Instance.Remove(key);      // during the upload
        _play.Step(3);
        _service.Requests.Clear();
        SaveManager.Instance.Save("Shimmers", 1);
        _play.Step(3);
        Assert.Empty(_service.Requests);
    }

    [Theory, InlineData(404, true), InlineData(0, true), InlineData(503, false), InlineData(413, true)]
    public void Failed_uploads_are_repeated(int status, bool isSoon)
    {
        _play.ExpectErrors();
        Start();
        _service.Requests.Clear();
        _service.Status = status;
        foreach (var key in (string[])["Shimmers", "Stage1", "Stage2"]) SaveManager.Instance.Save(key, 9);
        _play.Step(30);
        Assert.Single(_service.Requests);                       // no immediate retries
        Assert.False(SaveManager.Instance.Load("ShimmersIsSent", true));
        SaveManager.Instance.Save("Shimmers", 10);           // a newer value than that of the failed upload
        _service.Status = 200;
        if (isSoon) _play.StepFor(21);
        else
        {
            Restart().SendChangedValues();
            _play.Step(5);
        }
        var sent = _service.Requests[^1];
        Assert.Contains("Shimmers=10", sent);
        Assert.Contains("Stage2=9", sent);
        Assert.True(SaveManager.Instance.Load("ShimmersIsSent", false));
    }

    [Theory, InlineData(503, false), InlineData(429, false), InlineData(0, true)]
    public void Failing_service_is_asked_less_and_less_often(int status, bool isValidated)
    {
        Start();                                             // downloads the values in the cloud
        _service.Requests.Clear();
        _service.Status = isValidated ? 200 : status;
        Restart();
        _service.Status = status;
        SaveManager.Instance.Save("Speed", 2f);
        _play.StepFor(3600, 0.5f);
        Assert.InRange(_service.Requests.Count, 10, 40);     // the batch timer has run out 180 times
        _service.Status = 200;
        _play.StepFor(201, 0.5f);
        Assert.Equal("update Speed=2", _service.Requests[^1]);
    }

    /// <summary>
    /// Otherwise, the first shimmers that the player collects on a new device would replace all those in the cloud.
    /// </summary>
    [Theory, InlineData("validate"), InlineData("read")]
    public void New_device_downloads_the_cloud_data_as_soon_as_the_service_recovers(string failingOperation)
    {
        _service.Store("Shimmers", "INT", 500);
        _service.FailingOperation = failingOperation;
        Start();
        _play.StepFor(600, 0.5f);
        Assert.InRange(_service.Requests.Count, 10, 17);     // less and less often
        _service.FailingOperation = null;
        _play.StepFor(21, 0.5f);
        Assert.Equal(500, SaveManager.Instance.Load("Shimmers", 0));
    }

    [Fact]
    public void Changes_before_the_initial_download_are_kept()
    {
        _service.Store("Shimmers", "INT", 12);
        _service.Store("Name", "STRING", AccountService.Encode("Old"));
        _service.Status = 0;
        Start();
        SaveManager.Instance.Save("Shimmers", 3);
        _service.Status = 200;
        _play.StepFor(6);                                    // the first retry follows after five seconds
        _play.StepFor(21);
        Assert.Equal(3, SaveManager.Instance.Load("Shimmers", 0));
        Assert.Contains("Shimmers=3", _service.Requests[^1]);
    }

    /// <param name="wasSkipped">
    /// Whether the earlier version skipped the initial download because of local changes.
    /// </param>
    [Theory, InlineData(false, 2, 5), InlineData(true, 1, 5)]
    public void App_update_synchronizes_cloud_values_that_an_earlier_version_has_skipped(
        bool wasSkipped, int speed, int shimmers)
    {
        var saved = SaveManager.Instance;
        saved.Save("CloudSaveReadHasOccurred", true);
        saved.Save("CloudSavingForceSyncRequested", wasSkipped);
        saved.Save("Speed", 1f);                             // saved without a flag that tells whether it was uploaded
        saved.Save("Name", "Ann");
        _service.Store("Speed", "FLOAT", 2);
        _service.Store("Shimmers", "INT", 5);
        Start();
        _play.StepFor(21);
        Assert.Equal((speed, shimmers), (saved.Load("Speed", 0f), saved.Load("Shimmers", 0)));
        Assert.Contains("Name=Ann", _service.Requests[^1]);
        Assert.Equal(wasSkipped, _service.Requests[^1].Contains("Speed=1"));
    }

    [Fact]
    public void App_update_downloads_the_values_of_new_keys_once()
    {
        _service.Store("Level", "INT", 4);                   // from a device that already has the new version
        Start();
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        Restart();
        Assert.Equal(4, SaveManager.Instance.Load("Level", 0));
        _service.Requests.Clear();
        Restart();
        Assert.DoesNotContain("read", _service.Requests);
    }

    /// <summary>
    /// The player reaches the first level on this device before the service recovers, and has reached level 20 on
    /// another one.
    /// </summary>
    [Theory, InlineData("validate"), InlineData("read")]
    public void App_update_keeps_higher_numbers_if_new_keys_change_before_the_download(string failingOperation)
    {
        Start();
        _service.Store("Level", "INT", 20);
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        _service.FailingOperation = failingOperation;
        Restart();
        SaveManager.Instance.Save("Level", 1);
        _play.StepFor(60);
        _service.FailingOperation = null;
        _play.StepFor(60);
        Assert.Equal(20, SaveManager.Instance.Load("Level", 0));
        Assert.DoesNotContain(_service.Requests, static line => line.StartsWith("update", StringComparison.Ordinal));
    }

    /// <param name="onDevice">The value that the earlier version has only saved on the device.</param>
    [Theory, InlineData(20, 4, 20), InlineData(4, 20, 20), InlineData(20, null, 20), InlineData(null, 20, 20)]
    public void Higher_number_of_a_new_key_reaches_the_device_and_the_cloud(int? onDevice, int? inCloud, int expected)
    {
        Start();
        if (onDevice is { } value) SaveManager.Instance.Save("Level", value);
        if (inCloud is not null) _service.Store("Level", "INT", inCloud);
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        Restart();
        _play.StepFor(21);
        Assert.Equal(
            (expected, onDevice == expected),
            (SaveManager.Instance.Load("Level", 0), _service.Requests[^1] == $"update Level={expected}"));
    }

    [Fact]
    public void Higher_number_is_uploaded_even_if_the_app_saves_it_again_after_the_download()
    {
        Start();
        SaveManager.Instance.Save("Level", 20);
        _service.Store("Level", "INT", 4);
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        _service.FailingOperation = "read";
        Restart().ReadComplete += static () => SaveManager.Instance.Save("Level", 20);
        _service.FailingOperation = null;
        _play.StepFor(30);
        Assert.Equal("update Level=20", _service.Requests[^1]);
    }

    [Fact]
    public void App_update_replaces_neither_text_if_another_device_has_changed_it()
    {
        Start();
        SaveManager.Instance.Save("Name", "Ann");
        _play.StepFor(21);
        _service.Store("Name", "STRING", AccountService.Encode("Ben"));
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        _service.Requests.Clear();
        Restart();
        _play.StepFor(21);
        Assert.Equal("Ann", SaveManager.Instance.Load("Name", ""));
        Assert.Equal(["validate", "read"], _service.Requests);
    }

    [Fact]
    public void Initial_download_at_the_next_start_replaces_uploaded_values()
    {
        _service.FailingOperation = "read";
        Start();
        SaveManager.Instance.Save("Shimmers", 1);
        _play.StepFor(21);
        Assert.Equal("update Shimmers=1", _service.Requests[^1]);
        _service.Store("Shimmers", "INT", 501);              // from another device, which has not lost the player's progress
        _service.FailingOperation = null;
        Restart();
        Assert.Equal(501, SaveManager.Instance.Load("Shimmers", 0));
    }

    /// <param name="status">How the service responds when the new version starts for the first time.</param>
    [Theory, InlineData(200), InlineData(0), InlineData(503)]
    public void App_update_only_replaces_lower_numbers_and_values_that_this_device_has_never_synchronized(int status)
    {
        var saved = SaveManager.Instance;
        saved.Save("Level", 1);                              // not declared yet
        _service.Store("Secret", "INT", 1);
        Start();
        saved.Save("Shimmers", 60);
        saved.Save("Speed", 2f);
        saved.Save("Name", "Ann");
        _play.StepFor(21);
        _service.Store("Shimmers", "INT", 54);               // from another device, like the next one
        _service.Store("Level", "INT", 4);
        _service.Store("Speed", "FLOAT", 2.5);               // the player has made progress there
        _service.Store("Secret", "INT", 2);                  // devices don't upload this value, so the service can change it
        saved.Remove("Name");                                // was lost, for example when a save file was copied
        DeclareKeys(Keys + """, {"KeyName": "Level"}""");
        _service.Status = status;
        Restart();
        _service.Status = 200;
        _service.Requests.Clear();
        Restart();
        _play.StepFor(21);
        saved = SaveManager.Instance;
        Assert.Equal(
            (60, 4, 2.5f, 2, "Ann"),
            (saved.Load("Shimmers", 0), saved.Load("Level", 0), saved.Load("Speed", 0f), saved.Load("Secret", 0), saved.Load("Name", "")));
        Assert.DoesNotContain(_service.Requests, static line => line.StartsWith("update", StringComparison.Ordinal));
    }

    [Fact]
    public void Value_saved_before_cloud_saving_starts_is_uploaded()
    {
        Start();
        CoreServices.Remove(typeof(ICloudSaving));
        SaveManager.Instance.Save("Speed", 2f);
        SaveManager.Instance.Save("Secret", 5);              // devices never upload this value
        Restart();
        _play.StepFor(21);
        Assert.Equal("update Speed=2", _service.Requests[^1]);
        _service.Requests.Clear();
        Restart();
        Assert.Equal("validate", Assert.Single(_service.Requests));
    }

    [Fact]
    public void Saving_an_unchanged_value_after_an_app_update_does_not_overwrite_a_newer_one()
    {
        var saved = SaveManager.Instance;
        saved.Save("CloudSaveReadHasOccurred", true);
        saved.Save("Speed", 1f);                             // by the earlier version, which didn't declare this key
        _service.Store("Speed", "FLOAT", 2);                 // newer, from another device
        _service.Status = 0;                                 // the service doesn't respond at once
        Start();
        saved.Save("Speed", 1f);                             // the same value again, as when the settings are loaded
        _service.Status = 200;
        _play.StepFor(30);
        Assert.Equal(2, saved.Load("Speed", 0f));
    }

    /// <param name="cloudValue">The value in the cloud. Earlier versions uploaded 0 instead of a text.</param>
    [Theory, InlineData(null, "Ann"), InlineData(0, "Ann"), InlineData(0, "0815"), InlineData("Ann", "")]
    public void Text_saved_under_a_key_without_a_type_is_logged_and_not_uploaded(object? cloudValue, string localValue)
    {
        var saved = SaveManager.Instance;
        if (localValue.Length > 0) saved.Save("Nick", localValue);
        if (cloudValue is not null) _service.Store("Nick", "INT", cloudValue);
        Start();
        Assert.Equal(localValue, saved.Load("Nick", ""));
        if (localValue.Length > 0) saved.Save("Nick", localValue);
        _play.StepFor(21);
        Assert.Equal(["validate", "read"], _service.Requests);
        Assert.Contains(_play.LogLines, static line => line.Contains("\"Nick\" is not synchronized"));
    }

    [Theory, InlineData("Shimers", "Shimmers"), InlineData("speed", "Speed"), InlineData("Speed", null), InlineData("Stage4", null), InlineData("Gifts", null)]
    public void Misspelt_keys_are_logged(string saved, string? declared)
    {
        Start();
        SaveManager.Instance.Save(saved, 1.5f);
        SaveManager.Instance.Save(saved, 2.5f);
        string[] warnings = declared is null ? [] : [$"\"CloudSaving/CloudSaveKeys\": \"{declared}\" was never saved (is \"{saved}\" meant?)"];
        Assert.Equal(warnings, _play.LogLines.Where(static line => line.Contains("was never saved")));
    }

    /// <summary>
    /// These values don't have the type that is declared for their key, so other devices could not read them.
    /// </summary>
    [Theory, InlineData("Nick", 2f), InlineData("Name", 2), InlineData("Speed", "2"), InlineData("Shimmers", 0.5f), InlineData("Shimmers", "0815"), InlineData("Pet", "Rex")]
    public void Values_of_the_wrong_type_are_logged_and_not_uploaded(string key, object value)
    {
        Start();
        if (value is int whole) SaveManager.Instance.Save(key, whole);
        else if (value is float number) SaveManager.Instance.Save(key, number);
        else SaveManager.Instance.Save(key, (string)value);
        _play.StepFor(21);
        Restart();
        _play.StepFor(21);
        Assert.DoesNotContain(_service.Requests, static line => line.StartsWith("update", StringComparison.Ordinal));
        Assert.Contains(_play.LogLines, line => line.Contains($"\"{key}\" is not synchronized"));
    }

    [Theory, InlineData("us"), InlineData("<html>Welcome to the hotel</html>"), InlineData("{}"), InlineData("{\"TableName\": \"Game\", \"SaveKeys\": null}"), InlineData("{\"TableName\": \"Game\", \"SaveKeys\": [null]}")]
    public void Invalid_responses_change_nothing(string response)
    {
        _play.ExpectErrors();
        _service.Store("Name", "STRING", AccountService.Encode("Ann"));
        _service.InvalidResponse = ("validate", response);
        var saving = Start();
        Assert.Equal(("user", false), (CloudUserData.Instance.PublicId, saving.IsUserValidated));
        _service.InvalidResponse = ("read", response);
        _play.StepFor(6);                                    // the first retry follows after five seconds
        Assert.Equal(
            (true, true, ""),
            (saving.IsUserValidated, _service.Requests[^1] == "read", SaveManager.Instance.Load("Name", "")));
        _service.InvalidResponse = ("update", response);
        _play.StepFor(6);
        Assert.Equal("Ann", SaveManager.Instance.Load("Name", ""));
        SaveManager.Instance.Save("Speed", 2f);
        _play.StepFor(21);
        _service.InvalidResponse = null;
        _service.Requests.Clear();
        _play.StepFor(21);
        Assert.Equal("update Speed=2", Assert.Single(_service.Requests));
    }

    [Theory, InlineData(false, "user"), InlineData(true, "")]
    public void Cloud_saving_sends_nothing_while_disabled_or_without_a_user_ID(bool isEnabled, string publicId)
    {
        WriteConfiguration(isEnabled);
        bool? isValidated = null;
        Start(publicId).ValidateUser(isValid => isValidated = isValid);
        SaveManager.Instance.Save("Shimmers", 3);
        _play.StepFor(30);
        Assert.Empty(_service.Requests);
        Assert.False(isValidated);
    }

    [Fact]
    public void Local_data_takes_precedence_after_the_initial_download_has_failed()
    {
        _service.Store("Name", "STRING", AccountService.Encode("Old"));
        SaveManager.Instance.Save("Name", "New");
        _service.Status = 503;
        Start();
        _service.Status = 200;
        _service.InvalidResponse = ("read", "<html>Welcome to the hotel</html>");
        _play.ExpectErrors();
        Restart();
        _service.InvalidResponse = null;
        _play.StepFor(6);                                    // the first retry follows after five seconds
        _play.StepFor(21);
        Assert.Equal(("New", "update Name=New"), (SaveManager.Instance.Load("Name", ""), _service.Requests[^1]));
    }

    [Theory, InlineData("user", true), InlineData("unknown", false), InlineData("", null), InlineData("../user", null)]
    public void DoesIdExist_tells_whether_an_ID_is_registered(string id, bool? expected)
    {
        _play.ExpectErrors();
        Start();
        bool? result = null;
        string? problem = null;
        _service.ForwardsValidation = true;
        CloudRequest.DoesIdExist("http://cloud.example/", id, "KestryAccountIDs", exists => result = exists, error => problem = error.ErrorMessage);
        _play.Step(2);
        Assert.Equal((expected, expected is null), (result, problem is not null));
    }

    [Theory]
    [InlineData("yes", "yes")]
    [InlineData("<!DOCTYPE html><p>Please log in to see http://cloud.example/?userId=user</p>", "<!DOCTYPE html><p>Pl…")]
    public void Invalid_answer_to_DoesIdExist_is_logged_without_the_ID(string response, string logged)
    {
        _play.ExpectErrors();
        WebHosts.Serve("cloud.example", _ => HostResponse.Ok(response));
        string? problem = null;
        CloudRequest.DoesIdExist("http://cloud.example/", "user", "KestryAccountIDs", _ => { }, error => problem = error.ErrorMessage);
        _play.Step(2);
        Assert.EndsWith($"Server sent back: {logged}", problem);
        Assert.Equal(problem, Assert.Single(_play.LogErrors).Split('\n')[0]);
    }

    /// <summary>The configuration that allows new IDs may arrive after that of cloud saving.</summary>
    /// <remarks>The same is true for a parent's consent.</remarks>
    [Fact]
    public void User_is_validated_as_soon_as_an_ID_may_be_assigned()
    {
        DeclareKeys("""{"KeyName": "Level", "CancelRead": false}""");
        _content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "DistributeNewIDs": true, "Url": "http://cloud.example/"}""");
        Start(publicId: "");
        SaveManager.Instance.Save("Level", 2);
        SaveManager.Instance.Overrides["com.kestry.saving.cloud.CloudSavingActive"] = 1;
        _play.StepFor(31);
        Assert.Equal(["validate", "update Level=2"], _service.Requests);
    }

    [Fact]
    public void Forced_upload_does_not_return_a_value_that_was_just_downloaded()
    {
        DeclareKeys("""{"KeyName": "Level", "ForceSend": true}""");
        _service.Store("Level", "INT", 4);
        Start();
        _play.StepFor(21);
        Assert.Equal(["validate", "read"], _service.Requests);
    }

    [Fact]
    public void Empty_validation_response_means_an_unknown_user()
    {
        _service.Id = "";
        bool? isValidated = null;
        var saving = Start();
        saving.ValidateUser(isValid => isValidated = isValid);
        SaveManager.Instance.Save("Shimmers", 3);
        _play.StepFor(50);
        Assert.Equal((false, "validate"), (isValidated, Assert.Single(_service.Requests)));
    }

    [Fact]
    public void Pending_user_validation_completes_when_another_request_succeeds()
    {
        _service.Status = 0;
        var results = new List<bool>();
        var saving = Start();
        saving.ValidateUser(results.Add);
        _play.Step(3);
        _service.Status = 200;
        SaveManager.Instance.Save("Name", "Ann");
        saving.SendChangedValues();
        _play.Step(3);
        Assert.Equal((true, true), (saving.IsUserValidated, Assert.Single(results)));
    }

    [Fact]
    public void Exceptions_in_handlers_do_not_affect_other_handlers()
    {
        _play.ExpectErrors();
        _service.Status = 0;
        var events = new List<string>();
        var saving = Start();
        saving.ValidateUser(static _ => throw new InvalidOperationException("on purpose"));
        saving.ValidateUser(isValid => events.Add($"valid: {isValid}"));
        saving.ReadComplete += static () => throw new InvalidOperationException("on purpose");
        saving.ReadComplete += () => events.Add("read");
        _service.Status = 200;
        _play.StepFor(6);
        Assert.Equal(["valid: True", "read"], events);
    }

    [Theory, InlineData("another"), InlineData("me")]
    public void Local_data_is_uploaded_for_a_new_user_ID(string id)
    {
        SaveManager.Instance.Save("Name", "Ann");
        _service.Id = id;
        _service.Store("Name", "STRING", AccountService.Encode("Old"));
        Start();
        _play.StepFor(21);
        Assert.Equal(["validate", "update Name=Ann"], _service.Requests);
        Assert.Equal(id, CloudUserData.Instance.PublicId);
    }

    [Theory]
    [InlineData("Stage*", "Stage", true), InlineData("Stage*", "Stage12", true), InlineData("Stage*", "MyStage1", false), InlineData("*Done", "StageDone", true), InlineData("St*ge", "Stage", false), InlineData("Stage", "Stage", false)]
    public void Asterisk_in_a_key_pattern_matches_any_beginning_or_end(string pattern, string key, bool isMatch) =>
        Assert.Equal(isMatch, TableKey.IsKeyWildcardValid(pattern, key));

    /// <summary>Fake of the publisher's account service. The user is already registered there.</summary>
    private sealed class AccountService
    {
        private readonly AccountServer _server = new(Path.Combine(App.PersistentFolder, "accounts"));

        public string Id { get; set; } = "user";
        public int Status { get; set; } = 200;
        /// <summary>An operation to which the service responds with the status 503.</summary>
        public string? FailingOperation { get; set; }
        /// <summary>Returned for an operation instead of the correct response.</summary>
        public (string Operation, string Text)? InvalidResponse { get; set; }
        /// <summary>
        /// If true, the account server validates users. Otherwise, this fake responds itself: it registers
        /// <see cref="Id"/> on the server as the ID of the user, and returns it.
        /// </summary>
        public bool ForwardsValidation { get; set; }
        public List<string> Requests { get; } = [];

        public static string Encode(string text) => Convert.ToBase64String(Encoding.UTF8.GetBytes(text));

        public void Store(string key, string type, object? value) =>
            _server.Update(Id, "Game", new Hashtable { ["KeyName"] = key, ["Type"] = type, ["Value"] = value });

        private static object? Decode(Hashtable key)
        {
            var value = key["Value"];
            if ((string)key["Type"]! != "STRING") return value;
            return Encoding.UTF8.GetString(Convert.FromBase64String((string)value!));
        }

        public HostResponse Respond(HostRequest call)
        {
            var body = Encoding.UTF8.GetString(call.Body).HashtableFromJson();
            var keys = ((ArrayList?)((string?)body["content"]).HashtableFromJson()["SaveKeys"] ?? []).Cast<Hashtable>();
            var operation = (string?)body["operation"] ?? "validate";
            var values = keys.Select(static key => $"{key["KeyName"]}={Decode(key)}");
            Requests.Add(operation == "update" ? "update " + string.Join(", ", values) : operation);
            if (Status != 200) return new HostResponse(Status, []);
            if (operation == FailingOperation) return new HostResponse(503, []);
            if (InvalidResponse is { } invalid && invalid.Operation == operation) return HostResponse.Ok(invalid.Text);
            if (operation != "validate" || ForwardsValidation) return _server.Answer(call);
            if (Id.Length > 0) _server.Add("KestryAccountIDs", Id, KestryUserData.Instance.PrivateId);
            return HostResponse.Ok(Id);
        }
    }
}
