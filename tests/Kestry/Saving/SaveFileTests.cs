using System.Diagnostics;
using System.Globalization;
using Kestry.Saving;
using Kestry.Saving.Analytics;
using Kestry.Saving.Experimental;
using Kestry.Saving.Experimental.Initialization;
using Kestry.Saving.Experimental.Security;
using Kestry.Saving.FileStorage;

namespace Kestry.Tests;

public sealed class SaveFileTests
{
    private sealed class SavesWhenDestroyed : Component
    {
        protected override void OnDestroyed()
        {
            SaveManager.Instance.Save("Shimmers", 9);
            SaveManager.Instance.Save("Music", false);
        }
    }

    private static string SaveFile => Path.Combine(App.PersistentFolder, "SaveManager", "appSaveFile.ssf");

    private static void Restart() => Statics.Reset();

    private static void SaveProgress()
    {
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.AddEncryptedKey("Ratio");
        SaveManager.Instance.Save("Shimmers", 7);
        SaveManager.Instance.Save("Ratio", 0.1f);
        SaveManager.Instance.Save("Music", false);
        SaveManager.Instance.Save();
        Scribe.Finish();
    }

    private static (int, float, bool) LoadProgress()
    {
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.AddEncryptedKey("Ratio");
        return (SaveManager.Instance.Load("Shimmers", 0), SaveManager.Instance.Load("Ratio", 0f), SaveManager.Instance.Load("Music", true));
    }

    [Fact]
    public void Saved_progress_is_restored_after_a_restart()
    {
        using var play = new Play();
        SaveProgress();
        Preferences.Save();
        Restart();
        Assert.Equal((7, 0.1f, false), LoadProgress());
    }

    [Theory, InlineData("", "de"), InlineData("de", ""), InlineData("de", "de")]
    public void Save_data_can_be_loaded_after_a_change_of_the_language(string before, string now)
    {
        var date = new DateTime(2026, 3, 4);
        using var play = new Play();
        CultureInfo.CurrentCulture = new(before);
        SaveProgress();
        new SaveFileFallback().Save("Height", 1.5f);
        var old = new EncryptedSaveFile("SaveManager", "old");
        old.Save("Height", 1.5f);
        old.Save();
        Storage().Set("Day", date);
        Preferences.Save();
        Restart();
        CultureInfo.CurrentCulture = new(now);
        Assert.Equal((7, 0.1f, false), LoadProgress());
        old = new EncryptedSaveFile("SaveManager", "old");
        old.Load();
        float height = new SaveFileFallback().Load("Height", 0f);
        Assert.Equal((1.5f, 1.5f, date), (height, old.Load("Height", 0f), Storage().Get<DateTime>("Day")));

        static PlayerPrefsStorage Storage() => SavingInitializer.CreatePlayerPrefsStorage();
    }

    [Fact]
    public void Secure_value_can_be_loaded_and_changed_before_its_key_is_registered()
    {
        using var play = new Play();
        SaveProgress();
        play.Restart();
        int shimmers = SaveManager.Instance.Load("Shimmers", 0);
        SaveManager.Instance.Save("Shimmers", shimmers + 1);
        Assert.Equal((8, 0.1f, false), LoadProgress());
        play.Restart();
        SaveManager.Instance.Remove("Shimmers");
        Assert.Equal(0, LoadProgress().Item1);
    }

    [Fact]
    public void Values_saved_in_OnDestroyed_persist()
    {
        using var play = new Play();
        LoadProgress();
        Objects.New("Late").Add<SavesWhenDestroyed>();
        play.Restart();
        Assert.Equal((9, 0, false), LoadProgress());
    }

