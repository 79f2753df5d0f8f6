using Kestry.AgeGates;
using Kestry.Extensions;
using Kestry.UI.Components;

namespace Kestry.Views;

/// <summary>
/// Base class of age gates that are placed in the scene, with buttons and text meshes instead of UI widgets.
/// </summary>
/// <remarks>Each subclass has a fixed type of challenge.</remarks>
public abstract class AgeGateView : AgeGates.AgeGateView
{
    [Authored] public UIButton? CloseButton;
    [Authored] public UIButton? FullScreenCloseButton;
    [Authored] public SceneObject? LeavingNote;
    /// <summary>Number of wrong answers after which the player has failed the age gate.</summary>
    [Authored] public int NumberOfFailsAllowed = 1;

    public abstract AgeGateChallengeType GetChallengeType();

    /// <summary>Called before the question is shown.</summary>
    protected virtual void ConfigureChallenge() { }

    protected override void BuildGate()
    {
        base.BuildGate();
        // The scene files of these gates lack some components that are needed, so add them here.
        AgeGate = Object.GetOrAddComponent<AgeGate>();
        AgeGate.CurrentChallengeType = GetChallengeType();
        AgeGate.MaxRetryCount = NumberOfFailsAllowed;
        var ui = Object.GetOrAddComponent<LegacyAgeGateViewUi>();
        ui.CloseButton = CloseButton;
        ui.FullScreenCloseButton = FullScreenCloseButton;
        ui.LeavingAppDisclaimerText = LeavingNote;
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

    // Called before the view closes.
    protected virtual void OnCancelled() { }
    protected virtual void OnFailed() { }
    protected virtual void OnSuccess() { }
}

/// <summary>An age gate with buttons for digits.</summary>
public abstract class NumberAgeGateView : AgeGateView
{
    /// <summary>The question, the instruction, and the digits that were typed.</summary>
    [Authored] public TextMesh? CodeText, TitleText, InputText;
    /// <summary>The ID of each button is its digit.</summary>
    [Authored] public UIButton?[] NumberPadButtons = [];
    /// <summary>Only needed for challenges whose input the player has to confirm.</summary>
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

/// <remarks>Not used by this app.</remarks>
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

/// <summary>Asks for the player's age. Needs an OK button.</summary>
/// <remarks>Not used by this app.</remarks>
public class YearsAgeOldGateView : NumberAgeGateView
{
    [Authored] private int _minimumAge = 13;

    public override AgeGateChallengeType GetChallengeType() => AgeGateChallengeType.Age;

    protected override void ConfigureChallenge()
    {
        if (AgeGate?.Challenge is MixedAudienceChallenge age) age.MinAge = _minimumAge;
    }
}
