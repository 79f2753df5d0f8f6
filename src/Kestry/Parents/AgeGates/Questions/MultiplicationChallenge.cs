using System.Globalization;

namespace Kestry.AgeGates;

/// <summary>Asks for the product of two small numbers.</summary>
/// <remarks>Only used if it is requested: the default is a <see cref="SequenceChallenge"/>.</remarks>
public sealed class MultiplicationChallenge : AgeGateChallenge, IAnswerableChallenge
{
    private const int MaxDraws = 200;

    private static readonly int[] s_firstFactors = [2, 3, 4, 6, 7, 8, 9], s_secondFactors = [2, 10];

    public MultiplicationChallenge() : base("Multiplication") => Reset();

    public string Answer { get; private set; } = "";
    internal override bool CanBeginWithDoubleDigit => false;

    public override void Reset()
    {
        int a, b, draws = 0;
        string answer;
        do
        {
            (a, b) = (Dice.Pick(s_firstFactors), Dice.Pick(s_secondFactors));
            answer = (a * b).ToString(CultureInfo.InvariantCulture);
        }
        while (answer == Answer && ++draws < MaxDraws);
        if (Dice.Range(0, 2) == 0) (a, b) = (b, a);
        Answer = answer;
        Prompt = $"{LocalizeNumber(a)} x {LocalizeNumber(b)} = ?";
        Title = AgeGateUtilities.GetLocalizedText("AGEGATE_MULTIPLICATION");
    }

    /// <summary>Returns the number in the digits of the player's language.</summary>
    /// <remarks>Digits without a translation stay as they are.</remarks>
    public static string LocalizeNumber(int value) =>
        string.Concat(value.ToString(CultureInfo.InvariantCulture).Select(LocalizeDigit));

    private static string LocalizeDigit(char digit)
    {
        var text = AgeGateUtilities.GetLocalizedText($"AGEGATE_DIGIT_{digit}", null);
        return string.IsNullOrEmpty(text) ? digit.ToString() : text;
    }

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (value.Length == Answer.Length) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input) => input == Answer;
}
