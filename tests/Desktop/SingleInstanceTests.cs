using System.Collections.Concurrent;
using System.Threading.Tasks;

namespace Desktop.Tests;

public sealed class SingleInstanceTests
{
    [Fact]
    public void Second_start_notifies_the_running_program_and_a_start_after_its_end_works()
    {
        using var play = new Play();
        using (var first = SingleInstance.Begin(App.UserFolder)!)
        {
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
}
