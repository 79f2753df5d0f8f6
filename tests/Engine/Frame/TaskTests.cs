namespace Engine.Tests;

public sealed class TaskTests
{
    private sealed class Actor : Component
    {
        public readonly List<string> Said = [];

        public IEnumerator Act()
        {
            Said.Add("begin");
            yield return null;
            Said.Add("next frame");
            yield return Wait.Seconds(0.5f);
            Said.Add("later");
            yield return Nested();
            Said.Add("end");
        }

        private IEnumerator Nested()
        {
            yield return null;
            Said.Add("nested");
        }
    }

    [Fact]
    public void A_task_goes_on_frame_by_frame()
    {
        using var play = new Play();
        play.Step();
        var actor = Objects.New("Actor").Add<Actor>();
        var task = actor.StartTask(actor.Act());
        Assert.Equal(["begin"], actor.Said);
        play.Step();
        Assert.Equal(["begin", "next frame"], actor.Said);
        play.StepFor(0.4f);
        Assert.Equal(2, actor.Said.Count);
        play.StepFor(0.2f);
        Assert.Equal(["begin", "next frame", "later", "nested", "end"], actor.Said);
        Assert.True(task.IsDone);
    }

    [Fact]
    public void A_waiting_task_goes_on_when_the_other_one_is_stopped()
    {
        using var play = new Play();
        var actor = Objects.New("Actor").Add<Actor>();
        var first = actor.StartTask(actor.Act());
        bool wentOn = false;
        actor.StartTask(Then());
        first.Stop();
        play.Step(2);
        Assert.True(wentOn);

        IEnumerator Then()
        {
            yield return first;
            wentOn = true;
        }
    }
}
