using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class InputSystemTests
{
    private sealed class FakeInputSystem(string id, HashSet<string> enabledIds) : IInputSystemController
    {
        public string Id => id;
        public void EnableInputSystem() => enabledIds.Add(id);
        public void DisableInputSystem() => enabledIds.Remove(id);
    }

    [Theory]
    [InlineData("+A +B", "B")]
    [InlineData("+A +B back", "A")]
    [InlineData("+A +B on:A back", "B")]
    [InlineData("+A on:A on:A back", "D")]
    // "back" skips a system that was removed in the meantime.
    [InlineData("+A +B -A back", "D")]
    [InlineData("+A +B +C -B -C", "A")]
    [InlineData("+A -A back back", "D")]
    [InlineData("+A +B default", "D")]
    [InlineData("+A +A", "A")]
    [InlineData("on:Nobody -Nobody", "D")]
    [InlineData("-D", "")]
    public void Only_one_input_system_is_enabled_at_a_time(string steps, string expected)
    {
        using var play = new Play().ExpectErrors();
        var enabledIds = new HashSet<string>();
        InputSystemHandler.RegisterDefaultSystem(new FakeInputSystem("D", enabledIds));
        InputSystemHandler.RegisterDefaultSystem(new FakeInputSystem("Late", enabledIds));
        foreach (var step in steps.Split(' '))
        {
            if (step == "back")
                InputSystemHandler.DeactivateCurrentSystem();
            else if (step == "default")
                InputSystemHandler.DisableCurrentSystemAndEnableDefault();
            else if (step[0] == '+')
                InputSystemHandler.RegisterSystem(new FakeInputSystem(step[1..], enabledIds), activeOnRegistered: true);
            else if (step[0] == '-')
                InputSystemHandler.DeregisterSystem(step[1..]);
            else
                InputSystemHandler.ActivateSystem(step[3..]);
        }
        Assert.Equal(expected, string.Join(" ", enabledIds));
        Assert.Equal(steps == "+A +A" ? 1 : 0, play.LogErrors.Count);
    }

    [Fact]
    public void Removing_a_refused_duplicate_does_not_affect_the_registered_input_system()
    {
        using var play = new Play().ExpectErrors();
        var enabledIds = new HashSet<string>();
        InputSystemHandler.RegisterSystem(new FakeInputSystem("A", enabledIds), activeOnRegistered: true);
        var refused = new FakeInputSystem("A", []);
        InputSystemHandler.RegisterSystem(refused, activeOnRegistered: true);
        InputSystemHandler.DeregisterSystem(refused);
        Assert.Equal(("A", "A"), (InputSystemHandler.CurrentSystemId, string.Join(" ", enabledIds)));
    }
}
