using Kestry.Flow;

namespace Kestry.Tests.Frame.Flow;

public sealed class FlowGraphTests
{
    private static FlowManagerXMLData Load(TestContent folder, params string[] rooms)
    {
        for (int i = 0; i < rooms.Length; i++) folder.Write($"room{i}/XML/Flow.xml", $"<flow>{rooms[i]}</flow>");
        return FlowManager.Load("XML/Flow");
    }

    [Fact]
    public void The_rooms_make_one_graph_and_screens_inherit_across_them()
    {
        using var play = new Play();
        using var folder = new TestContent();
        var graph = Load(folder,
            """<view key="B" base="A" trackTelemetry="false"><action key="GO" view="B"/></view><view key="C" base="B" name="C"/><action key="GO" view="B"/>""",
            """<view key="A" name="Hall" exitsOnBack="true" overlayOffset="2"><action key="GO" view="A"/><parameter key="N" type="int"> 7 </parameter></view><action key="GO" view="C"/>""");
        Assert.Equal(["A", "B", "C"], graph.Views.Keys);
        var (b, c) = (graph.Views["B"], graph.Views["C"]);
        Assert.Equal(("Hall", true, false, 1f, "Hall"), (b.Name, b.ExitsOnBack, b.TrackTelemetry, b.OverlayOffset, b.ContextName));
        Assert.Equal(("C", 7, "B"), (c.Name, c.GetParameter("N"), c.GetAction("GO")!.View));
        Assert.Equal("B", graph.FlowActions["GO"].View);     // the first one stays
        Assert.Equal("GO", graph.FlowActions["GO"].GetParameter("ACTION"));
    }

    [Theory]
    [InlineData("float", "1.5", 1.5f), InlineData("float", " -2e3 ", -2000f), InlineData("float", "1,500.5", 1500.5f), InlineData("float", "1,5", null)]
    [InlineData("int", "+3", 3), InlineData("int", "3.0", null), InlineData("bool", " TRUE ", true), InlineData("bool", "yes", null), InlineData("string", "", "")]
    public void A_value_that_does_not_fit_closes_its_action_alone(string type, string text, object? value)
    {
        using var play = new Play();
        using var folder = new TestContent();
        if (value is null) play.ExpectErrors();
        var graph = Load(folder, $"""<action key="A"><parameter key="V" type="{type}">{text}</parameter></action>""", """<view key="B"/>""");
        Assert.Equal(value, graph.FlowActions.GetValueOrDefault("A")?.GetParameter("V"));
        Assert.Single(graph.Views);
        if (value is null) Assert.Contains(text, Assert.Single(play.LogErrors));
    }

    [Fact]
    public void A_room_whose_graph_is_broken_takes_no_other_along()
    {
        using var play = new Play().ExpectErrors();
        using var folder = new TestContent();
        folder.Write("broken/XML/Flow.xml", "<flow><view key=\"A\"></flow>");
        folder.Write("whole/XML/Flow.xml", "<flow><view key=\"B\"/></flow>");
        Assert.Equal(["B"], FlowManager.Load("XML/Flow").Views.Keys);
        Assert.Contains("broken", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Screens_without_a_way_to_their_base_stay_out()
    {
        using var play = new Play().ExpectErrors();
        using var folder = new TestContent();
        var graph = Load(folder, """<view key="A"/><view key="B" base="C"/><view key="C" base="B"/>""");
        Assert.Equal(["A"], graph.Views.Keys);
        Assert.Single(play.LogErrors);
    }
}
