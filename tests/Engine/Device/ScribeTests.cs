using System.Threading;

namespace Engine.Tests;

public sealed class ScribeTests
{
    private static string PathOf(string name) => Path.Combine(App.PersistentFolder, name);
    private static FileStream Hold(string name) => new(PathOf(name), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
    private static void Tell(string name, byte what) => Scribe.Write(PathOf(name), [what], SafeFile.WriteWithBackup);

    [Fact]
    public void What_is_refused_at_first_is_written_a_little_later_can_be_read_meanwhile_and_holds_up_nobody()
    {
        using var play = new Play();
        Tell("Coins", 1);
        Scribe.Finish();
        var inTheWay = Directory.CreateDirectory(PathOf("Coins.new"));
        Tell("Coins", 2);
        Tell("Gifts", 3);
        play.Step(3);
        Assert.Equal([1], File.ReadAllBytes(PathOf("Coins")));
        Assert.Equal([3], File.ReadAllBytes(PathOf("Gifts")));
        Assert.Equal([2], SafeFile.ReadWithBackup(PathOf("Coins"), static bytes => bytes)!);
        inTheWay.Delete();
        play.StepFor(2);
        Assert.Equal([2], File.ReadAllBytes(PathOf("Coins")));
    }

    [Fact]
    public void Nothing_is_written_before_what_a_full_disk_has_no_room_for()
    {
        using var play = new Play();
        bool isFull = true;
        Scribe.Write(PathOf("Toys"), [1], (path, bytes) =>
        {
            if (isFull) throw new IOException("no room", 28);
            SafeFile.Write(path, bytes);
        });
        Tell("WasGiven", 1);
        play.StepFor(3);
        Assert.False(File.Exists(PathOf("WasGiven")));
        isFull = false;
        play.StepFor(2);
        Assert.True(File.Exists(PathOf("Toys")) && File.Exists(PathOf("WasGiven")));
    }

    [Fact]
    public void What_another_reader_has_just_put_aside_is_no_refusal()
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
    public void A_file_that_is_held_while_the_program_starts_is_waited_for()
    {
        using var play = new Play();
        SafeFile.WriteWithBackup(PathOf("Coins"), [1]);
        var holders = (FileStream[])[Hold("Coins"), Hold("Coins.backup")];
        using var end = new Timer(_ => Array.ForEach(holders, static holder => holder.Dispose()), null, 100, -1);
        Assert.Equal([1], SafeFile.ReadWithBackup(PathOf("Coins"), static bytes => bytes)!);
    }

    [Fact]
    public void Who_asks_for_a_file_that_is_just_being_spelt_does_not_keep_its_writer_from_reading_another_one()
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = false;
        using ManualResetEventSlim begun = new(), never = new();
        Scribe.Write(PathOf("Score"), () =>
        {
            begun.Set();
            never.Wait(100);                                 // meanwhile the other one has begun to wait for it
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
