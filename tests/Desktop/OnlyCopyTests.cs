using System.Threading.Tasks;

namespace Desktop.Tests;

public sealed class OnlyCopyTests
{
    [Fact]
    public async Task Who_starts_the_program_again_calls_the_one_that_plays_and_may_play_when_that_has_ended()
    {
        using var play = new Play();
        using (var first = OnlyCopy.Begin(App.UserFolder)!)
        {
            var second = Task.Run(static () => OnlyCopy.Begin(App.UserFolder), TestContext.Current.CancellationToken);
            while (!first.IsCalled()) await Task.Delay(10, TestContext.Current.CancellationToken);
            Assert.Null(await second);
            Assert.False(first.IsCalled());
        }
        using var third = OnlyCopy.Begin(App.UserFolder);
        Assert.NotNull(third);
    }
}
