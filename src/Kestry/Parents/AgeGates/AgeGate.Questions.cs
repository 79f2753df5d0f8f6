namespace Kestry.AgeGates;

// This part of the class chooses and starts the challenge.
public partial class AgeGate
{
    private const int DefaultAdulthoodAge = 18;

    /// <summary>
    /// Returns the type with this case-sensitive name. Returns <c>Default</c> for unknown names, and for <c>Age</c> and
    /// <c>CustomMixedAudienceGate</c>, which only code can request.
    /// </summary>
    public static AgeGateChallengeType GetChallengeType(string? name) => name switch
    {
        "AccessCode" => AgeGateChallengeType.AccessCode,
        "Multiplication" => AgeGateChallengeType.Multiplication,
        "Shape" => AgeGateChallengeType.Shape,
        "BirthYear" => AgeGateChallengeType.BirthYear,
        "Sequence" => AgeGateChallengeType.Sequence,
        "ShapeImage" => AgeGateChallengeType.ShapeImage,
        "ExitGate" => AgeGateChallengeType.ExitGate,
        "ExitShapeImage" => AgeGateChallengeType.ExitShapeImage,
        _ => AgeGateChallengeType.Default
    };

    public static int GetAdulthoodAge(UserInfo info, int defaultValue)
    {
        ArgumentNullException.ThrowIfNull(info);
        return info.AdulthoodAge >= 1 ? info.AdulthoodAge : defaultValue;
    }

    /// <summary>Creates a challenge of the default type, unless the gate already has a challenge.</summary>
    public void ChooseChallenge()
    {
        if (Challenge is null) SetChallengeType(Configuration?.AgeGateChallengeType ?? _challengeType);
    }

    public void SetChallengeType(AgeGateChallengeType type)
    {
        _challengeType = type;
        if (_ui != null) _ui.ShowNumbers();
        Challenge = CreateChallenge(type);
        InitializeChallenge();
    }

    /// <summary>Continues a challenge that has already been shown, with the same question.</summary>
    public void SetChallenge(AgeGateChallenge challenge)
    {
        Challenge = challenge;
        AwaitAnswer();
    }

    /// <summary>
    /// Changes the kind of question if remote configuration sets another one for the part of the game that has opened
    /// the age gate.
    /// </summary>
    /// <param name="location">The part of the game that has opened the age gate, in upper case.</param>
    public void CheckOverrideLocation(string location)
    {
        if (Configuration?.GetLocationOverride(location) is { } type && (Challenge is null || type != _challengeType))
            SetChallengeType(type);
    }

    protected virtual AgeGateChallenge CreateChallenge(AgeGateChallengeType type)
    {
        var images = Configuration?.ExitGateImages;
        switch (type)
        {
            case AgeGateChallengeType.Age:
                var age = new MixedAudienceChallenge();
                if (Configuration is { } ages)
                {
                    age.MinAge = ages.MinimumAge;
                    age.MaxAge = ages.MaximumAge;
                }
                return age;
            case AgeGateChallengeType.BirthYear:
                var year = new BirthYearChallenge(_ui) { MixedAudienceChallenge = SaveBirthYear };
                if (Configuration is { } years)
                {
                    year.AdultAge = GetAdulthoodAge(UserInfo, DefaultAdulthoodAge);
                    year.MinAge = years.MinimumAge;
                    year.MaxAge = years.MaximumAge;
                }
                return year;
            case AgeGateChallengeType.Multiplication: return new MultiplicationChallenge();
            case AgeGateChallengeType.AccessCode: return new AccessCodeChallenge();
            case AgeGateChallengeType.Shape: return new ShapeChallenge(_ui);
            case AgeGateChallengeType.ShapeImage: return new ShapeImageChallenge(_ui, ChallengeParameters);
            case AgeGateChallengeType.ExitGate: return new ExitGateChallenge(_ui, images);
            case AgeGateChallengeType.ExitShapeImage:
                var exit = new ExitGateImageChallenge(_ui, images, ChallengeParameters);
                if (Configuration is { ShowESRBLogoInExitGate: true })
                    ExitGateImageChallenge.SetShowESRBLogoInExitGate(_ui, true);
                return exit;
            default: return new SequenceChallenge();
        }
    }

    /// <summary>
    /// Clears the input and shows a new question of the current challenge. If wrong answers have caused a pause, the
    /// question appears after the pause.
    /// </summary>
    public void InitializeChallenge()
    {
        if (Challenge is { } challenge)
        {
            challenge.Reset();
            if (_ui != null) _ui.ShowQuestion(challenge);
            if (Keypad is { } keypad)
            {
                keypad.EnableOkButton = challenge.EnableOkButton;
                keypad.EnableResetInputButton = challenge.EnableResetInputButton;
            }
            if (Labels is { } labels)
            {
                labels.ChallengePrompt = challenge.Prompt;
                labels.Title = challenge.Title;
                labels.TopTitle = challenge.TopTitle;
                labels.MiddleTitle = challenge.MiddleTitle;
            }
        }
        AwaitAnswer();
        if (Challenge is { IsGuessable: true } && GuessingPause.SecondsLeft > 0) AwaitEndOfPause(Challenge);
    }

    /// <summary>Ignores input until the pause is over.</summary>
    /// <remarks>Meanwhile, the gate looks the same as after a wrong answer, and shows the remaining time.</remarks>
    private void AwaitEndOfPause(AgeGateChallenge challenge)
    {
        IsShowingResult = true;
        LockKeypad();
        challenge.Dim();
        var shown = TimeSpan.Zero;
        _waitTimer.OnDone = InitializeChallenge;
        _waitTimer.OnUpdate = ShowTimeLeft;
        _waitTimer.Start(GuessingPause.SecondsLeft);
        ShowTimeLeft();

        void ShowTimeLeft()
        {
            var left = TimeSpan.FromSeconds(Math.Ceiling(_waitTimer.TimeLeft));
            if (left == shown) return;
            shown = left;
            ShowMessage($@"{AgeGateUtilities.GetLocalizedText("AGEGATE_WAIT")} {left:m\:ss}");
        }
    }

    /// <summary>Clears the input and unlocks the keypad for the next answer.</summary>
    /// <remarks>A previous result that was not reported yet is discarded.</remarks>
    private void AwaitAnswer()
    {
        _waitTimer.Stop();
        _waitTimer.OnUpdate = null;
        (IsShowingResult, Result) = (false, AgeGateChallengeResult.Cancelled);
        ClearUserInput();
        UnlockKeypad();
    }
}
