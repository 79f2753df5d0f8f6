using System.Threading;

namespace Engine.Tests;

public sealed class ScribeTests
{
    private static string PathOf(string name) => Path.Combine(App.PersistentFolder, name);
    private static FileStream LockFile(string name) =>
        new(PathOf(name), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
    private static void Write(string name, byte value) => Scribe.Write(PathOf(name), [value], SafeFile.WriteWithBackup);

    [Fact]
    public void Failed_write_is_retried_while_other_files_are_written()
    {
        using var play = new Play();
        Write("Coins", 1);
        Scribe.Finish();
        var blockingFolder = Directory.CreateDirectory(PathOf("Coins.new"));
        Write("Coins", 2);
        Write("Gifts", 3);
        play.Step(3);
        Assert.Equal([1], File.ReadAllBytes(PathOf("Coins")));
        Assert.Equal([3], File.ReadAllBytes(PathOf("Gifts")));
        Assert.Equal([2], SafeFile.ReadWithBackup(PathOf("Coins"), static bytes => bytes)!);
        blockingFolder.Delete();
        play.StepFor(2);
        Assert.Equal([2], File.ReadAllBytes(PathOf("Coins")));
    }

    [Fact]
    public void Full_disk_delays_all_later_writes_until_there_is_space()
    {
        using var play = new Play();
        bool isFull = true;
        Scribe.Write(PathOf("Toys"), [1], (path, bytes) =>
        {
            if (isFull) throw new IOException("disk full", 28);
            SafeFile.Write(path, bytes);
        });
        Write("WasGiven", 1);
        play.StepFor(3);
        Assert.False(File.Exists(PathOf("WasGiven")));
        isFull = false;
        play.StepFor(2);
        Assert.True(File.Exists(PathOf("Toys")) && File.Exists(PathOf("WasGiven")));
    }

    [Fact]
    public void Deleted_data_does_not_come_back_when_the_running_app_quits()
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        Write("Toys", 1);
        play.StepFor(1);
        Directory.Delete(App.UserFolder, recursive: true);
        Write("Toys", 2);
        App.Quit();
        play.Step();
        Assert.False(Directory.Exists(App.UserFolder));
    }

