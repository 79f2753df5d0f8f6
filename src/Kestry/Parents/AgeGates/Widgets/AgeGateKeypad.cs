using System.Globalization;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// All buttons with which players can answer an age gate: digits, shapes, and shirts with images. Only those of the
/// current challenge are active.
/// </summary>
public sealed class AgeGateKeypad : Component, IAgeGateKeypad
{
    [Authored] private List<KUIButton?> _buttons = [];
    [Authored] private List<KUIText?> _buttonDigitTexts = [];
    [Authored] private KUIButton? _resetButton = null, _okButton = null;

    public IReadOnlyList<KUIButton?> Buttons => _buttons;
    /// <summary>Sorted by digit, from 0.</summary>
    public IReadOnlyList<KUIText?> ButtonDigitTexts => _buttonDigitTexts;

    public Action<string, string>? ButtonReleased { get; set; }
    public Action? OkButtonReleased { get; set; }
    public Action? ResetInputButtonReleased { get; set; }

    public bool IsInteractable
    {
        get;
        set
        {
            field = value;
            foreach (var button in AllButtons)
                if (button != null) button.Interactable = value;
        }
    } = true;

    public bool EnableResetInputButton { get; set => SetActive(_resetButton, field = value); } = true;
    public bool EnableOkButton { get; set => SetActive(_okButton, field = value); } = true;

    private IEnumerable<KUIButton?> AllButtons => [.. _buttons, _okButton, _resetButton];

    private static void SetActive(KUIButton? button, bool isActive)
    {
        if (button != null) button.Object.SetActive(isActive);
    }

    public void LocalizeDigits()
    {
        for (int i = 0; i < _buttonDigitTexts.Count; i++)
            if (_buttonDigitTexts[i].OrNull() is { } text) text.LocalizationKey = $"AGEGATE_DIGIT_{i}";
    }

    protected override void OnEnabled()
    {
        foreach (var button in _buttons)
            if (button != null) button.Released += OnButtonReleased;
        if (_okButton != null) _okButton.Released += OnOkButtonReleased;
        if (_resetButton != null) _resetButton.Released += OnResetButtonReleased;
    }

    protected override void OnDisabled()
    {
        foreach (var button in _buttons)
            if (button != null) button.Released -= OnButtonReleased;
        if (_okButton != null) _okButton.Released -= OnOkButtonReleased;
        if (_resetButton != null) _resetButton.Released -= OnResetButtonReleased;
    }

    /// <summary>Lets the player type digits on a keyboard.</summary>
    protected override void Update()
    {
        foreach (char typed in Input.TypedText)
        {
            int digit = typed - '0';
            var pressed = _buttons.Find(button => button is AgeGateKeypadButton key && key.ButtonNumber == digit);
            if (pressed is { Object.ActiveInHierarchy: true }) pressed.OnSubmit(new(EventSystem.Current));
        }
    }

    private void OnOkButtonReleased(IKUIButton button) => Guard.Raise(OkButtonReleased);
    private void OnResetButtonReleased(IKUIButton button) => Guard.Raise(ResetInputButtonReleased);

    private void OnButtonReleased(IKUIButton button)
    {
        var text = button is KUIButton { Text: { } label } && label != null ? label.Value : "";
        if (button is AgeGateKeypadButton key)
            Guard.Raise(ButtonReleased, key.ButtonNumber.ToString(CultureInfo.InvariantCulture), text);
        else
            Guard.Raise(ButtonReleased, text, "");
    }

    /// <summary>Simulates a tap on a button. Does nothing if there is no such button.</summary>
    public void PressButton(int buttonId)
    {
        if (buttonId < 0 || buttonId >= _buttons.Count) return;
        if (_buttons[buttonId].OrNull() is not { } button) return;
        var tap = new PointerEvent { EligibleForClick = true };
        KUIEventSystem.SetSelected(button.Object);
        button.OnPointerEnter(tap);
        button.OnPointerDown(tap);
        button.OnPointerUp(tap);
    }
}

/// <summary>A button for a digit. Players can also type this digit on a keyboard.</summary>
public sealed class AgeGateKeypadButton : KUIButton
{
    [Authored] public int ButtonNumber;
}
