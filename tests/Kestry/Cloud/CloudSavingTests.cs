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

    private readonly Play play = new();
    private readonly TestContent content = new();
    private readonly AccountService service = new();

    public CloudSavingTests()
    {
        content.Write("cloud/CloudSaving/CloudSaveKeys.asset.json", $$"""{"type": "CloudKeys", "_tableKeys": [{"TableName": "Game", "SaveKeys": [{{Keys}}]}]}""");
        Allow(true);
        Begin();
    }

    public void Dispose()
    {
        content.Dispose();
        play.Dispose();
    }

    private void Allow(bool isEnabled) => content.Write("cloud/Configs/CloudSaving.json", $$"""{"Enabled": {{(isEnabled ? "true" : "false")}}, "Url": "http://cloud.example/", "BatchLimit": 3, "BatchTime": 20}""");

    private void Begin()
    {
        WebHosts.Fallback = service.Answer;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        DataServerClient.IsOffline = true;                  // the packaged document counts as served
    }

    private CloudSaving Start(string publicId = "user")
    {
        UserDataManager.SaveString("CloudSaveId", publicId);
        var saving = new CloudSaving();
        saving.Initialize(static () => { }, static () => Assert.Fail("there are keys"));
        CoreServices.Set<ICloudSaving>(saving);
        play.Step(3);
        return saving;
    }

    private CloudSaving Restart()
    {
        SaveManager.Instance.Save();
        Preferences.Save();
        Statics.Reset();
        Begin();
        return Start();
    }

    [Fact]
    public void A_new_device_gets_what_the_other_one_has_saved()
    {
        service.Store("Shimmers", "INT", 12);
        service.Store("Speed", "UNKNOWN", "1,5");
        service.Store("Name", "STRING", AccountService.Encode("Käthe"));
        service.Store("Stage7", "UNKNOWN", 3);
        service.Store("Nobody's", "UNKNOWN", 3);
        service.Store("Secret", "INT", null);
        string? name = null;
        Start().ReadComplete += () => name = SaveManager.Instance.Load("Name", "");
        var saved = SaveManager.Instance;
        Assert.Equal((12, 1.5f, "Käthe", 3), (saved.Load("Shimmers", 0), saved.Load("Speed", 0f), name, saved.Load("Stage7", 0)));
        Assert.True(saved.ContainsEncryptedKey("Shimmers"));
        Assert.False(saved.ContainsKey("Nobody's"));

        saved.Save("Stage7", 4);
        saved.Save("Purse1", 5);
        Assert.True(saved.ContainsEncryptedKey("Purse1"));
        Restart().SendChangedValues();                       // once read, never again
        play.Step(3);
        Assert.Equal(["validate", "read", "validate", "update Stage7=4, Purse1=5"], service.Asked);
    }

    [Fact]
    public void The_log_tells_on_wish_what_is_sent_but_neither_whose_nor_how_much()
    {
        content.Write("cloud/Configs/CloudSaving.json", """{"Enabled": true, "Url": "http://cloud.example/", "BatchLimit": 2, "DebugLogging": true}""");
        service.Id = "no815";
        service.Store("Name", "STRING", AccountService.Encode("Käthe"));
        Start(service.Id);
        SaveManager.Instance.Save("Shimmers", 4711);
        SaveManager.Instance.Save("Name", "Ann");
        play.Step(3);
        var told = play.LogLines.Where(static line => line.Contains("-CloudSaving-")).ToArray();
        foreach (var step in (string[])["User ID is NOT new.", "Read received a table key: Game: Name", "marking for upload. Key: Shimmers", "Data is: Game: Shimmers", "Data sent was: Game: Shimmers"])
            Assert.Contains(told, line => line.Contains(step));
        foreach (var secret in (string[])[service.Id, KestryUserData.Instance.PrivateId, "4711", "Ann", "Käthe"]) Assert.DoesNotContain(play.LogLines, line => line.Contains(secret, StringComparison.Ordinal));
    }

    [Fact]
    public void Changes_go_out_together()
    {
        var saving = Start();
        service.Asked.Clear();
        var saved = SaveManager.Instance;
        saved.Save("Shimmers", 1);
        saved.Save("Shimmers", 2);
        saved.Save("Secret", 5);
        saved.Save("Other", 5);
        saved.Save("Speed", 0.5f);
        saved.Save("Name", "Ann");
        saved.Save("Shimmers", 2);                           // once more, while it is under way
        play.Step(3);
        Assert.Equal("update Shimmers=2, Speed=0.5, Name=Ann", Assert.Single(service.Asked));
        Assert.True(saved.Load("ShimmersIsSent", false));

        saved.Save("Shimmers", 3);
        saved.Save("Shimmers", 2);                           // back again: nothing to tell
        Assert.Equal(0, saving.CurrentBatchCount);
        saved.Save("Speed", 0.25f);
        play.StepFor(21);
        Assert.Equal("update Speed=0.25", service.Asked[^1]);
        foreach (float speed in (float[])[1, 2])
        {
            saved.Save("Speed", speed);
            saving.SendChangedValues();
        }
        play.Step(3);
        Assert.Equal("update Speed=1", service.Asked[^1]);  // the next one waits: of two under way the older one could arrive last
    }

    [Theory, InlineData(404, true), InlineData(0, true), InlineData(503, false), InlineData(413, true)]
    public void A_change_that_did_not_arrive_is_sent_again(int status, bool isSoon)
    {
        play.ExpectErrors();
        Start();
        service.Asked.Clear();
        service.Status = status;
        foreach (var key in (string[])["Shimmers", "Stage1", "Stage2"]) SaveManager.Instance.Save(key, 9);
        play.Step(30);
        Assert.Single(service.Asked);                        // not over and over
        Assert.False(SaveManager.Instance.Load("ShimmersIsSent", true));
        SaveManager.Instance.Save("Shimmers", 10);           // newer than what failed
        service.Status = 200;
        if (isSoon) play.StepFor(21);
        else
        {
            Restart().SendChangedValues();
            play.Step(5);
        }
        var sent = service.Asked[^1];
        Assert.Contains("Shimmers=10", sent);
        Assert.Contains("Stage2=9", sent);
        Assert.True(SaveManager.Instance.Load("ShimmersIsSent", false));
    }

    [Fact]
    public void What_was_played_before_the_first_reading_stays()
    {
        service.Store("Shimmers", "INT", 12);
        service.Store("Name", "STRING", AccountService.Encode("Old"));
        service.Status = 0;
        Start();
        SaveManager.Instance.Save("Shimmers", 3);
        service.Status = 200;
        play.StepFor(6);                                     // it tries again after five seconds
        play.StepFor(21);
        Assert.Equal(3, SaveManager.Instance.Load("Shimmers", 0));
        Assert.Contains("Shimmers=3", service.Asked[^1]);
    }

    /// <param name="isCancelled">It had left out the first reading, since something had changed here.</param>
    [Theory, InlineData(false, 2, 5), InlineData(true, 1, 5)]
    public void What_an_earlier_version_has_left_is_completed(bool isCancelled, int speed, int shimmers)
    {
        var saved = SaveManager.Instance;
        saved.Save("CloudSaveReadHasOccurred", true);
        saved.Save("CloudSavingForceSyncRequested", isCancelled);
        saved.Save("Speed", 1f);                             // it did not note whether the service has that
        saved.Save("Name", "Ann");
        service.Store("Speed", "FLOAT", 2);
        service.Store("Shimmers", "INT", 5);
        Start();
        play.StepFor(21);
        Assert.Equal((speed, shimmers), (saved.Load("Speed", 0f), saved.Load("Shimmers", 0)));
        Assert.Contains("Name=Ann", service.Asked[^1]);
        Assert.Equal(isCancelled, service.Asked[^1].Contains("Speed=1"));
    }

    /// <param name="there">What the service has of it; 0 is what an earlier version sent in its place.</param>
    [Theory, InlineData(null, "Ann"), InlineData(0, "Ann"), InlineData(0, "0815"), InlineData("Ann", "")]
    public void A_text_whose_key_says_nothing_of_its_type_stays_where_it_is_and_the_log_tells_why(object? there, string here)
    {
        var saved = SaveManager.Instance;
        if (here.Length > 0) saved.Save("Nick", here);
        if (there is not null) service.Store("Nick", "INT", there);
        Start();
        Assert.Equal(here, saved.Load("Nick", ""));
        if (here.Length > 0) saved.Save("Nick", here);
        play.StepFor(21);
        Assert.Equal(["validate", "read"], service.Asked);
        Assert.Contains(play.LogLines, static line => line.Contains("\"Nick\" is not shared"));
    }

    [Theory, InlineData("Shimers", "Shimmers"), InlineData("speed", "Speed"), InlineData("Speed", null), InlineData("Stage4", null), InlineData("Gifts", null)]
    public void A_key_that_is_saved_by_nearly_the_declared_name_is_told(string saved, string? declared)
    {
        Start();
        SaveManager.Instance.Save(saved, 1.5f);
        SaveManager.Instance.Save(saved, 2.5f);
        Assert.Equal(declared is null ? [] : [$"\"CloudSaving/CloudSaveKeys\": nobody has saved \"{declared}\" (is \"{saved}\" meant?)"], play.LogLines.Where(static line => line.Contains("nobody")));
    }

    /// <summary>Another device would not read what was saved here.</summary>
    [Theory, InlineData("Nick", 2f), InlineData("Name", 2), InlineData("Speed", "2"), InlineData("Shimmers", 0.5f), InlineData("Shimmers", "0815"), InlineData("Pet", "Rex")]
    public void A_value_of_another_kind_than_is_declared_stays_where_it_is(string key, object value)
    {
        Start();
        if (value is int whole) SaveManager.Instance.Save(key, whole);
        else if (value is float number) SaveManager.Instance.Save(key, number);
        else SaveManager.Instance.Save(key, (string)value);
        play.StepFor(21);
        Restart();
        play.StepFor(21);
        Assert.DoesNotContain(service.Asked, static line => line.StartsWith("update", StringComparison.Ordinal));
        Assert.Contains(play.LogLines, line => line.Contains($"\"{key}\" is not shared"));
    }

    [Theory, InlineData("us"), InlineData("<html>Welcome to the hotel</html>"), InlineData("{}"), InlineData("{\"TableName\": \"Game\", \"SaveKeys\": null}"), InlineData("{\"TableName\": \"Game\", \"SaveKeys\": [null]}")]
    public void A_page_that_answers_for_the_service_changes_nothing(string page)
    {
        play.ExpectErrors();
        service.Store("Name", "STRING", AccountService.Encode("Ann"));
        service.Page = ("validate", page);
        var saving = Start();
        Assert.Equal(("user", false), (CloudUserData.Instance.PublicId, saving.IsUserValidated));
        service.Page = ("read", page);
        play.StepFor(6);                                     // it tries again after five seconds
        Assert.Equal((true, true, ""), (saving.IsUserValidated, service.Asked[^1] == "read", SaveManager.Instance.Load("Name", "")));
        service.Page = ("update", page);
        play.StepFor(6);
        Assert.Equal("Ann", SaveManager.Instance.Load("Name", ""));
        SaveManager.Instance.Save("Speed", 2f);
        play.StepFor(21);
        service.Page = null;
        service.Asked.Clear();
        play.StepFor(21);
        Assert.Equal("update Speed=2", Assert.Single(service.Asked));
    }

    [Theory, InlineData(false, "user"), InlineData(true, "")]
    public void Who_is_not_to_be_there_sends_nothing(bool isEnabled, string publicId)
    {
        Allow(isEnabled);
        bool? isKnown = null;
        Start(publicId).ValidateUser(known => isKnown = known);
        SaveManager.Instance.Save("Shimmers", 3);
        play.StepFor(30);
        Assert.Empty(service.Asked);
        Assert.False(isKnown);
    }

    [Fact]
    public void After_a_fault_of_the_service_this_device_counts_also_when_the_next_reading_fails()
    {
        service.Store("Name", "STRING", AccountService.Encode("Old"));
        SaveManager.Instance.Save("Name", "New");
        service.Status = 503;
        Start();
        service.Status = 200;
        service.Page = ("read", "<html>Welcome to the hotel</html>");
        play.ExpectErrors();
        Restart();
        service.Page = null;
        play.StepFor(6);                                     // it tries again after five seconds
        play.StepFor(21);
        Assert.Equal(("New", "update Name=New"), (SaveManager.Instance.Load("Name", ""), service.Asked[^1]));
    }

    [Theory, InlineData("user", true), InlineData("nobody", false), InlineData("", null), InlineData("../user", null)]
    public void One_can_ask_whether_somebody_is_known(string id, bool? isKnown)
    {
        play.ExpectErrors();
        Start();
        bool? told = null;
        string? problem = null;
        service.PassesAll = true;
        CloudRequest.DoesIdExist("http://cloud.example/", id, "KestryAccountIDs", exists => told = exists, error => problem = error.ErrorMessage);
        play.Step(2);
        Assert.Equal((isKnown, isKnown is null), (told, problem is not null));
    }

    [Fact]
    public void An_empty_answer_is_no_user()
    {
        service.Id = "";
        bool? isKnown = null;
        var saving = Start();
        saving.ValidateUser(known => isKnown = known);
        SaveManager.Instance.Save("Shimmers", 3);
        play.StepFor(50);
        Assert.Equal((false, "validate"), (isKnown, Assert.Single(service.Asked)));
    }

    [Fact]
    public void Who_asks_whether_the_user_is_known_hears_it_also_when_somebody_else_asks_before_it_is_tried_again()
    {
        service.Status = 0;
        var told = new List<bool>();
        var saving = Start();
        saving.ValidateUser(told.Add);
        play.Step(3);
        service.Status = 200;
        SaveManager.Instance.Save("Name", "Ann");
        saving.SendChangedValues();
        play.Step(3);
        Assert.Equal((true, true), (saving.IsUserValidated, Assert.Single(told)));
    }

    [Fact]
    public void A_listener_that_fails_keeps_the_others_from_nothing()
    {
        play.ExpectErrors();
        service.Status = 0;
        var told = new List<string>();
        var saving = Start();
        saving.ValidateUser(static _ => throw new InvalidOperationException("on purpose"));
        saving.ValidateUser(isKnown => told.Add($"known {isKnown}"));
        saving.ReadComplete += static () => throw new InvalidOperationException("on purpose");
        saving.ReadComplete += () => told.Add("read");
        service.Status = 200;
        play.StepFor(6);
        Assert.Equal(["known True", "read"], told);
    }

    [Theory, InlineData("another"), InlineData("me")]
    public void A_new_id_takes_what_is_here_with_it(string id)
    {
        SaveManager.Instance.Save("Name", "Ann");
        service.Id = id;
        service.Store("Name", "STRING", AccountService.Encode("Old"));
        Start();
        play.StepFor(21);
        Assert.Equal(["validate", "update Name=Ann"], service.Asked);
        Assert.Equal(id, CloudUserData.Instance.PublicId);
    }

    [Theory]
    [InlineData("Stage*", "Stage", true), InlineData("Stage*", "Stage12", true), InlineData("Stage*", "MyStage1", false), InlineData("*Done", "StageDone", true), InlineData("St*ge", "Stage", false), InlineData("Stage", "Stage", false)]
    public void A_star_stands_for_any_beginning_or_end(string pattern, string key, bool fits) => Assert.Equal(fits, TableKey.IsKeyWildcardValid(pattern, key));

    /// <summary>The maker's account service. The player was there before, perhaps on another device.</summary>
    private sealed class AccountService
    {
        private readonly AccountServer server = new(Path.Combine(App.PersistentFolder, "accounts"));

        public string Id { get; set; } = "user";
        public int Status { get; set; } = 200;
        /// <summary>What comes for an operation in place of the answer.</summary>
        public (string Operation, string Text)? Page { get; set; }
        public bool PassesAll { get; set; }
        public List<string> Asked { get; } = [];

        public static string Encode(string text) => Convert.ToBase64String(Encoding.UTF8.GetBytes(text));

        public void Store(string key, string type, object? value) => server.Update(Id, "Game", new Hashtable { ["KeyName"] = key, ["Type"] = type, ["Value"] = value });

        public HostResponse Answer(HostRequest call)
        {
            var body = Encoding.UTF8.GetString(call.Body).HashtableFromJson();
            var keys = ((ArrayList?)((string?)body["content"]).HashtableFromJson()["SaveKeys"] ?? []).Cast<Hashtable>();
            var operation = (string?)body["operation"] ?? "validate";
            Asked.Add(operation != "update" ? operation
                : "update " + string.Join(", ", keys.Select(key => $"{key["KeyName"]}={((string)key["Type"]! == "STRING" ? Encoding.UTF8.GetString(Convert.FromBase64String((string)key["Value"]!)) : key["Value"])}")));
            if (Status != 200) return new HostResponse(Status, []);
            if (Page is { } page && page.Operation == operation) return HostResponse.Ok(page.Text);
            if (operation != "validate" || PassesAll) return server.Answer(call);
            if (Id.Length > 0) server.Add("KestryAccountIDs", Id, KestryUserData.Instance.PrivateId);
            return HostResponse.Ok(Id);
        }
    }
}