    [Fact]
    public void Crash_while_a_value_becomes_encrypted_loses_at_most_one_second()
    {
        using var play = new Play();
        SaveManager.Instance.Save("Name", "Tansy");
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.Save("Shimmers", 7);
        play.StepFor(2);
        SaveManager.Instance.Save("Shimmers", 8);
        SaveManager.Instance.AddEncryptedKey("Name");       // moves the value from the preferences to the save file
        play.Step();
        Preferences.Save();
        SaveManager.Instance.Save("Shimmers", 9);
        Restart();
        Assert.Equal(8, LoadProgress().Item1);
        SaveManager.Instance.AddEncryptedKey("Name");
        Assert.Equal("Tansy", SaveManager.Instance.Load("Name", ""));
    }

    [Theory]
    [InlineData("truncated"), InlineData("changed"), InlineData("empty"), InlineData("missing"), InlineData("truncated", true)]
    public void Damaged_save_file_is_replaced_by_its_backup(string damage, bool cannotBeReplaced = false)
    {
        using var play = new Play();
        SaveProgress();
        var text = File.ReadAllText(SaveFile);
        if (damage == "missing") File.Delete(SaveFile);
        else File.WriteAllText(SaveFile, damage switch { "truncated" => text[..(text.Length / 2)], "changed" => text.Replace("\"Shimmers\":7", "\"Shimmers\":700"), _ => "" });
        if (cannotBeReplaced) Directory.CreateDirectory(SaveFile + ".new");
        Restart();
        Assert.Equal(7, LoadProgress().Item1);
    }

    [Theory, InlineData("appSaveFile.ssf.new"), InlineData("../DeviceId.new")]
    public void Failed_save_is_logged_once_and_retried_until_it_succeeds(string blockedFile)
    {
        using var play = new Play();
        var obstacle = Directory.CreateDirectory(Path.Combine(Path.GetDirectoryName(SaveFile)!, blockedFile));
        SaveProgress();
        play.StepFor(100, 0.5f);
        Assert.Single(play.LogLines);
        // If the device ID cannot be written, the save file must not be written either: its signature would be invalid
        // forever.
        Assert.False(File.Exists(SaveFile));
        obstacle.Delete();
        play.StepFor(31, 0.5f);
        Restart();
        App.UserFolder += "";
        Assert.Equal(7, LoadProgress().Item1);
    }

    [Fact]
    public void Failed_backup_of_the_save_file_is_reported_once()
    {
        using var play = new Play();
        Directory.CreateDirectory(Path.ChangeExtension(SaveFile, ".ssfbackup.new"));
        SaveProgress();
        play.StepFor(10, 0.5f);
        Assert.Equal(["SaveFileWriteException"], SaveManagerTelemetry.QueuedEvents.Select(static e => e.Parameters!["eventType"]));
    }

    [Fact]
    public void Unchanged_files_are_not_written_again()
    {
        using var play = new Play();
        SaveProgress();
        play.Restart();
        var files = Directory.GetFiles(App.PersistentFolder, "*", SearchOption.AllDirectories);
        foreach (var file in files) File.SetLastWriteTimeUtc(file, DateTime.UnixEpoch);
        Assert.Equal((7, 0.1f, false), LoadProgress());
        play.Restart();
        Assert.All(files, static file => Assert.Equal(DateTime.UnixEpoch, File.GetLastWriteTimeUtc(file)));
    }

    [Theory, InlineData(""), InlineData("da"), InlineData("sv"), InlineData("lt")]
    public void Signature_is_valid_in_every_language(string language)
    {
        using var play = new Play();
        File.WriteAllText(Directory.CreateDirectory(Path.GetDirectoryName(SaveFile)!).FullName + "/known", """
            {"Signed":{"Data":{"aa":1,"ab":-2.5,"Aa":"x","z":true,"y":-4,"a_b":5,"a-b":6,"A1":7,"a.b":8,"B":null},"Version":2},"Signature":"tEAGw0km3LuoSfbqZaXng7T2zfeILAWp91KGJTEic7I="}
            """);
        CultureInfo.CurrentCulture = new(language);
        var file = new SignedSaveFile(Path.Combine(Path.GetDirectoryName(SaveFile)!, "known"), "a device of old");
        file.Load();
        Assert.Equal((true, -2.5f), (file.IsTrusted, file.Load("ab", 0f)));
    }

