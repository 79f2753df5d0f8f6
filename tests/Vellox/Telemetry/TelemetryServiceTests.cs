using Kestry.Vellox.Locations;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Tests;

public sealed class TelemetryServiceTests
{
    [Fact]
    public void The_servers_for_trials_let_every_event_of_the_game_through()
    {
        var list = File.ReadAllText(Path.Combine(Files.Root, "..", "tests", "Servers", "Documents", "Amplitude.json"));
        Assert.DoesNotContain(typeof(EventTelemetry).GetMethods().Where(method => method.IsStatic), method => !list.Contains($"\"{method.Name}\""));
    }

    [Fact]
    public void Played_time_is_counted_in_minutes_that_were_begun_over_all_starts_of_the_game()
    {
        using var play = new Play();
        var service = new TelemetryService();
        Visit(61);
        Assert.Equal((2, 2), (service.GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS), service.GetIntValue(TelemetryService.SESSION_PLAYTIME_BEACH_MINS)));

        play.Restart();
        service = new TelemetryService();
        Assert.Equal((2, 0), (service.GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS), service.GetIntValue(TelemetryService.SESSION_PLAYTIME_BEACH_MINS)));
        Visit(61);
        Assert.Equal((3, 2), (service.GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS), service.GetIntValue(TelemetryService.SESSION_PLAYTIME_BEACH_MINS)));

        service.StageEntered(ELocationID.Beach);
        play.Step(61, 1);
        App.SaveNow();
        play.Crash();                                       // most visits end with the program
        Assert.Equal(4, new TelemetryService().GetIntValue(TelemetryService.TOTAL_PLAYTIME_BEACH_MINS));

        void Visit(int seconds)
        {
            service.StageEntered(ELocationID.Beach);
            play.Step(seconds, 1);
            service.StageEntered(ELocationID.SaltmereBay);  // ends the other visit
        }
    }

    [Theory, InlineData("go_to_slmbeach_stage", "beach"), InlineData("GO_TO_SALTMERE_BAY", "saltmere_bay"), InlineData("GO_TO_FLIGHT_SHOW", "unknown"), InlineData(null, "unknown")]
    public void Journeys_are_reported_by_the_place_that_they_lead_to(string? flowAction, string place) =>
        Assert.Equal(place, TelemetryService.FlowActionToTelemetryLocationID(flowAction));
}
