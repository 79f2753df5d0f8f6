using Kestry.Core;
using Kestry.Localization;

namespace Kestry.AgeGates;

/// <summary>The default challenge: the player types some digits that are written out as words.</summary>
public sealed class SequenceChallenge : AgeGateChallenge, IAnswerableChallenge
{
    public SequenceChallenge() : base("Sequence") => Reset();

    public int Length { get; set; } = 4;
    public string Answer { get; private set; } = "";
    internal override bool CanBeginWithDoubleDigit => false;

    public override void Reset()
    {
        Answer = CreateAnswer();
        Prompt = CreatePrompt(Answer);
        Title = AgeGateUtilities.GetLocalizedText("AGEGATE_NUMBERS");
    }

    /// <summary>Returns random digits. The first two differ, as <c>CanBeginWithDoubleDigit</c> promises.</summary>
    public string CreateAnswer() => string.Create(Length, 0, static (digits, _) =>
    {
        for (int i = 0; i < digits.Length; i++)
            do digits[i] = (char)('0' + Dice.Range(0, 10));
            while (i == 1 && digits[1] == digits[0]);
    });

    /// <summary>
    /// Writes the digits as words in the language of the game. If the operating system uses another language, a second
    /// line repeats them in that one.
    /// </summary>
    /// <remarks>
    /// Otherwise, parents who have chosen a language that they can't read could never open the settings again to change
    /// it.
    /// </remarks>
    public static string CreatePrompt(string answer)
    {
        var prompt = SpellOut(answer, AgeGateUtilities.GetLocalizedText);
        if (CoreServices.Get<ILocalizationService>()?.LoadSystemTexts() is not { } texts) return prompt;
        return $"{prompt}\n{SpellOut(answer, texts.GetValueOrDefault)}".Trim();
    }

    private static string SpellOut(string digits, Func<string, string, string?> getText)
    {
        var keys = digits.Select(static digit => $"AGEGATE_{digit}");
        var words = keys.Select(key => getText(key, key)).Where(static word => !string.IsNullOrEmpty(word));
        return string.Join(getText("AGEGATE_SEPARATOR", ", "), words).Trim(' ', ',');
    }

    /// <summary>Ignores the input until it is complete.</summary>
    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length == Answer.Length) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input) => input == Answer;
}
