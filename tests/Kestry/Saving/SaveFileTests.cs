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
    private sealed class LateSaver : Component
    {
        protected override void OnDestroyed()
        {
            SaveManager.Instance.Save("Shimmers", 9);
            SaveManager.Instance.Save("Music", false);
        }
    }

    private static string SaveFile => Path.Combine(App.PersistentFolder, "SaveManager", "appSaveFile.ssf");

    private static void Restart() => Statics.Reset();

    private static void PlayOnce()
    {
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.AddEncryptedKey("Ratio");
        SaveManager.Instance.Save("Shimmers", 7);
        SaveManager.Instance.Save("Ratio", 0.1f);
        SaveManager.Instance.Save("Music", false);
        SaveManager.Instance.Save();
        Scribe.Finish();
    }

    private static (int, float, bool) Progress()
    {
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.AddEncryptedKey("Ratio");
        return (SaveManager.Instance.Load("Shimmers", 0), SaveManager.Instance.Load("Ratio", 0f), SaveManager.Instance.Load("Music", true));
    }

    [Fact]
    public void Progress_is_there_after_a_restart()
    {
        using var play = new Play();
        PlayOnce();
        Preferences.Save();
        Restart();
        Assert.Equal((7, 0.1f, false), Progress());
    }

    [Theory, InlineData("", "de"), InlineData("de", ""), InlineData("de", "de")]
    public void What_was_saved_in_one_language_opens_in_another(string before, string now)
    {
        var day = new DateTime(2026, 3, 4);
        using var play = new Play();
        CultureInfo.CurrentCulture = new(before);
        PlayOnce();
        new SaveFileFallback().Save("Height", 1.5f);
        var old = new EncryptedSaveFile("SaveManager", "old");
        old.Save("Height", 1.5f);
        old.Save();
        Storage().Set("Day", day);
        Preferences.Save();
        Restart();
        CultureInfo.CurrentCulture = new(now);
        Assert.Equal((7, 0.1f, false), Progress());
        old = new EncryptedSaveFile("SaveManager", "old");
        old.Load();
        Assert.Equal((1.5f, 1.5f, day), (new SaveFileFallback().Load("Height", 0f), old.Load("Height", 0f), Storage().Get<DateTime>("Day")));

        static PlayerPrefsStorage Storage() => SavingInitializer.CreatePlayerPrefsStorage();
    }

    [Fact]
    public void What_is_asked_for_before_anybody_says_that_it_is_secure_is_there_and_not_wiped_out()
    {
        using var play = new Play();
        PlayOnce();
        play.Restart();
        int shimmers = SaveManager.Instance.Load("Shimmers", 0);
        SaveManager.Instance.Save("Shimmers", shimmers + 1);
        Assert.Equal((8, 0.1f, false), Progress());
        play.Restart();
        SaveManager.Instance.Remove("Shimmers");
        Assert.Equal(0, Progress().Item1);
    }

    [Fact]
    public void What_things_save_in_their_last_steps_is_saved()
    {
        using var play = new Play();
        Progress();
        Objects.New("Late").Add<LateSaver>();
        play.Restart();
        Assert.Equal((9, 0, false), Progress());
    }

    [Fact]
    public void A_crash_takes_a_second_at_most_and_nothing_that_was_on_its_way_to_another_file()
    {
        using var play = new Play();
        SaveManager.Instance.Save("Name", "Tansy");
        SaveManager.Instance.AddEncryptedKey("Shimmers");
        SaveManager.Instance.Save("Shimmers", 7);
        play.StepFor(2);
        SaveManager.Instance.Save("Shimmers", 8);
        SaveManager.Instance.AddEncryptedKey("Name");       // moves
        play.Step();
        Preferences.Save();
        SaveManager.Instance.Save("Shimmers", 9);
        Restart();
        Assert.Equal(8, Progress().Item1);
        SaveManager.Instance.AddEncryptedKey("Name");
        Assert.Equal("Tansy", SaveManager.Instance.Load("Name", ""));
    }

    [Theory]
    [InlineData("cut off"), InlineData("changed"), InlineData("empty"), InlineData("gone"), InlineData("cut off", true)]
    public void A_spoilt_file_gives_way_to_its_backup(string fate, bool cannotBeReplaced = false)
    {
        using var play = new Play();
        PlayOnce();
        var text = File.ReadAllText(SaveFile);
        if (fate == "gone") File.Delete(SaveFile);
        else File.WriteAllText(SaveFile, fate switch { "cut off" => text[..(text.Length / 2)], "changed" => text.Replace("\"Shimmers\":7", "\"Shimmers\":700"), _ => "" });
        if (cannotBeReplaced) Directory.CreateDirectory(SaveFile + ".new");
        Restart();
        Assert.Equal(7, Progress().Item1);
    }

    [Theory, InlineData("appSaveFile.ssf.new"), InlineData("../DeviceId.new")]
    public void What_the_disk_refuses_at_first_is_told_once_and_saved_as_soon_as_it_can_be(string inTheWay)
    {
        using var play = new Play();
        var obstacle = Directory.CreateDirectory(Path.Combine(Path.GetDirectoryName(SaveFile)!, inTheWay));
        PlayOnce();
        play.StepFor(100, 0.5f);
        Assert.Single(play.LogLines);
        Assert.False(File.Exists(SaveFile));                // signed with an identifier that is not on the disk, it would be refused for ever
        obstacle.Delete();
        play.StepFor(31, 0.5f);
        Restart();
        App.UserFolder += "";
        Assert.Equal(7, Progress().Item1);
    }

    [Fact]
    public void That_the_disk_refuses_only_the_backup_is_told_once()
    {
        using var play = new Play();
        Directory.CreateDirectory(Path.ChangeExtension(SaveFile, ".ssfbackup.new"));
        PlayOnce();
        play.StepFor(10, 0.5f);
        Assert.Equal(["SaveFileWriteException"], SaveManagerTelemetry.QueuedEvents.Select(static told => told.Parameters!["eventType"]));
    }

    [Fact]
    public void What_has_not_changed_is_not_written()
    {
        using var play = new Play();
        PlayOnce();
        play.Restart();
        var files = Directory.GetFiles(App.PersistentFolder, "*", SearchOption.AllDirectories);
        foreach (var file in files) File.SetLastWriteTimeUtc(file, DateTime.UnixEpoch);
        Assert.Equal((7, 0.1f, false), Progress());
        play.Restart();
        Assert.All(files, static file => Assert.Equal(DateTime.UnixEpoch, File.GetLastWriteTimeUtc(file)));
    }

    [Theory, InlineData(""), InlineData("da"), InlineData("sv"), InlineData("lt")]
    public void A_file_is_good_wherever_it_was_written(string language)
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
    public void A_program_that_is_killed_in_the_middle_of_a_save_loses_nothing_that_was_saved_before()
    {
        using var play = new Play();
        var folder = Directory.CreateDirectory(App.UserFolder);
        string[] files = ["appSaveFile.ssf", "appSaveFile.ssfbackup", "Preferences.json"];
        int safe = 0;
        for (int life = 0; life < 12; life++)
        {
            using var player = ContinuousSaveProcess.Start(folder.FullName);
            try
            {
                int found = Next()!.Value;
                Assert.True(found >= safe, $"after {life} kills {found} of {safe} shimmers are left");
                safe = Next()!.Value;
                for (long begin = Stopwatch.GetTimestamp(); !IsHalfWritten(files[life % 3]) && Stopwatch.GetElapsedTime(begin).TotalSeconds < 5;) { }
            }
            finally
            {
                player.Kill();
            }
            while (Next() is { } more) safe = more;
            player.WaitForExit();

            int? Next() => player.StandardOutput.ReadLine() is { } line ? int.Parse(line) : null;
        }

        bool IsHalfWritten(string name) => folder.EnumerateFiles(name + "*", SearchOption.AllDirectories).Any(file => file.Exists && file.Length < ContinuousSaveProcess.DiaryLength);
    }

    [Fact]
    public void A_changed_file_without_a_backup_is_refused_and_its_content_stays_private()
    {
        using var play = new Play();
        PlayOnce();
        File.WriteAllText(SaveFile, File.ReadAllText(SaveFile).Replace("\"Shimmers\":7", "\"Shimmers\":70070070"));
        File.Delete(Path.ChangeExtension(SaveFile, ".ssfbackup"));
        Restart();
        Assert.Equal(0, Progress().Item1);
        var told = SaveManagerTelemetry.QueuedEvents.First(e => e.Parameters!["eventType"] == "MismatchedHash").Parameters!;
        Assert.Equal("Ratio,Shimmers", told["signedData"]);
        Assert.DoesNotContain("70070070", string.Concat(told.Values));

        // What is saved meanwhile lasts, is not written over the refused file, and counts once there is a file again.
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
        Assert.Equal(3, Progress().Item1);
        SaveManager.Instance.AddEncryptedKey("Code");
        Assert.Equal("007", SaveManager.Instance.Load("Code", ""));
        secure = new();
        secure.AddKey("Gifts");
        Assert.Equal(2, secure.Get<int>("Gifts"));
    }

    [Fact]
    public void What_could_not_be_read_for_a_while_is_there_as_soon_as_it_can_be()
    {
        using var play = new Play();
        PlayOnce();
        var good = File.ReadAllText(SaveFile);
        File.WriteAllText(SaveFile, good.Replace("\"Shimmers\":7", "\"Shimmers\":700"));
        File.WriteAllText(Path.ChangeExtension(SaveFile, ".ssfbackup"), good.Replace("\"Shimmers\":7", "\"Shimmers\":60"));
        Restart();
        Assert.Equal(0, Progress().Item1);
        SaveManager.Instance.Save("Shimmers", 1);
        play.Restart();
        Assert.Contains("700", File.ReadAllText(SaveFile)); // a backup that is no better has not taken its place
        File.WriteAllText(SaveFile, good);
        Assert.Equal(7, Progress().Item1);
    }

    [Fact]
    public void A_file_of_the_first_version_is_taken_over_even_if_it_cannot_be_written_yet()
    {
        using var play = new Play();
        PlayOnce();
        File.WriteAllText(SaveFile, """{"Signed": {"Data": {"Shimmers": 40}, "Version": 1}, "Signature": "from another time"}""");
        var inTheWay = Directory.CreateDirectory(SaveFile + ".new");
        Restart();
        Assert.Equal(40, Progress().Item1);
        SaveManager.Instance.Save();
        Assert.Contains("40", File.ReadAllText(SaveFile));
        inTheWay.Delete();
        SaveManager.Instance.Save();
        Restart();
        Assert.Equal(40, Progress().Item1);
        Assert.Contains("\"Version\":2", File.ReadAllText(SaveFile));
    }

    [Theory, InlineData(true), InlineData(false), InlineData(true, true)]
    public void An_older_save_file_is_carried_over_and_goes_only_when_all_is_safe(bool canBeWritten, bool isPlaying = false)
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
        var found = SaveManager.LoadEncryptedSaveFile()!;
        var signed = new SignedSaveFile(SaveFile, App.DeviceId);
        if (!canBeWritten) Directory.CreateDirectory(SaveFile + ".new");
        SaveManager.AttemptFileFormatUpgrade(found, signed);
        Assert.Equal((-1, 5.5f), (old.Load("Ratio", -1), old.Load("Ratio", 0f)));
        Assert.Equal(canBeWritten, signed.IsTrusted);
        Assert.Equal(("Tansy", 5.5f), (signed.Load("Name", ""), signed.Load("Ratio", 0f)));
        Assert.Equal(canBeWritten, SaveManager.LoadEncryptedSaveFile() is null);
        Assert.Equal(canBeWritten ? ["ModuleUpdateSuccess"] : ["ModuleUpdateFailure", "ModuleUpdateFailure"],
            SaveManagerTelemetry.QueuedEvents.Select(e => e.Parameters!["eventType"]).Where(type => type.StartsWith("Module")));

        // An empty one takes nothing away.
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
    public void An_older_save_file_in_which_somebody_has_just_saved_is_carried_over_as_it_will_be_read()
    {
        using var play = new Play();
        var old = new EncryptedSaveFile("SaveManager", "appSaveFile");
        old.Save("Ratio", 0.1f);
        SaveManager.AttemptFileFormatUpgrade(old, new(SaveFile, App.DeviceId));
        Assert.Null(SaveManager.LoadEncryptedSaveFile());
        Assert.Equal(0.1f, Progress().Item2);
    }

    [Fact]
    public void The_first_launch_stays_the_first_until_somebody_has_told_of_it()
    {
        using var play = new Play();
        var preferences = new PlayerPrefsStorage();
        preferences.Load();
        Assert.Equal((true, true, false), (preferences.IsFirstLaunch, SaveManager.Instance.IsFirstLaunch, Preferences.Has("FirstLaunch")));
        SaveManager.Instance.Save("FirstLaunch", false);
        preferences.Load();
        Assert.Equal((false, false), (preferences.IsFirstLaunch, SaveManager.Instance.IsFirstLaunch));
    }

    [Fact]
    public void Both_layers_write_one_file_and_neither_wipes_out_the_other()
    {
        using var play = new Play();
        PlayOnce();
        var secure = new SecureStorage();
        secure.Load();
        secure.Set("Gifts", 2);
        secure.Save();
        SaveManager.Instance.Save("Shimmers", 8);
        SaveManager.Instance.Save();
        Restart();
        Assert.Equal(8, Progress().Item1);
        var again = new SecureStorage();
        again.Load();
        again.AddKey("Gifts");
        Assert.Equal(2, again.Get<int>("Gifts"));
    }

    [Fact]
    public void What_the_service_hides_outlives_a_crash_and_so_does_that_it_took_something_away()
    {
        using var play = new Play();
        var secure = Begin();
        secure.Set("Gifts", 2);
        secure.Set("Wish", "a whale");
        play.StepFor(1);
        secure.Remove("Wish");
        play.StepFor(1);
        play.Crash();
        secure = Begin();
        Assert.Equal((2, false), (secure.Get<int>("Gifts"), secure.HasValue("Wish")));

        static SecureStorage Begin() => SavingInitializer.CreateSecureStorage(["Gifts", "Wish"]);
    }

    public static TheoryData<object, float> Values => new()
    {
        { DayOfWeek.Friday, 5 }, { 1L << 60, 1L << 60 }, { 2.5m, 2.5f }, { float.NaN, 0.1f }, { double.PositiveInfinity, 0.1f }, { new DateTime(2026, 3, 4), 0.1f }
    };

    [Theory, MemberData(nameof(Values))]
    public void Any_value_is_kept_as_it_will_be_read_and_one_that_no_file_can_hold_leaves_the_old_one(object value, float kept)
    {
        using var play = new Play().ExpectErrors();
        PlayOnce();
        var file = SharedSaveFile.Open()!;
        file.Save("Ratio", value);
        file.Save("Ball", new Hashtable { ["Size"] = 1 });
        SaveManager.Instance.Save();
        Assert.Equal((7, kept), (Progress().Item1, Progress().Item2));
        Restart();
        Assert.Equal((7, kept), (Progress().Item1, Progress().Item2));
        Assert.Equal(kept == 0.1f ? 1 : 0, play.LogErrors.Count);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_time_or_an_average_comes_back_as_it_was_said(bool isSecure)
    {
        using var play = new Play();
        if (isSecure) SaveManager.Instance.AddEncryptedKey("Best");
        Assert.Equal(double.MaxValue, SaveManager.Instance.Load("Best", double.MaxValue));
        SaveManager.Instance.Save("Best", 12.3);
        Assert.Equal((12.3, 12.3f), (SaveManager.Instance.Load("Best", 0.0), SaveManager.Instance.Load("Best", 0f)));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_moment_in_time_keeps_all_its_digits_as_a_long_and_elsewhere_it_is_told_that_it_does_not(bool isSecure)
    {
        using var play = new Play();
        if (isSecure) SaveManager.Instance.AddEncryptedKey("Planted");
        foreach (long moment in (long[])[1798545465, new DateTime(2026, 12, 29, 11, 57, 45).Ticks])
        {
            SaveManager.Instance.Save("Planted", moment);
            play.Restart();
            if (isSecure) SaveManager.Instance.AddEncryptedKey("Planted");
            Assert.Equal(moment, SaveManager.Instance.Load("Planted", 0L));
        }
        Assert.Equal(0, SaveManager.Instance.Load("Planted", 0));
        Assert.Equal(isSecure ? 0 : 1, play.LogLines.Count(static line => line.Contains("\"Planted\" is kept as a text")));

        SaveManager.Instance.Save("Mown", 1798545465.5);
        Assert.Equal("\"Mown\" is kept with seven digits, which are too few for it; a long keeps all", play.LogLines[^1]);
        SaveManager.Instance.Save("Picked", 12);
        Assert.Equal(12L, SaveManager.Instance.Load("Picked", 0L));
    }

    [Fact]
    public void Values_from_other_threads_are_written_one_a_frame()
    {
        using var play = new Play();
        SaveManager.Instance.SaveThreadSafe("One", 1);
        SaveManager.Instance.SaveThreadSafe("Two", "2");
        play.Step();
        Assert.Equal((true, false), (Preferences.Has("One"), Preferences.Has("Two")));
        play.Step();
        Assert.Equal("2", SaveManager.Instance.Load("Two", ""));

        // The last ones have no frames left.
        SaveManager.Instance.SaveThreadSafe("Three", 3);
        SaveManager.Instance.SaveThreadSafe("Four", 4);
        play.Restart();
        Assert.Equal((3, 4), (SaveManager.Instance.Load("Three", 0), SaveManager.Instance.Load("Four", 0)));
    }

    [Fact]
    public void The_service_sends_each_value_to_its_store()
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
        foreach (var beginAnew in (Action[])[service.DeleteAll, SaveManager.Instance.Reset])
        {
            beginAnew();
            service.Save("Later", 1);
            Assert.Equal(1, service.Load("Later", 0));
        }
    }

    [Fact]
    public void Whichever_store_takes_all_still_does_after_a_new_beginning()
    {
        using var play = new Play();
        var service = new SavingService();
        service.AddStorage(Saving.Experimental.Initialization.SavingInitializer.CreateSecureStorage([SavingService.Wildcard]));
        service.DeleteAll();
        service.Save("Later", 1);
        Assert.Equal(1, service.Load("Later", 0));
    }

    [Theory]
    [InlineData("0000000000000000", "0000000000000000", null)]
    [InlineData("FFFFFFFFFFFFFFFF", "FFFFFFFFFFFFFFFF", "278B27E42E2F0D49")]
    [InlineData("3000000000000000", "1000000000000001", "30649EDF9BE7D2C2")]
    [InlineData("88BCA90E90875A7F0F79C384627BAFB2", "0000000000000000", "2269552AB0F85CA6")]
    public void The_cipher_is_the_published_one(string key, string plain, string? cipher)
    {
        var rc2 = new Rc2(Convert.FromHexString(key), new byte[8]);
        var bytes = rc2.Encrypt(Convert.FromHexString(plain));
        if (cipher is not null) Assert.Equal(cipher, Convert.ToHexString(bytes.AsSpan(0, 8)));
        Assert.Equal(plain, Convert.ToHexString(rc2.Decrypt(bytes)));
    }
}
