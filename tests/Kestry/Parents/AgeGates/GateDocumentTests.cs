using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Tests.Parents.Gate;

public sealed class GateDocumentTests
{
    private const string Rooms = """, "AgeGateOverrides": [{"Location": "room", "OverrideChallengeType": "Shape"}, {"Location": "ROOM", "OverrideChallengeType": "ExitGate"}, {"Location": "hub"}, {"OverrideChallengeType": "Shape"}, 7]""";

    [Theory]
    [InlineData("""{"DefaultAgeGateChallengeType": "Shape"}""", "", typeof(ShapeChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": 5}""", "", typeof(ShapeChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": "shape"}""", "", typeof(SequenceChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": "Age"}""", "", typeof(SequenceChallenge))]       // only code may ask that
    [InlineData("""{"DefaultAgeGateChallengeType": [], "MaximumAge": "old", "MinimumAge": {}}""", "", typeof(SequenceChallenge))]
    [InlineData("""{"Version": 1""" + Rooms + "}", "Room", typeof(ExitGateChallenge))]              // the last one for a place counts
    [InlineData("""{"Version": 1""" + Rooms + "}", "Hub", typeof(SequenceChallenge))]
    [InlineData("""{"AgeGateOverrides": "ROOM"}""", "Room", typeof(SequenceChallenge))]
    public void The_operators_choose_what_is_asked(string document, string place, Type expected)
    {
        using var stage = new AgeGateFixture(document);
        stage.Ask(place: place);
        Assert.IsType(expected, AgeGateFixture.Gate!.Challenge);
        stage.Do("right");
        Assert.Equal("Success", stage.Results[^1]);
    }

    [Theory, InlineData("ShapeImage"), InlineData("ExitShapeImage")]
    public void What_somebody_asks_for_looks_the_same_whatever_is_the_usual_question(string usual)
    {
        Assert.Equal(Look("Sequence"), Look(usual));

        static List<string> Look(string usual)
        {
            using var stage = new AgeGateFixture($$"""{"DefaultAgeGateChallengeType": "{{usual}}"}""");
            stage.Ask(AgeGateChallengeType.BirthYear);
            return [.. Objects.FindActive<Graphic>().Select(static part => $"{part.Name} {part.Enabled} {part.Color} {(part as KUIImage)?.Sprite?.Name} {(part as KUIText)?.FontStyle} {part.Transform.Position}").Order()];
        }
    }

    [Fact]
    public void A_document_without_places_keeps_those_of_the_one_before()
    {
        using var stage = new AgeGateFixture("""{"Version": 1""" + Rooms + "}");
        var configuration = AgeGateInitializer.Configuration!;
        configuration.LoadFromJsonString("""{"MinimumAge": "3"}""");
        Assert.Equal((3, 114, AgeGateChallengeType.ExitGate), (configuration.MinimumAge, configuration.MaximumAge, configuration.GetLocationOverride("ROOM")));
    }

    [Theory]
    [InlineData("""["sun", "SUN", "Star"]""", "Star Sun")]
    [InlineData("""["Dragon", "Apple"]""", "Apple")]
    [InlineData("""[]""", "")]
    [InlineData("""["Apple", 7]""", "")]
    [InlineData("\"Apple\"", "")]
    public void One_shirt_alone_is_right_whatever_pictures_are_wished_for(string images, string wished)
    {
        using var stage = new AgeGateFixture($$"""{"ExitGateImages": {{images}}}""");
        for (int i = 0; i < 5; i++)
        {
            stage.Ask(AgeGateChallengeType.ExitGate);
            var answer = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
            var shown = Objects.FindActive<AgeGateViewUi>().Single().ShownButtons.Select(static button => button.Text!.Value).ToList();
            Assert.Equal(9, shown.Distinct().Count());
            Assert.Contains(answer, wished.Length > 0 ? wished.Split(' ') : shown);
            stage.Do("close");
        }
    }
}
