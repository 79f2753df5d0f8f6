using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Tests;

public sealed class TelemetryServiceTests
{
    [Fact]
    public void Test_servers_allow_every_event_of_the_game()
    {
        var allowedEvents = File.ReadAllText(Path.Combine(Files.Root, "..", "tests", "Servers", "Documents", "Amplitude.json"));
        var events = typeof(EventTelemetry).GetMethods().Where(method => method.IsStatic);
        Assert.DoesNotContain(events, method => !allowedEvents.Contains($"\"{method.Name}\""));
    }

    [Fact]
    public void Play_time_is_rounded_up_to_minutes_and_added_up_across_sessions()
    {
        using var play = new Play();
        var service = new TelemetryService();
        Visit(61);
        Assert.Equal((2, 2), GetMinutes());

        play.Restart();
        service = new TelemetryService();
        Assert.Equal((2, 0), GetMinutes());
        Visit(61);
        Assert.Equal((3, 2), GetMinutes());

        service.StageEntered(ELocationID.Beach);
        play.Step(61, 1);
        App.SaveNow();
        play.Crash();                                       // most visits end because the app is killed
        Assert.Equal(4, new TelemetryService().GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS));

        (int Total, int Session) GetMinutes()
        {
            int total = service.GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS);
            int session = service.GetIntValue(TelemetryService.SESSION_PLAYTIME_BEACH_MINS);
            return (total, session);
        }

        void Visit(int seconds)
        {
            service.StageEntered(ELocationID.Beach);
            play.Step(seconds, 1);
            service.StageEntered(ELocationID.SaltmereBay);  // ends the visit to the beach
        }
    }

    [Theory, InlineData("go_to_slmbeach_stage", "beach"), InlineData("GO_TO_SALTMERE_BAY", "saltmere_bay"), InlineData("GO_TO_FLIGHT_SHOW", "unknown"), InlineData(null, "unknown")]
    public void Telemetry_converts_a_flow_action_to_its_destination(string? flowAction, string expectedID) =>
        Assert.Equal(expectedID, TelemetryService.FlowActionToTelemetryLocationID(flowAction));
}
