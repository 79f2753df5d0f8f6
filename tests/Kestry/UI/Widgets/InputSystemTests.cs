using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class InputSystemTests
{
    private sealed class Listener(string id, HashSet<string> listening) : IInputSystemController
    {
        public string Id => id;
        public void EnableInputSystem() => listening.Add(id);
        public void DisableInputSystem() => listening.Remove(id);
    }

    [Theory]
    [InlineData("+A +B", "B")]
    [InlineData("+A +B back", "A")]
    [InlineData("+A +B on:A back", "B")]
    [InlineData("+A on:A on:A back", "D")]
    // Who has gone while somebody else listened is passed over.
    [InlineData("+A +B -A back", "D")]
    [InlineData("+A +B +C -B -C", "A")]
    [InlineData("+A -A back back", "D")]
    [InlineData("+A +B default", "D")]
    [InlineData("+A +A", "A")]
    [InlineData("on:Nobody -Nobody", "D")]
    [InlineData("-D", "")]
    public void One_system_listens_at_a_time(string steps, string expected)
    {
        using var play = new Play().ExpectErrors();
        var listening = new HashSet<string>();
        InputSystemHandler.RegisterDefaultSystem(new Listener("D", listening));
        InputSystemHandler.RegisterDefaultSystem(new Listener("Late", listening));
        foreach (var step in steps.Split(' '))
            if (step == "back") InputSystemHandler.DeactivateCurrentSystem();
            else if (step == "default") InputSystemHandler.DisableCurrentSystemAndEnableDefault();
            else if (step[0] == '+') InputSystemHandler.RegisterSystem(new Listener(step[1..], listening), activeOnRegistered: true);
            else if (step[0] == '-') InputSystemHandler.DeregisterSystem(step[1..]);
            else InputSystemHandler.ActivateSystem(step[3..]);
        Assert.Equal(expected, string.Join(" ", listening));
        Assert.Equal(steps == "+A +A" ? 1 : 0, play.LogErrors.Count);
    }

    [Fact]
    public void One_that_was_refused_takes_nobody_along_when_it_goes()
    {
        using var play = new Play().ExpectErrors();
        var listening = new HashSet<string>();
        InputSystemHandler.RegisterSystem(new Listener("A", listening), activeOnRegistered: true);
        var refused = new Listener("A", []);
        InputSystemHandler.RegisterSystem(refused, activeOnRegistered: true);
        InputSystemHandler.DeregisterSystem(refused);
        Assert.Equal(("A", "A"), (InputSystemHandler.CurrentSystemId, string.Join(" ", listening)));
    }
}
