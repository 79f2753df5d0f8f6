using System.Globalization;

namespace Kestry.Analytics;

/// <summary>
/// A developer panel for testing telemetry contexts. It can be added to any object of a running scene.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class GuiTelemetryTest : Component
{
    private bool _trackTelemetry = true;

    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    private void Draw() => Gui.Window(2, new Rect(20, 20, 260, 260), DrawContent, "Telemetry test");

    private void DrawContent(int id)
    {
        if (Gui.Button($"Track telemetry: {_trackTelemetry}")) _trackTelemetry = !_trackTelemetry;
        if (Gui.Button("Start context")) StartContext();
        if (Gui.Button("End context")) KestryTelemetry.EndContext();
        if (Gui.Button("Clear contexts")) KestryTelemetry.ClearContext();
        if (Gui.Button("Print full context")) Log.Info(KestryTelemetry.GetFullContext());
        if (Gui.Button("Log event"))
            KestryTelemetry.LogEvent("GuiTelemetryTest", new() { ["context"] = KestryTelemetry.GetFullContext() });
    }

    private void StartContext()
    {
        var name = Dice.Range(0, 10000).ToString(CultureInfo.InvariantCulture);
        KestryTelemetry.StartContext(new TelemetryContext(name, _trackTelemetry));
        if (_trackTelemetry) KestryTelemetry.LogEvent(name);
    }
}
