using Kestry.Core;
using Kestry.Flow;
using Kestry.Theatre;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>The whole game, from its first scene, without a window.</summary>
public sealed class TravelTests
{
    [Fact]
    public void The_child_travels_from_the_landing_page_to_the_town_to_the_beach_and_back()
    {
        using var play = new Play();
        Start(play);

        play.Tap("Play");
        Arrive(play, "SaltmereBay");
        Travel(play, "Beach");
        Travel(play, "SaltmereBay");
    }

    private static void Start(Play play)
    {
        Preferences.Set("5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de", "20000000");       // the machine has been measured
        StartHooks.Add();
        play.Load("0");
        play.StepUntil(() => !FlowManager.IsInstanceNull && FlowManager.Instance is { CurrentView.Name: "LandingPage", IsBusy: false }, seconds: 30);
    }

    private static void Travel(Play play, string place)
    {
        play.Tap("MapButton");
        play.StepUntil(() => FlowManager.Instance is { CurrentView.Name: "WorldMap", IsBusy: false });
        play.Hand.Tap(Play.PointOf(Objects.Find("WorldMap")!.Transform.FindBelow(place)!.Object));
        Arrive(play, place);
    }

    /// <summary>The place stands, and the child can touch it.</summary>
    private static void Arrive(Play play, string place) =>
        play.StepUntil(() => CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage { IsLoaded: true } stage && stage.Name == place
            && FlowManager.Instance is { IsBusy: false, CurrentView: Theatre.StageView } && Objects.Find("LoadingSea") is null, seconds: 30);
}
