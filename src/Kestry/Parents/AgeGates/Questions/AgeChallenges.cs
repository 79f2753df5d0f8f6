using System.Globalization;
using Kestry.Saving;

namespace Kestry.AgeGates;

/// <summary>Asks for the player's birth year, and lets adults pass.</summary>
public sealed class BirthYearChallenge : AgeGateChallenge
{
    private const int YearLength = 4;

    public BirthYearChallenge(AgeGateViewUi? ui) : base("BirthYear")
    {
        SetupUi(ui);
        Reset();
    }

    /// <summary>The youngest age that passes. The age gate normally replaces this default with 18.</summary>
    public int AdultAge { get; set; } = 14;
    public int MaxAge { get; set; } = 114;
    public int MinAge { get; set; }
    /// <summary>
    /// If true, every age from <see cref="MinAge"/> to <see cref="MaxAge"/> passes, and the birth year is saved.
    /// </summary>
    public bool MixedAudienceChallenge { get; set; }

    public override int MaxInputLength => YearLength;
    internal override bool CanBeginWithDoubleDigit => false;

    private static void SetupUi(AgeGateViewUi? ui)
    {
        if (ui != null && ui.ChallengePromptText != null) ui.ChallengePromptText.SetActive(false);
    }

    public override void Reset() => Title = AgeGateUtilities.GetLocalizedText("AGEGATE_YOB");

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (value.Length == YearLength) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input)
    {
        if (!int.TryParse(input, NumberStyles.None, CultureInfo.InvariantCulture, out int year)) return false;
        int age = UserInfo.CurrentYear - year;
        if (age > MaxAge || age < (MixedAudienceChallenge ? MinAge : AdultAge)) return false;
        if (MixedAudienceChallenge) SaveBirthYear(AgeGate.UserInfo, year);
        return true;
    }

    public static void SaveBirthYear(UserInfo info, int year)
    {
        ArgumentNullException.ThrowIfNull(info);
        info.BirthYear = year;
        info.Save(SaveManager.Instance);
    }
}

/// <summary>
/// Asks for the player's age, and saves the birth year that follows from it. Every age from <see cref="MinAge"/> to
/// <see cref="MaxAge"/> passes.
/// </summary>
public sealed class MixedAudienceChallenge : AgeGateChallenge
{
    private const int MaxAgeLength = 3;

    public MixedAudienceChallenge() : base("Age") => Reset();

    public int MinAge { get; set; }
    public int MaxAge { get; set; } = 114;

    public override bool EnableOkButton => true;
    public override bool EnableResetInputButton => true;
    public override bool ChallengeOnButtonPress => false;
    public override int MaxInputLength => MaxAgeLength;

    public override void Reset()
    {
        Title = AgeGateUtilities.GetLocalizedText("AGEGATE_DISABLE_ADS");
        Prompt = AgeGateUtilities.GetLocalizedText("AGEGATE_AGE");
    }

    /// <summary>Only checks the number of digits. <see cref="Attempt"/> checks whether the age is accepted.</summary>
    public override bool IsValidResponse(string input) => input.Length is > 0 and <= MaxAgeLength;

    /// <summary>Fails the gate if the age is not accepted.</summary>
    /// <remarks>There is no second attempt, because players could then enter other ages until they pass.</remarks>
    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (!IsValidResponse(value)) return;
        if (!int.TryParse(value, NumberStyles.None, CultureInfo.InvariantCulture, out int age)) return;
        bool isAccepted = MinAge <= age && age <= MaxAge;
        if (isAccepted) SaveBirthYear(AgeGate.UserInfo, UserInfo.CurrentYear - age);
        Guard.Raise(callback, isAccepted ? AgeGateChallengeResponse.Success : AgeGateChallengeResponse.Fail);
    }

    public static void SaveBirthYear(UserInfo info, int year) => BirthYearChallenge.SaveBirthYear(info, year);
}
