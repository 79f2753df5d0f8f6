using Kestry.Flow;

namespace Kestry.Tests.UI.Flow;

public sealed class FlowGraphTests
{
    private static FlowManagerXMLData Load(TestContent folder, params string[] graphs)
    {
        for (int i = 0; i < graphs.Length; i++) folder.Write($"folder{i}/XML/Flow.xml", $"<flow>{graphs[i]}</flow>");
        return FlowManager.Load("XML/Flow");
    }

    [Fact]
    public void Views_inherit_across_the_flow_graphs_of_several_content_folders()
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
        Assert.Equal("B", graph.FlowActions["GO"].View);     // the first definition is used
        Assert.Equal("GO", graph.FlowActions["GO"].GetParameter("ACTION"));
    }

    [Theory]
    [InlineData("float", "1.5", 1.5f), InlineData("float", " -2e3 ", -2000f), InlineData("float", "1,500.5", 1500.5f), InlineData("float", "1,5", null)]
    [InlineData("int", "+3", 3), InlineData("int", "3.0", null), InlineData("bool", " TRUE ", true), InlineData("bool", "yes", null), InlineData("string", "", "")]
    public void Invalid_parameter_value_only_removes_its_own_action(string type, string text, object? value)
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
    public void Broken_flow_graph_does_not_affect_other_content_folders()
    {
        using var play = new Play().ExpectErrors();
        using var folder = new TestContent();
        folder.Write("broken/XML/Flow.xml", "<flow><view key=\"A\"></flow>");
        folder.Write("whole/XML/Flow.xml", "<flow><view key=\"B\"/></flow>");
        Assert.Equal(["B"], FlowManager.Load("XML/Flow").Views.Keys);
        Assert.Contains("broken", Assert.Single(play.LogErrors));
    }

    [Fact]
    public void Views_with_a_circular_base_reference_are_rejected()
    {
        using var play = new Play().ExpectErrors();
        using var folder = new TestContent();
        var graph = Load(folder, """<view key="A"/><view key="B" base="C"/><view key="C" base="B"/>""");
        Assert.Equal(["A"], graph.Views.Keys);
        Assert.Single(play.LogErrors);
    }
}
