namespace Kestry.AgeGates;

public enum AgeGateChallengeType { Default, Age, BirthYear, Multiplication, Sequence, Shape, CustomMixedAudienceGate, ShapeImage, AccessCode, ExitGate, ExitShapeImage }

public enum AgeGateChallengeResult { Success, Failed, Cancelled }

/// <summary>Asks a grown-up before the game does something that a child should not do alone.</summary>
public sealed class AgeGateBuilder
{
    public event Action<AgeGateChallengeResult>? Closed;

    public AgeGateChallengeType ChallengeType { get; set; }
    /// <summary>Says that the game is about to be left.</summary>
    public bool ShowLeavingAgeGate { get; set; } = true;

    /// <summary>There is no question yet that a grown-up could answer, so nobody comes through.</summary>
    public void ShowAgeGate() => Closed?.Invoke(AgeGateChallengeResult.Cancelled);
}
