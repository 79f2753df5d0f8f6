using System.Globalization;
using Kestry.AgeGates;
using Kestry.Patterns.Observer;
using Kestry.UI.Components;

namespace Kestry.Views;

/// <summary>The keypad of an age gate that is placed in the scene.</summary>
public sealed class LegacyAgeGateKeypad : SubjectObserver, IAgeGateKeypad
{
    public Action<string, string>? ButtonReleased { get; set; }
    public Action? OkButtonReleased { get; set; }
    /// <summary>Never called: this keypad has no such button.</summary>
    public Action? ResetInputButtonReleased { get; set; }
    public bool EnableResetInputButton { get; set; }

    public UIButton?[] Buttons { get; set => SetObserved(ref field, value); } = [];
    public UIButton? OkButton { get; set => SetObserved(ref field, value); }

    public bool EnableOkButton
    {
        get;
        set
        {
            field = value;
            if (OkButton != null) OkButton.Object.SetActive(value);
        }
    }

    public bool IsInteractable
    {
        get;
        set
        {
            field = value;
            foreach (var button in AllButtons) button.SetEnabled(value);
        }
    } = true;

    private IEnumerable<UIButton> AllButtons =>
        Buttons.Append(OkButton).OfType<UIButton>().Where(static button => button != null);

    public void SetButtons(UIButton?[] buttons) => Buttons = buttons;

    /// <summary>Simulates a tap on a button. Does nothing if there is no such button.</summary>
    public void PressButton(int buttonId)
    {
        if (buttonId < 0 || buttonId >= Buttons.Length || Buttons[buttonId].OrNull() is not { } button) return;
        button.OnButtonDown();
        button.OnButtonUp();
        button.OnButtonFire();
    }

    // ---- Button events ----

    protected override void OnEnabled() => Observe(true);
    protected override void OnDisabled() => Observe(false);

    private void SetObserved<T>(ref T field, T value)
    {
        Observe(false);
        field = value;
        if (IsActiveAndEnabled) Observe(true);
    }

    private void Observe(bool isObserving)
    {
        foreach (var button in AllButtons)
            if (isObserving) button.RegisterObserver(this);
            else button.UnregisterObserver(this);
    }

    public override void OnNotify(ISubject subject, object? args)
    {
        if (subject is not UIButton button || !button.IsFired(subject, args)) return;
        if (button == OkButton) Guard.Raise(OkButtonReleased);
        else Guard.Raise(ButtonReleased, button.UIButtonID.ToString(CultureInfo.InvariantCulture), "");
    }
}

/// <summary>The texts of an age gate that is placed in the scene.</summary>
public sealed class LegacyAgeGateLabels : Component, IAgeGateLabels
{
    public TextMesh? ChallengePromptText { get; set; }
    public TextMesh? TitleText { get; set; }
    public TextMesh? UserInputText { get; set; }

    public string ChallengePrompt { get => Read(ChallengePromptText); set => Write(ChallengePromptText, value); }
    public string Title { get => Read(TitleText); set => Write(TitleText, value); }
    public string UserInput { get => Read(UserInputText); set => Write(UserInputText, value); }

    // These age gates have a single title, and a note with a fixed text, so the following properties do nothing.
    public string TopTitle { get => ""; set { } }
    public string MiddleTitle { get => ""; set { } }
    public string BottomTitle { get => ""; set { } }

    private static string Read(TextMesh? text) => text != null ? text.Value : "";

    private static void Write(TextMesh? text, string? value)
    {
        if (text == null) return;
        text.Object.SetActive(!string.IsNullOrEmpty(value));
        text.Value = value ?? "";
    }
}

/// <summary>Shows and hides the parts of an age gate that is placed in the scene.</summary>
public sealed class LegacyAgeGateViewUi : Observer, IAgeGateViewUi
{
    public Action? CloseButtonAction { get; set; }

    public UIButton? CloseButton { get; set => SetObserved(ref field, value); }
    public UIButton? FullScreenCloseButton { get; set => SetObserved(ref field, value); }
    public SceneObject? LeavingAppDisclaimerText { get; set; }
    public SceneObject? Title { get; set; }
    public SceneObject? ChallengeMessage { get; set; }

    public bool ShowChallengeMessage { get; set => SetActive(ChallengeMessage, field = value); } = true;

    public bool ShowCloseButton
    {
        get;
        set => SetActive(CloseButton != null ? CloseButton.Object : null, field = value);
    } = true;

    public bool ShowLeavingAppDisclaimer { get; set => SetActive(LeavingAppDisclaimerText, field = value); } = true;
    public bool ShowTitle { get; set => SetActive(Title, field = value); } = true;

    public bool FullScreenCloseButtonEnabled
    {
        get;
        set
        {
            field = value;
            if (FullScreenCloseButton != null) FullScreenCloseButton.SetEnabled(value);
        }
    } = true;

    private static void SetActive(SceneObject? part, bool isActive)
    {
        if (part != null) part.SetActive(isActive);
    }

    protected override void OnEnabled() => Observe(true);
    protected override void OnDisabled() => Observe(false);

    private void SetObserved(ref UIButton? field, UIButton? value)
    {
        Observe(false);
        field = value;
        if (IsActiveAndEnabled) Observe(true);
    }

    private void Observe(bool isObserving)
    {
        foreach (var button in (UIButton?[])[CloseButton, FullScreenCloseButton])
            if (button == null) continue;
            else if (isObserving) button.RegisterObserver(this);
            else button.UnregisterObserver(this);
    }

    public override void OnNotify(ISubject subject, object? args)
    {
        if (subject is UIButton button && button.IsFired(subject, args)) OnCloseButtonReleased();
    }

    public void OnCloseButtonReleased() => Guard.Raise(CloseButtonAction);
}