    [Fact]
    public void Killing_the_process_during_a_save_loses_no_earlier_save()
    {
        using var play = new Play();
        var folder = Directory.CreateDirectory(App.UserFolder);
        string[] files = ["appSaveFile.ssf", "appSaveFile.ssfbackup", "Preferences.json"];
        int safe = 0;
        for (int run = 0; run < 12; run++)
        {
            using var process = ContinuousSaveProcess.Start(folder.FullName);
            try
            {
                int loaded = Next()!.Value;
                Assert.True(loaded >= safe, $"after {run} kills, only {loaded} of {safe} shimmers are left");
                safe = Next()!.Value;
                long begin = Stopwatch.GetTimestamp();
                while (!IsHalfWritten(files[run % 3]) && Stopwatch.GetElapsedTime(begin).TotalSeconds < 5) { }
            }
            finally
            {
                process.Kill();
            }
            while (Next() is { } later) safe = later;
            process.WaitForExit();

            int? Next() => process.StandardOutput.ReadLine() is { } line ? int.Parse(line) : null;
        }

        bool IsHalfWritten(string name)
        {
            var written = folder.EnumerateFiles(name + "*", SearchOption.AllDirectories);
            return written.Any(file => file.Exists && file.Length < ContinuousSaveProcess.DiaryLength);
        }
    }

    [Fact]
    public void Manipulated_save_file_is_rejected_and_its_values_are_not_reported()
    {
        using var play = new Play();
        SaveProgress();
        File.WriteAllText(SaveFile, File.ReadAllText(SaveFile).Replace("\"Shimmers\":7", "\"Shimmers\":70070070"));
        File.Delete(Path.ChangeExtension(SaveFile, ".ssfbackup"));
        Restart();
        Assert.Equal(0, LoadProgress().Item1);
        var parameters = SaveManagerTelemetry.QueuedEvents.First(e => e.Parameters!["eventType"] == "MismatchedHash").Parameters!;
        Assert.Equal("Ratio,Shimmers", parameters["signedData"]);
        Assert.DoesNotContain("70070070", string.Concat(parameters.Values));

        // The rejected file is not overwritten. Values that are saved while it exists must not get lost: they are
        // loaded after the file has been replaced.
        var secure = new SecureStorage();
        secure.Set("Gifts", 2);
        secure.Save();
        SaveManager.Instance.Save("Shimmers", 3);
        SaveManager.Instance.AddEncryptedKey("Code");
        SaveManager.Instance.Save("Code", "007");
        SaveManager.Instance.Save();
        Assert.Contains("70070070", File.ReadAllText(SaveFile));
        File.Delete(SaveFile);
        SaveManager.Instance.Save();
        Preferences.Save();
        Restart();
        Assert.Equal(3, LoadProgress().Item1);
        SaveManager.Instance.AddEncryptedKey("Code");
        Assert.Equal("007", SaveManager.Instance.Load("Code", ""));
        secure = new();
        secure.AddKey("Gifts");
        Assert.Equal(2, secure.Get<int>("Gifts"));
    }

    [Fact]
    public void Invalid_save_file_is_kept_and_loaded_once_it_is_valid_again()
    {
        using var play = new Play();
        SaveProgress();
        var valid = File.ReadAllText(SaveFile);
        File.WriteAllText(SaveFile, valid.Replace("\"Shimmers\":7", "\"Shimmers\":700"));
        File.WriteAllText(Path.ChangeExtension(SaveFile, ".ssfbackup"), valid.Replace("\"Shimmers\":7", "\"Shimmers\":60"));
        Restart();
        Assert.Equal(0, LoadProgress().Item1);
        SaveManager.Instance.Save("Shimmers", 1);
        play.Restart();
        Assert.Contains("700", File.ReadAllText(SaveFile)); // an invalid backup has not replaced the file
        File.WriteAllText(SaveFile, valid);
        Assert.Equal(7, LoadProgress().Item1);
    }