    [Fact]
    public void Running_app_does_not_overwrite_the_data_that_has_replaced_its_own()
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        Directory.Delete(App.PersistentFolder, recursive: true);
        Directory.CreateDirectory(App.PersistentFolder);
        File.WriteAllText(PathOf("DeviceId"), $"{Guid.NewGuid():N}");
        File.WriteAllBytes(PathOf("Toys"), [1]);
        Write("Toys", 2);
        App.Quit();
        play.Step();
        Assert.Equal([1], File.ReadAllBytes(PathOf("Toys")));
    }

    [Fact]
    public void Quitting_takes_only_a_few_seconds_if_the_disk_does_not_respond()
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        string[] unreadable = [PathOf("DeviceId"), PathOf("DeviceId.backup")];
        foreach (var path in unreadable)
        {
            File.Delete(path);
            // Reading a folder fails, like reading a file on a network drive that is gone.
            Directory.CreateDirectory(path);
        }
        Scribe.Write(PathOf("Toys"), [1], static (_, _) => throw new IOException("The network drive doesn't respond"));
        Write("Coins", 1);
        var watch = System.Diagnostics.Stopwatch.StartNew();
        Scribe.Finish();
        Assert.InRange(watch.Elapsed.TotalSeconds, 0, 20);
        Assert.True(File.Exists(PathOf("Coins")));           // nothing shows that the data was deleted, so it is saved
        foreach (var path in unreadable) Directory.Delete(path);
    }

    [Fact]
    public void Saving_continues_when_the_folder_is_back()
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        var elsewhere = App.UserFolder + "-unplugged";
        Directory.Move(App.UserFolder, elsewhere);           // as if the folder were on a memory stick
        Write("Toys", 1);
        play.StepFor(2);
        Directory.Move(elsewhere, App.UserFolder);
        play.StepFor(2);
        Assert.Equal([1], File.ReadAllBytes(PathOf("Toys")));

        Directory.CreateDirectory(PathOf("Coins.new"));      // makes writing fail
        Write("Coins", 1);
        play.Step(3);
        Assert.Contains(play.LogLines, static line => line.Contains("Coins cannot be written"));
    }

    /// <summary>
    /// For example, the player comes to the room while the memory stick is removed, and finds it without the furniture.
    /// </summary>
    [Fact]
    public void File_that_was_missing_with_its_folder_is_not_overwritten_when_the_folder_is_back()
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        Write("Toys", 1);
        play.StepFor(1);
        var elsewhere = App.UserFolder + "-unplugged";
        Directory.Move(App.UserFolder, elsewhere);
        Assert.False(SafeFile.Exists(PathOf("Toys")) || SafeFile.Exists(PathOf("Coins")));
        Write("Toys", 2);
        Write("Coins", 2);
        Directory.Move(elsewhere, App.UserFolder);
        play.StepFor(2);
        Assert.Equal((1, 2), (File.ReadAllBytes(PathOf("Toys"))[0], File.ReadAllBytes(PathOf("Coins"))[0]));

        Assert.True(SafeFile.Exists(PathOf("Toys")));        // the player comes to the room again
        Write("Toys", 3);
        Write("Coins", 3);
        play.StepFor(1);
        Assert.Equal((3, 3), (File.ReadAllBytes(PathOf("Toys"))[0], File.ReadAllBytes(PathOf("Coins"))[0]));
    }

    /// <param name="reason">
    /// "missing" if the game is started before the memory stick with the saved game is inserted, or "unreadable" if the
    /// player's account has no permission to open the folder. The game then asks parents to change this.
    /// </param>
    [Theory, InlineData("missing"), InlineData("unreadable")]
    public void Saved_game_that_appears_after_the_start_is_not_overwritten(string reason)
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        Write("Toys", 1);
        play.Restart();
        var elsewhere = App.UserFolder + "-unplugged";
        Directory.Move(App.UserFolder, elsewhere);
        if (reason == "missing") File.WriteAllText(App.UserFolder, "");     // keeps the folder from being created
        else File.CreateSymbolicLink(App.UserFolder, App.UserFolder);       // can't be opened
        Assert.NotEmpty(App.DeviceId);
        Assert.False(SafeFile.Exists(PathOf("Toys")));
        Write("Toys", 2);
        play.StepFor(2);
        File.Delete(App.UserFolder);
        Directory.Move(elsewhere, App.UserFolder);
        play.StepFor(2);
        Assert.Equal([1], File.ReadAllBytes(PathOf("Toys")));
    }

    /// <summary>
    /// Inserts a memory stick with the save folder at random moments while the game tries to save, even between two
    /// steps of writing a file.
    /// </summary>
    /// <param name="isSameGame">
    /// True if the stick was removed from the running game, false if it contains another game.
    /// </param>
    [Theory, InlineData(false), InlineData(true)]
    public void Memory_stick_that_is_inserted_during_a_save_only_receives_the_changes_of_its_own_game(bool isSameGame)
    {
        using var play = new Play();
        var random = new Random(1);
        string[] names = ["Toys", "Coins", "Gifts", "Hats", "Room"];
        for (int story = 0; story < 40; story++)
        {
            string stick = PathOf($"{story}/Stick"), inserted = PathOf($"{story}/Inserted"), link = PathOf($"{story}/Link");
            Directory.CreateDirectory(inserted);
            Directory.CreateSymbolicLink(link, inserted);   // while it leads nowhere, the save folder can't be created
            App.UserFolder = link;
            Assert.NotEmpty(App.DeviceId);
            foreach (var name in names) Write(name, 1);
            Scribe.Finish();
            Directory.Move(inserted, stick);
            if (!isSameGame)
            {
                play.Crash();
                App.UserFolder = link;
                Assert.NotEmpty(App.DeviceId);
            }
            foreach (var name in names[1..]) Write(name, 2);
            Scribe.Delete(PathOf(names[0]));

            var delay = TimeSpan.FromMilliseconds(random.NextDouble() * 4);
            var insertion = System.Threading.Tasks.Task.Run(() =>
            {
                var watch = System.Diagnostics.Stopwatch.StartNew();
                SpinWait.SpinUntil(() => watch.Elapsed > delay);
                Directory.Move(stick, inserted);
            });
            while (!insertion.IsCompleted) play.Step();
            play.StepFor(2);
            var saved = names.Select(static name => File.Exists(PathOf(name)) ? File.ReadAllBytes(PathOf(name))[0] : 0);
            Assert.Equal(isSameGame ? "0 2 2 2 2" : "1 1 1 1 1", string.Join(' ', saved));
            play.Crash();                                   // continues in the test's own folder
        }
    }

    [Theory, InlineData("files"), InlineData("Cache")]
    public void All_data_is_deleted_even_if_one_folder_is_already_missing(string missing)
    {
        using var play = new Play();
        foreach (var folder in (string[])[App.PersistentFolder, App.CacheFolder])
            File.WriteAllText(Path.Combine(folder, "Toys"), "");
        Directory.Delete(Path.Combine(App.UserFolder, missing), recursive: true);
        App.QuitAndClearData();
        play.Step();
        Assert.Empty(Directory.GetFileSystemEntries(App.UserFolder));
    }

    /// <param name="expected">0 if the folder is full, because there is another message for that.</param>
    [Theory]
    [InlineData("deleted", 1), InlineData("deleted during lively play", 1)]
    [InlineData("write-protected", 1), InlineData("hanging", 1)]
    [InlineData("locked for a moment", 0), InlineData("slow", 0)]
    [InlineData("full", 0), InlineData("full, then locked for a moment", 0), InlineData("full, then removed", 1)]
    [InlineData("idle", 0)]
    public void Delay_of_half_a_minute_is_reported_once(string folder, int expected)
    {
        using var play = new Play();
        Assert.NotEmpty(App.DeviceId);
        int reports = 0;
        Scribe.Delayed += () => reports++;
        var answer = new ManualResetEventSlim();             // not disposed: the writing thread may still use it
        using var begun = new SemaphoreSlim(0);
        using var written = new SemaphoreSlim(0);
        FrameLoop.WaitsForWork = folder is not ("hanging" or "slow");
        if (folder.StartsWith("deleted", StringComparison.Ordinal)) Directory.Delete(App.UserFolder, recursive: true);
        Scribe.Write(PathOf("Toys"), [1], (_, _) =>
        {
            if (folder == "hanging") answer.Wait(TimeSpan.FromSeconds(20));
            if (folder == "write-protected") throw new UnauthorizedAccessException();
            if (folder == "locked for a moment" && Clock.UnscaledTime < 10) throw new UnauthorizedAccessException();
            if (folder == "full, then locked for a moment" && Clock.UnscaledTime is >= 40 and < 50)
                throw new UnauthorizedAccessException();
            if (folder.StartsWith("full", StringComparison.Ordinal)) throw new IOException("disk full", 28);
        });
        for (int i = 0; i < 120 && folder == "slow"; i++)
            Scribe.Write(PathOf($"Toys{i}"), [1], (_, _) =>
            {
                begun.Wait(TimeSpan.FromSeconds(20));
                written.Release();
            });
        for (int i = 0; i < 120; i++)
        {
            play.StepFor(0.5f, 0.1f);
            if (folder == "slow")                            // writes one file in half a second
            {
                begun.Release();
                written.Wait(TimeSpan.FromSeconds(20));
            }
            if (i == 40) Assert.Equal(0, reports);
            if (i == 40 && folder == "full, then removed") Directory.Delete(App.UserFolder, recursive: true);
            if (i % 10 == 0 && folder != "idle") Write("Coins", (byte)i);
            // When more than 200 writes are waiting, the outdated ones are dropped.
            for (int j = 0; j < 5 && folder == "deleted during lively play"; j++) Write("Toys", (byte)j);
        }
        Assert.Equal(expected, reports);
        answer.Set();
    }

    /// <summary>
    /// Only the device ID is missing, not the player's data: it was lost later, or the disk was full at the first
    /// start.
    /// </summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Saving_continues_without_the_file_of_the_device_ID(bool wasLost)
    {
        using var play = new Play();
        if (!wasLost) Directory.CreateDirectory(PathOf("DeviceId.new"));         // makes writing fail
        Assert.NotEmpty(App.DeviceId);
        if (wasLost)
        {
            Write("Coins", 1);
            play.Step(3);
            SafeFile.Delete(PathOf("DeviceId"));
        }
        Write("Coins", 2);
        play.Step(3);
        Assert.Equal([2], File.ReadAllBytes(PathOf("Coins")));
    }

    /// <summary>The game then asks parents to free up some space, which doesn't help against other errors.</summary>
    [Theory, InlineData(28, true), InlineData(unchecked((int)0x80070070), true), InlineData(unchecked((int)0x80070020), false)]
    public void Only_a_full_disk_is_reported_as_one(int errorCode, bool isReported)
    {
        using var play = new Play();
        bool wasReported = false;
        Scribe.DiskFull += () => wasReported = true;
        Scribe.Write(PathOf("Toys"), [1], (_, _) => throw new IOException("failed", errorCode));
        play.Step(3);
        Assert.Equal(isReported, wasReported);
    }

    [Fact]
    public void Preferences_are_written_after_the_files_that_were_saved_with_them()
    {
        using var play = new Play();
        Preferences.Set("Toy", "drum");
        play.StepFor(1);
        // Moves the toy to another file. As long as that file cannot be written, the old preferences are the only copy.
        Scribe.SaveSoon(static () => Scribe.Write(PathOf("Toys"), [1], static (_, _) => throw new IOException("disk full", 28)));
        Preferences.Delete("Toy");
        play.StepFor(1);
        Assert.Contains("drum", File.ReadAllText(PathOf("Preferences.json")));
    }

    [Fact]
    public void Latest_data_of_a_file_prevails_over_failed_earlier_writes()
    {
        using var play = new Play();
        bool isLocked = true, hasFailedAgain = false;
        // When more than 200 writes are waiting, the outdated ones are dropped.
        for (byte coins = 0; coins < 203; coins++)
        {
            Scribe.Write(PathOf("Coins"), [coins], WriteIfUnlocked);
            Assert.Equal([coins], SafeFile.Read(PathOf("Coins")));
        }
        // Waits until all writes have failed; otherwise, only the last one might be repeated.
        play.Step();
        isLocked = false;
        play.StepFor(4);
        Assert.True(hasFailedAgain);
        Assert.Equal([202], File.ReadAllBytes(PathOf("Coins")));

        void WriteIfUnlocked(string path, ReadOnlySpan<byte> bytes)
        {
            bool fails = isLocked || bytes[0] == 201 && !hasFailedAgain;
            hasFailedAgain |= fails && !isLocked;
            if (fails) throw new IOException("locked by another program");
            SafeFile.Write(path, bytes);
        }
    }

    [Fact]
    public void Preferences_that_cannot_be_read_are_not_replaced_by_the_defaults()
    {
        using var play = new Play().ExpectErrors();
        Preferences.Set("Coins", 7);
        play.Restart();
        using (LockFile("Preferences.json"))
        using (LockFile("Preferences.json.backup"))
            Assert.Equal(0, Preferences.GetInt("Coins"));
        Preferences.Set("Coins", 1);
        play.Restart();
        Assert.Equal(7, Preferences.GetInt("Coins"));
    }

    [Fact]
    public void File_deleted_while_it_is_being_read_causes_no_error()
    {
        using var play = new Play();
        SafeFile.WriteWithBackup(PathOf("Coins"), [1]);
        Assert.Null(SafeFile.ReadWithBackup(PathOf("Coins"), static bytes =>
        {
            SafeFile.Delete(PathOf("Coins"));
            return (byte[]?)null;
        }));
    }

    [Fact]
    public void Reading_waits_until_a_locked_file_is_released()
    {
        using var play = new Play();
        SafeFile.WriteWithBackup(PathOf("Coins"), [1]);
        var locks = (FileStream[])[LockFile("Coins"), LockFile("Coins.backup")];
        using var end = new Timer(_ => Array.ForEach(locks, static lockedFile => lockedFile.Dispose()), null, 100, -1);
        Assert.Equal([1], SafeFile.ReadWithBackup(PathOf("Coins"), static bytes => bytes)!);
    }

    [Fact]
    public void Reading_a_file_during_its_serialization_causes_no_deadlock()
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = false;
        using ManualResetEventSlim begun = new(), never = new();
        Scribe.Write(PathOf("Score"), () =>
        {
            begun.Set();
            // Gives the other thread time to begin waiting for this file.
            never.Wait(100);
            return SafeFile.Exists(PathOf("Coins")) ? [1] : [0];
        }, SafeFile.Write);
        begun.Wait();
        byte[]? read = null;
        var reader = new Thread(() => read = SafeFile.Read(PathOf("Score"))) { IsBackground = true };
        reader.Start();
        Assert.True(reader.Join(5000));
        Assert.Equal([0], read!);
    }
}
