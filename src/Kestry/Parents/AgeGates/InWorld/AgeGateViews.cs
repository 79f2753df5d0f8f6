using Kestry.AgeGates;
using Kestry.Extensions;
using Kestry.UI.Components;

namespace Kestry.Views;

/// <summary>
/// A gate of things that stand in the world: buttons and letters in place of widgets. Each kind has its question, and builds what the usual gate
/// brings with it.
/// </summary>
public abstract class AgeGateView : AgeGates.AgeGateView
{
    [Authored] public UIButton? CloseButton;
    [Authored] public UIButton? FullScreenCloseButton;
    [Authored] public SceneObject? LeavingNote;
    /// <summary>The wrong answer with this number ends it.</summary>
    [Authored] public int NumberOfFailsAllowed = 1;

    public abstract AgeGateChallengeType GetChallengeType();

    /// <summary>Before the question is asked.</summary>
    protected virtual void ConfigureChallenge() { }

    protected override void BuildGate()
    {
        base.BuildGate();
        AgeGate = Object.GetOrAddComponent<AgeGate>();
        AgeGate.CurrentChallengeType = GetChallengeType();
        AgeGate.MaxRetryCount = NumberOfFailsAllowed;
        var ui = Object.GetOrAddComponent<LegacyAgeGateViewUi>();
        (ui.CloseButton, ui.FullScreenCloseButton, ui.LeavingAppDisclaimerText) = (CloseButton, FullScreenCloseButton, LeavingNote);
        ConfigureChallenge();
        AgeGate.InitializeChallenge();
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        AgeGate!.ResultReceived += OnResultReceived;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        AgeGate!.ResultReceived -= OnResultReceived;
    }

    private void OnResultReceived(AgeGateChallengeResult result)
    {
        switch (result)
        {
            case AgeGateChallengeResult.Success: OnSuccess(); break;
            case AgeGateChallengeResult.Failed: OnFailed(); break;
            case AgeGateChallengeResult.Cancelled: OnCancelled(); break;
        }
    }

    // Before the screen closes.
    protected virtual void OnCancelled() { }
    protected virtual void OnFailed() { }
    protected virtual void OnSuccess() { }
}

/// <summary>One with digits to press.</summary>
public abstract class NumberAgeGateView : AgeGateView
{
    /// <summary>What is asked for, what to do with it, and what was typed.</summary>
    [Authored] public TextMesh? CodeText, TitleText, InputText;
    /// <summary>Each has its digit as its id.</summary>
    [Authored] public UIButton?[] NumberPadButtons = [];
    /// <summary>For questions that cannot know when an answer is complete.</summary>
    [Authored] public UIButton? OkButton;

    protected override void BuildGate()
    {
        var keypad = Object.GetOrAddComponent<LegacyAgeGateKeypad>();
        (keypad.Buttons, keypad.OkButton) = (NumberPadButtons, OkButton);
        var labels = Object.GetOrAddComponent<LegacyAgeGateLabels>();
        (labels.ChallengePromptText, labels.TitleText, labels.UserInputText) = (CodeText, TitleText, InputText);
        base.BuildGate();
    }
}

public class BirthYearAgeGateView : NumberAgeGateView
{
    public override AgeGateChallengeType GetChallengeType() => AgeGateChallengeType.BirthYear;
}

/// <remarks>Nobody in this program uses it.</remarks>
public class MultiplicationAgeGateView : NumberAgeGateView
{
    public override AgeGateChallengeType GetChallengeType() => AgeGateChallengeType.Multiplication;
}

public class SequenceAgeGateView : NumberAgeGateView
{
    [Authored] public int InputLength = 4;

    public override AgeGateChallengeType GetChallengeType() => AgeGateChallengeType.Sequence;

    protected override void ConfigureChallenge()
    {
        if (AgeGate?.Challenge is SequenceChallenge sequence) sequence.Length = InputLength;
    }
}

/// <summary>Asks how old somebody is. It needs an OK button.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class YearsAgeOldGateView : NumberAgeGateView
{
    [Authored] private int _minimumAge = 13;

    public override AgeGateChallengeType GetChallengeType() => AgeGateChallengeType.Age;

    protected override void ConfigureChallenge()
    {
        if (AgeGate?.Challenge is MixedAudienceChallenge age) age.MinAge = _minimumAge;
    }
}
