using System.Collections.Concurrent;
using System.Threading.Tasks;

namespace Desktop.Tests;

public sealed class SingleInstanceTests
{
    [Fact]
    public void Who_starts_the_program_again_calls_the_one_that_plays_and_may_play_when_that_has_ended()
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
