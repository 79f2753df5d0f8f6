using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;
using Kestry.UI;
using Kestry.Utilities;

namespace Kestry.AgeGates;

/// <summary>Asks everybody for their age, which is typed and then confirmed. The button that confirms shows when the age is complete.</summary>
public sealed class MixedAudienceAgeGate : AgeGate
{
    private const string PassedKey = "PASSED_MIXED_AUDIENCE_AGE_GATE";
    private const int LongestAge = 3, DefaultAdulthoodAge = 18;

    [Authored] private KUIButton? _clearButton = null, _validateButton = null;
    [Authored] private KUIImage? _validateButtonImage = null;
    [Authored] private Sprite? _validatedUnpressedSprite = null, _validatedPressedSprite = null;
    [Authored] private Color _validatedPressedColor = Color.White;

    private readonly Timer _validAgeTimer = new();
    private Sprite? _plainUnpressedSprite, _plainPressedSprite;
    private Color _plainUnpressedColor;
    private bool _hasSucceededGate;

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        if (_validateButton != null && _validateButtonImage != null)
            (_plainUnpressedSprite, _plainPressedSprite, _plainUnpressedColor) = (_validateButtonImage.Sprite, _validateButton.Sprites.Pressed, _validateButtonImage.Color);
        _validAgeTimer.OnDone = SetValidateButtonActive;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        KestryTelemetry.LogEvent("AgeGate.UserType", new() { ["result"] = _hasSucceededGate.ToString() });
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

    /// <summary>Whatever its screen was opened for.</summary>
    protected override AgeGateChallenge CreateChallenge(AgeGateChallengeType type) => base.CreateChallenge(AgeGateChallengeType.Age);

    // ---- Typing ----

    protected override void OnButtonReleased(string value, string localizedValue)
    {
        if (IsShowingResult || string.IsNullOrEmpty(value) || GetUserInput().Length >= LongestAge) return;
        AddInput(value, "");
        if (GetUserInput().Length == LongestAge) LockKeypad();
    }

    /// <summary>Three digits are complete; after fewer another one may follow.</summary>
    public void OnKeyboardRelease(string value, string localizedValue)
    {
        if (IsShowingResult || Challenge?.IsValidResponse(GetUserInput()) != true) return;
        _validAgeTimer.Stop();
        if (GetUserInput().Length == LongestAge) SetValidateButtonActive();
        else _validAgeTimer.Start(Configuration?.AgeEnteredDelay ?? 0);
    }

    /// <summary>While a verdict is shown there is nothing to clear.</summary>
    public void OnClearButtonReleased(IKUIButton button)
    {
        if (IsShowingResult) return;
        _validAgeTimer.Stop();
        ClearUserInput();
        SetValidateButtonPlain();
        UnlockKeypad();
    }

    public void OnValidateButtonReleased(IKUIButton button) => AttemptChallenge(GetUserInput());

    public override void Backspace()
    {
        base.Backspace();
        if (GetUserInput().Length < LongestAge) UnlockKeypad();
        if (GetUserInput().Length > 0) return;
        _validAgeTimer.Stop();
        SetValidateButtonPlain();
    }

    public void SetValidateButtonActive() => Show(_validatedUnpressedSprite, _validatedPressedSprite, _validatedPressedColor);
    private void SetValidateButtonPlain() => Show(_plainUnpressedSprite, _plainPressedSprite, _plainUnpressedColor);

    private void Show(Sprite? unpressed, Sprite? pressed, Color color)
    {
        if (_validateButton == null || _validateButtonImage == null) return;
        _validateButton.Sprites = _validateButton.Sprites with { Pressed = pressed };
        (_validateButtonImage.Sprite, _validateButtonImage.Color) = (unpressed, color);
    }

    // ---- The verdict ----

    protected override void OnChallengeSucceeded()
    {
        // The entry gives way to the verdict.
        _hasSucceededGate = int.TryParse(GetUserInput(), NumberStyles.None, CultureInfo.InvariantCulture, out int age) && age > GetAdulthoodAge(UserInfo, DefaultAdulthoodAge);
        base.OnChallengeSucceeded();
        SaveManager.Instance.Save(PassedKey, true);
    }
}
