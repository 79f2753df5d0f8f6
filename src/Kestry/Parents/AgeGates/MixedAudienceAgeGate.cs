using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;
using Kestry.UI;
using Kestry.Utilities;

namespace Kestry.AgeGates;

/// <summary>Asks every player for their age, which is typed and then confirmed.</summary>
/// <remarks>The confirm button changes its look when the age is complete.</remarks>
public sealed class MixedAudienceAgeGate : AgeGate
{
    private const string PassedKey = "PASSED_MIXED_AUDIENCE_AGE_GATE";
    private const int MaxAgeLength = 3, DefaultAdulthoodAge = 18;

    [Authored] private KUIButton? _clearButton = null, _validateButton = null;
    [Authored] private KUIImage? _validateButtonImage = null;
    [Authored] private Sprite? _validatedUnpressedSprite = null, _validatedPressedSprite = null;
    // The colour of the image while the age is complete, even if the button is not pressed.
    [Authored] private Color _validatedPressedColor = Color.White;

    private readonly Timer _validAgeTimer = new();
    private Sprite? _defaultUnpressedSprite, _defaultPressedSprite;
    private Color _defaultUnpressedColor;
    private bool _isAdult;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        if (_validateButton != null && _validateButtonImage != null)
        {
            _defaultUnpressedSprite = _validateButtonImage.Sprite;
            _defaultPressedSprite = _validateButton.Sprites.Pressed;
            _defaultUnpressedColor = _validateButtonImage.Color;
        }
        _validAgeTimer.OnDone = SetValidateButtonActive;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        KestryTelemetry.LogEvent("AgeGate.UserType", new() { ["result"] = _isAdult.ToString() });
    }

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (Keypad is { } keypad) keypad.ButtonReleased += OnKeyboardRelease;
        if (_clearButton != null) _clearButton.Released += OnClearButtonReleased;
        if (_validateButton != null) _validateButton.Released += OnValidateButtonReleased;
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (Keypad is { } keypad) keypad.ButtonReleased -= OnKeyboardRelease;
        if (_clearButton != null) _clearButton.Released -= OnClearButtonReleased;
        if (_validateButton != null) _validateButton.Released -= OnValidateButtonReleased;
    }

    protected override void UpdateTimers()
    {
        base.UpdateTimers();
        _validAgeTimer.Update();
    }

    /// <summary>Always asks for the age, whatever type was requested.</summary>
    protected override AgeGateChallenge CreateChallenge(AgeGateChallengeType type) =>
        base.CreateChallenge(AgeGateChallengeType.Age);

    // ---- Input ----

    protected override void OnButtonReleased(string value, string localizedValue)
    {
        if (IsShowingResult || string.IsNullOrEmpty(value) || GetUserInput().Length >= MaxAgeLength) return;
        AddInput(value, "");
        if (GetUserInput().Length == MaxAgeLength) LockKeypad();
    }

    /// <summary>
    /// Changes the look of the confirm button when the age is complete: after the third digit, or if no further digit
    /// is typed in time.
    /// </summary>
    public void OnKeyboardRelease(string value, string localizedValue)
    {
        if (IsShowingResult || Challenge?.IsValidResponse(GetUserInput()) != true) return;
        _validAgeTimer.Stop();
        if (GetUserInput().Length == MaxAgeLength) SetValidateButtonActive();
        else _validAgeTimer.Start(Configuration?.AgeEnteredDelay ?? 0);
    }

    /// <summary>Does nothing while the gate shows whether the answer was accepted.</summary>
    public void OnClearButtonReleased(IKUIButton button)
    {
        if (IsShowingResult) return;
        _validAgeTimer.Stop();
        ClearUserInput();
        ResetValidateButton();
        UnlockKeypad();
    }

    public void OnValidateButtonReleased(IKUIButton button) => AttemptChallenge(GetUserInput());

    public override void Backspace()
    {
        base.Backspace();
        if (GetUserInput().Length < MaxAgeLength) UnlockKeypad();
        if (GetUserInput().Length > 0) return;
        _validAgeTimer.Stop();
        ResetValidateButton();
    }

    public void SetValidateButtonActive() =>
        SetValidateButtonLook(_validatedUnpressedSprite, _validatedPressedSprite, _validatedPressedColor);
    private void ResetValidateButton() =>
        SetValidateButtonLook(_defaultUnpressedSprite, _defaultPressedSprite, _defaultUnpressedColor);

    private void SetValidateButtonLook(Sprite? unpressed, Sprite? pressed, Color color)
    {
        if (_validateButton == null || _validateButtonImage == null) return;
        _validateButton.Sprites = _validateButton.Sprites with { Pressed = pressed };
        (_validateButtonImage.Sprite, _validateButtonImage.Color) = (unpressed, color);
    }

    // ---- Result ----

    protected override void OnChallengeSucceeded()
    {
        // Read the age before calling the base method, which clears the input to show the result.
        bool hasAge = int.TryParse(GetUserInput(), NumberStyles.None, CultureInfo.InvariantCulture, out int age);
        _isAdult = hasAge && age > GetAdulthoodAge(UserInfo, DefaultAdulthoodAge);
        base.OnChallengeSucceeded();
        SaveManager.Instance.Save(PassedKey, true);
    }
}
