using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Tests.Parents.AgeGates;

public sealed class AgeGateConfigurationTests
{
    private const string Overrides = """, "AgeGateOverrides": [{"Location": "room", "OverrideChallengeType": "Shape"}, {"Location": "ROOM", "OverrideChallengeType": "ExitGate"}, {"Location": "hub"}, {"OverrideChallengeType": "Shape"}, 7]""";

    [Theory]
    [InlineData("""{"DefaultAgeGateChallengeType": "Shape"}""", "", typeof(ShapeChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": 5}""", "", typeof(ShapeChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": "shape"}""", "", typeof(SequenceChallenge))]
    [InlineData("""{"DefaultAgeGateChallengeType": "Age"}""", "", typeof(SequenceChallenge))]       // ignored: only code can request this type
    [InlineData("""{"DefaultAgeGateChallengeType": [], "MaximumAge": "old", "MinimumAge": {}}""", "", typeof(SequenceChallenge))]
    [InlineData("""{"Version": 1""" + Overrides + "}", "Room", typeof(ExitGateChallenge))]              // the last override for a location is used
    [InlineData("""{"Version": 1""" + Overrides + "}", "Hub", typeof(SequenceChallenge))]
    [InlineData("""{"AgeGateOverrides": "ROOM"}""", "Room", typeof(SequenceChallenge))]
    public void Remote_configuration_sets_the_challenge_type_per_location(
        string document, string location, Type expected)
    {
        using var fixture = new AgeGateFixture(document);
        fixture.OpenGate(location: location);
        Assert.IsType(expected, AgeGateFixture.Gate!.Challenge);
        fixture.Perform("right");
        Assert.Equal("Success", fixture.Results[^1]);
    }

    [Theory, InlineData("ShapeImage"), InlineData("ExitShapeImage")]
    public void Default_challenge_type_does_not_change_the_look_of_a_requested_one(string defaultType)
    {
        Assert.Equal(DescribeGate("Sequence"), DescribeGate(defaultType));

        static List<string> DescribeGate(string defaultType)
        {
            using var fixture = new AgeGateFixture($$"""{"DefaultAgeGateChallengeType": "{{defaultType}}"}""");
            fixture.OpenGate(AgeGateChallengeType.BirthYear);
            var looks = Objects.FindActive<Graphic>().Select(static part =>
                $"{part.Name} {part.Enabled} {part.Color} {(part as KUIImage)?.Sprite?.Name} "
                + $"{(part as KUIText)?.FontStyle} {part.Transform.Position}");
            return [.. looks.Order()];
        }
    }

    [Fact]
    public void Age_gate_configuration_without_location_overrides_keeps_the_previous_ones()
    {
        using var fixture = new AgeGateFixture("""{"Version": 1""" + Overrides + "}");
        var configuration = AgeGateInitializer.Configuration!;
        configuration.LoadFromJsonString("""{"MinimumAge": "3"}""");
        Assert.Equal((3, 114), (configuration.MinimumAge, configuration.MaximumAge));
        Assert.Equal(AgeGateChallengeType.ExitGate, configuration.GetLocationOverride("ROOM"));
    }

    [Theory]
    [InlineData("""["sun", "SUN", "Star"]""", "Star Sun")]
    [InlineData("""["Dragon", "Apple"]""", "Apple")]
    [InlineData("""[]""", "")]
    [InlineData("""["Apple", 7]""", "")]
    [InlineData("\"Apple\"", "")]
    public void Exit_gate_shows_nine_different_images_including_the_answer(string images, string configured)
    {
        using var fixture = new AgeGateFixture($$"""{"ExitGateImages": {{images}}}""");
        for (int i = 0; i < 5; i++)
        {
            fixture.OpenGate(AgeGateChallengeType.ExitGate);
            var answer = ((ExitGateChallenge)AgeGateFixture.Gate!.Challenge!).Answer;
            var buttons = Objects.FindActive<AgeGateViewUi>().Single().ShownButtons;
            var shown = buttons.Select(static button => button.Text!.Value).ToList();
            Assert.Equal(9, shown.Distinct().Count());
            Assert.Contains(answer, configured.Length > 0 ? configured.Split(' ') : shown);
            fixture.Perform("close");
        }
    }
}
