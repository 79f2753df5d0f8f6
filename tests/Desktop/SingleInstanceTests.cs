using System.Collections.Concurrent;
using System.Threading.Tasks;

namespace Desktop.Tests;

public sealed class SingleInstanceTests
{
    [Theory, InlineData(false), InlineData(true)]
    public void Only_one_instance_runs_at_a_time_and_is_notified_of_further_launches(bool isDiskFull)
    {
        using var play = new Play();
        using (var first = SingleInstance.Begin(App.UserFolder)!)
        {
            // If the disk is full, the file was created, but nothing could be written to it.
            if (isDiskFull) File.WriteAllText(Path.Combine(App.UserFolder, "Computer"), "");
            var second = new ConcurrentQueue<SingleInstance?>();
            _ = Task.Run(() => second.Enqueue(SingleInstance.Begin(App.UserFolder)));
            RealTimeWait.Until(first.WasLaunchedAgain);
            RealTimeWait.Until(() => !second.IsEmpty);
            Assert.Equal([null], second);
            Assert.False(first.WasLaunchedAgain());
        }
        using var third = SingleInstance.Begin(App.UserFolder);
        Assert.NotNull(third);
    }

    [Fact]
    public void User_folder_is_not_accessible_to_other_users_of_the_computer()
    {
        if (OperatingSystem.IsWindows()) return;
        using var play = new Play();
        const UnixFileMode ownerOnly = UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute;
        Directory.CreateDirectory(App.UserFolder);
        File.SetUnixFileMode(App.UserFolder, ownerOnly | UnixFileMode.GroupRead | UnixFileMode.OtherRead);
        using var instance = SingleInstance.Begin(App.UserFolder);
        Assert.Equal(ownerOnly, File.GetUnixFileMode(App.UserFolder));
    }
}