    [Fact]
    public void Version_1_file_is_loaded_even_if_its_upgrade_cannot_be_written_yet()
    {
        using var play = new Play();
        SaveProgress();
        File.WriteAllText(SaveFile, """{"Signed": {"Data": {"Shimmers": 40}, "Version": 1}, "Signature": "from another time"}""");
        var obstacle = Directory.CreateDirectory(SaveFile + ".new");
        Restart();
        Assert.Equal(40, LoadProgress().Item1);
        SaveManager.Instance.Save();
        Assert.Contains("40", File.ReadAllText(SaveFile));
        obstacle.Delete();
        SaveManager.Instance.Save();
        Restart();
        Assert.Equal(40, LoadProgress().Item1);
        Assert.Contains("\"Version\":2", File.ReadAllText(SaveFile));
    }

    [Theory, InlineData(true), InlineData(false), InlineData(true, true)]
    public void Legacy_save_file_is_deleted_only_after_a_successful_migration(bool canBeWritten, bool isPlaying = false)
    {
        using var play = new Play();
        if (isPlaying) SaveManager.Instance.AddEncryptedKey("Name");
        Assert.Null(SaveManager.LoadEncryptedSaveFile());
        var old = new EncryptedSaveFile("SaveManager", "appSaveFile");
        old.Save("Ratio", 5.5);
        old.Save("Name", "Tansy");
        Assert.True(old.WriteHashData("text"));
        var hash = old.ReadHashData();
        Assert.True(old.WriteHashData("Text"));
        Assert.False(hash is not { Length: 32 } || EncryptedSaveFile.HashesAreEqual(hash, old.ReadHashData()));
        var loaded = SaveManager.LoadEncryptedSaveFile()!;
        var signed = new SignedSaveFile(SaveFile, App.DeviceId);
        if (!canBeWritten) Directory.CreateDirectory(SaveFile + ".new");
        SaveManager.AttemptFileFormatUpgrade(loaded, signed);
        Assert.Equal((-1, 5.5f), (old.Load("Ratio", -1), old.Load("Ratio", 0f)));
        Assert.Equal(canBeWritten, signed.IsTrusted);
        Assert.Equal(("Tansy", 5.5f), (signed.Load("Name", ""), signed.Load("Ratio", 0f)));
        Assert.Equal(canBeWritten, SaveManager.LoadEncryptedSaveFile() is null);
        Assert.Equal(canBeWritten ? ["ModuleUpdateSuccess"] : ["ModuleUpdateFailure", "ModuleUpdateFailure"],
            SaveManagerTelemetry.QueuedEvents.Select(e => e.Parameters!["eventType"]).Where(type => type.StartsWith("Module")));

        // Migrating an empty file deletes no values.
        SaveManager.AttemptFileFormatUpgrade(new EncryptedSaveFile("Nowhere", "nothing"), signed);
        Assert.Equal("Tansy", signed.Load("Name", ""));

        if (!isPlaying) return;
        Assert.Equal("Tansy", SaveManager.Instance.Load("Name", ""));
        SaveManager.Instance.Save("Name", "Garrow");
        play.Restart();
        SaveManager.Instance.AddEncryptedKey("Ratio");
        Assert.Equal(5.5f, SaveManager.Instance.Load("Ratio", 0f));
    }

    [Fact]
    public void Migrating_a_legacy_save_file_keeps_a_value_that_was_just_saved()
    {
        using var play = new Play();
        var old = new EncryptedSaveFile("SaveManager", "appSaveFile");
        old.Save("Ratio", 0.1f);
        SaveManager.AttemptFileFormatUpgrade(old, new(SaveFile, App.DeviceId));
        Assert.Null(SaveManager.LoadEncryptedSaveFile());
        Assert.Equal(0.1f, LoadProgress().Item2);
    }

