namespace Kestry.AgeGates;

/// <summary>The default challenge: the player types some digits that are written out as words.</summary>
public sealed class SequenceChallenge : AgeGateChallenge, IAnswerableChallenge
{
    public int Length { get; set; } = 4;
    public string Answer { get; private set; } = "";

    public SequenceChallenge() : base("Sequence") => Reset();

    public override void Reset()
    {
        Answer = CreateAnswer();
        Prompt = CreatePrompt(Answer);
        Title = AgeGateUtilities.GetLocalizedText("AGEGATE_NUMBERS");
    }

    public string CreateAnswer() => string.Create(Length, 0, static (digits, _) =>
    {
        foreach (ref char digit in digits) digit = (char)('0' + Dice.Range(0, 10));
    });

    public static string CreatePrompt(string answer) =>
        string.Join(AgeGateUtilities.GetLocalizedText("AGEGATE_SEPARATOR", ", "), answer.Select(static digit => AgeGateUtilities.GetLocalizedText($"AGEGATE_{digit}")).Where(static word => word.Length > 0)).Trim(' ', ',');

    /// <summary>Ignores the input until it is complete.</summary>
    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length == Answer.Length) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input) => input == Answer;
}
