using System.Collections.Concurrent;
using System.Threading.Tasks;

namespace Desktop.Tests;

public sealed class OnlyCopyTests
{
    [Fact]
    public void Who_starts_the_program_again_calls_the_one_that_plays_and_may_play_when_that_has_ended()
    {
        using var play = new Play();
        using (var first = OnlyCopy.Begin(App.UserFolder)!)
        {
            var second = new ConcurrentQueue<OnlyCopy?>();
            _ = Task.Run(() => second.Enqueue(OnlyCopy.Begin(App.UserFolder)));
            Patience.Until(first.IsCalled);
            Patience.Until(() => !second.IsEmpty);
            Assert.Equal([null], second);
            Assert.False(first.IsCalled());
        }
        using var third = OnlyCopy.Begin(App.UserFolder);
        Assert.NotNull(third);
    }
}