    [Fact]
    public void First_launch_flag_stays_set_until_false_is_saved()
    {
        using var play = new Play();
        var preferences = new PlayerPrefsStorage();
        preferences.Load();
        Assert.Equal(
            (true, true, false),
            (preferences.IsFirstLaunch, SaveManager.Instance.IsFirstLaunch, Preferences.Has("FirstLaunch")));
        SaveManager.Instance.Save("FirstLaunch", false);
        preferences.Load();
        Assert.Equal((false, false), (preferences.IsFirstLaunch, SaveManager.Instance.IsFirstLaunch));
    }

    [Fact]
    public void SaveManager_and_SecureStorage_share_a_file_without_overwriting_each_other()
    {
        using var play = new Play();
        SaveProgress();
        var secure = new SecureStorage();
        secure.Load();
        secure.Set("Gifts", 2);
        secure.Save();
        SaveManager.Instance.Save("Shimmers", 8);
        SaveManager.Instance.Save();
        Restart();
        Assert.Equal(8, LoadProgress().Item1);
        var again = new SecureStorage();
        again.Load();
        again.AddKey("Gifts");
        Assert.Equal(2, again.Get<int>("Gifts"));
    }

    [Fact]
    public void Secure_values_and_their_removal_survive_a_crash()
    {
        using var play = new Play();
        var secure = CreateStorage();
        secure.Set("Gifts", 2);
        secure.Set("Wish", "a whale");
        play.StepFor(1);
        secure.Remove("Wish");
        play.StepFor(1);
        play.Crash();
        secure = CreateStorage();
        Assert.Equal((2, false), (secure.Get<int>("Gifts"), secure.HasValue("Wish")));

        static SecureStorage CreateStorage() => SavingInitializer.CreateSecureStorage(["Gifts", "Wish"]);
    }

    public static TheoryData<object, float> Values => new()
    {
        { DayOfWeek.Friday, 5 }, { 1L << 60, 1L << 60 }, { 2.5m, 2.5f }, { float.NaN, 0.1f }, { double.PositiveInfinity, 0.1f }, { new DateTime(2026, 3, 4), 0.1f }
    };

    [Theory, MemberData(nameof(Values))]
    public void Save_file_converts_values_to_JSON_types_and_ignores_unsupported_ones(object value, float expected)
    {
        using var play = new Play().ExpectErrors();
        SaveProgress();
        var file = SharedSaveFile.Open()!;
        file.Save("Ratio", value);
        file.Save("Ball", new Hashtable { ["Size"] = 1 });
        SaveManager.Instance.Save();
        Assert.Equal((7, expected), (LoadProgress().Item1, LoadProgress().Item2));
        Restart();
        Assert.Equal((7, expected), (LoadProgress().Item1, LoadProgress().Item2));
        Assert.Equal(expected == 0.1f ? 1 : 0, play.LogErrors.Count);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Double_is_loaded_with_the_digits_that_were_saved(bool isSecure)
    {
        using var play = new Play();
        if (isSecure) SaveManager.Instance.AddEncryptedKey("Best");
        Assert.Equal(double.MaxValue, SaveManager.Instance.Load("Best", double.MaxValue));
        SaveManager.Instance.Save("Best", 12.3);
        Assert.Equal((12.3, 12.3f), (SaveManager.Instance.Load("Best", 0.0), SaveManager.Instance.Load("Best", 0f)));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Timestamps_can_be_saved_as_long_but_lose_precision_as_double(bool isSecure)
    {
        using var play = new Play();
        if (isSecure) SaveManager.Instance.AddEncryptedKey("Planted");
        foreach (long timestamp in (long[])[1798545465, new DateTime(2026, 12, 29, 11, 57, 45).Ticks])
        {
            SaveManager.Instance.Save("Planted", timestamp);
            play.Restart();
            if (isSecure) SaveManager.Instance.AddEncryptedKey("Planted");
            Assert.Equal(timestamp, SaveManager.Instance.Load("Planted", 0L));
        }
        Assert.Equal(0, SaveManager.Instance.Load("Planted", 0));
        Assert.Equal(isSecure ? 0 : 1, play.LogLines.Count(static line => line.Contains("\"Planted\" holds a string, not a number")));

        SaveManager.Instance.Save("Mown", 1798545465.5);
        Assert.Equal("\"Mown\": a double is saved as a float and loses precision here; save a long instead", play.LogLines[^1]);
        SaveManager.Instance.Save("Picked", 12);
        Assert.Equal(12L, SaveManager.Instance.Load("Picked", 0L));
    }

    [Fact]
    public void SaveThreadSafe_saves_one_value_per_frame()
    {
        using var play = new Play();
        SaveManager.Instance.SaveThreadSafe("One", 1);
        SaveManager.Instance.SaveThreadSafe("Two", "2");
        play.Step();
        Assert.Equal((true, false), (Preferences.Has("One"), Preferences.Has("Two")));
        play.Step();
        Assert.Equal("2", SaveManager.Instance.Load("Two", ""));

        // The last values are saved when the app quits.
        SaveManager.Instance.SaveThreadSafe("Three", 3);
        SaveManager.Instance.SaveThreadSafe("Four", 4);
        play.Restart();
        Assert.Equal((3, 4), (SaveManager.Instance.Load("Three", 0), SaveManager.Instance.Load("Four", 0)));
    }

    [Fact]
    public void Saving_service_saves_each_value_in_its_store()
    {
        using var play = new Play();
        var secure = Saving.Experimental.Initialization.SavingInitializer.CreateSecureStorage(["Secret"]);
        secure.Load();
        var service = new SavingService();
        service.AddStorage(secure);
        service.AddStorage(Saving.Experimental.Initialization.SavingInitializer.CreatePlayerPrefsStorage());
        service.Save("Secret", DayOfWeek.Friday);
        service.Save("Open", new List<int> { 1, 2 });
        Assert.Equal(5, service.Load("Unknown", 5));
        Assert.Equal((DayOfWeek.Friday, false), (service.Load("Secret", DayOfWeek.Monday), Preferences.Has("Secret")));
        Assert.Equal([1, 2], service.Load<List<int>>("Open", null)!);
        service.SetOverride("Open", new List<int> { 3 });
        Assert.Equal([3], service.Load<List<int>>("Open", null)!);
        service.SetOverride("Open", "");
        Assert.Equal([4], service.Load<List<int>>("Open", [4])!);
        foreach (var reset in (Action[])[service.DeleteAll, SaveManager.Instance.Reset])
        {
            reset();
            service.Save("Later", 1);
            Assert.Equal(1, service.Load("Later", 0));
        }
    }

    [Fact]
    public void DeleteAll_does_not_change_which_keys_a_store_accepts()
    {
        using var play = new Play();
        var service = new SavingService();
        service.AddStorage(
            Saving.Experimental.Initialization.SavingInitializer.CreateSecureStorage([SavingService.Wildcard]));
        service.DeleteAll();
        service.Save("Later", 1);
        Assert.Equal(1, service.Load("Later", 0));
    }

    [Theory]
    [InlineData("0000000000000000", "0000000000000000", null)]
    [InlineData("FFFFFFFFFFFFFFFF", "FFFFFFFFFFFFFFFF", "278B27E42E2F0D49")]
    [InlineData("3000000000000000", "1000000000000001", "30649EDF9BE7D2C2")]
    [InlineData("88BCA90E90875A7F0F79C384627BAFB2", "0000000000000000", "2269552AB0F85CA6")]
    public void Rc2_matches_the_published_test_vectors(string key, string plain, string? cipher)
    {
        var rc2 = new Rc2(Convert.FromHexString(key), new byte[8]);
        var bytes = rc2.Encrypt(Convert.FromHexString(plain));
        if (cipher is not null) Assert.Equal(cipher, Convert.ToHexString(bytes.AsSpan(0, 8)));
        Assert.Equal(plain, Convert.ToHexString(rc2.Decrypt(bytes)));
    }
}
