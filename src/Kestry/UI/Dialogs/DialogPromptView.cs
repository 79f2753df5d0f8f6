using Kestry.Core;
using Kestry.Flow;
using Kestry.Hardware;
using Kestry.Networking;

namespace Kestry.UI;

/// <summary>The dialog that <see cref="DialogBuilder"/> describes. It shows what it is told and reports what is pressed.</summary>
public class DialogPromptView : KUIView
{
    private const int PhoneTextSize = 50;
    private const float LargestPhone = 6;                   // inches from corner to corner
    private const float Air = 32;                           // above and below the sheet: the cross sticks out
    private const float UnreachableCloseButtonScale = 1.25f; // all that is left to do
    private const string NoInternetPopupMsgKey = "NO_INTERNET_POPUP_MSG";

    public static new class FlowParameterKeys
    {
        public const string DynamicButtons = "DYNAMIC_BUTTONS", DynamicContent = "DYNAMIC_CONTENT";
        public const string IsBackgroundButtonEnabled = "IS_BACKGROUND_BUTTON_ENABLED", IsOverlayEnabled = "IS_OVERLAY_ENABLED";
        public const string IsLocalized = "IS_LOCALIZED", IsCloseButtonActive = "IS_CLOSE_BUTTON_ACTIVE", IsInternetEnabled = "IS_INTERNET_ENABLED";
        public const string StaysOpen = "STAYS_OPEN";
        public const string IsConfirmButtonEnabled = "IS_CONFIRM_BUTTON_ENABLED", IsCancelButtonEnabled = "IS_CANCEL_BUTTON_ENABLED";

        public static class Actions
        {
            public const string Cancelled = "CANCELLED_ACTION", Closed = "CLOSED_ACTION", Confirmed = "CONFIRMED_ACTION", Opened = "OPENED_ACTION";
        }

        public static class Text
        {
            public const string NoButton = "NO_BUTTON", YesButton = "YES_BUTTON";
            public const string Message = "MESSAGE", Title = "TITLE", ScrollableMessage = "SCROLLABLE_MESSAGE", SizeOverride = "TEXT_SIZE_OVERRIDE";
        }
    }

    [Authored] private KUIButton? _backgroundButton = null, _cancelButton = null, _closeButton = null, _confirmButton = null;
    [Authored] private KUIText? _message = null, _title = null;
    [Authored] private KUITextContent? _scrollableMessage = null;
    [Authored] private LayoutRect? _buttonsContainer = null, _messageContainer = null, _scrollableMessageContainer = null, _titleContainer = null;
    [Authored] private SceneObject? _overlay = null;
    [Authored] private bool _shouldCloseOnFocusGain = true;

    private Action? _cancelled, _closed, _confirmed, _opened;

    private bool IsLocalized => GetParameterValue<bool>(FlowParameterKeys.IsLocalized);

    /// <summary>Closes whatever lies on top.</summary>
    public static void CloseView() => DialogBuilder.TriggerFlowAction(DialogBuilder.FlowActionKeys.Close, null);

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        SetText(LabelOf(_cancelButton), "", isLocalized: false);
        SetText(LabelOf(_confirmButton), "", isLocalized: false);
        SetText(_message, "", isLocalized: false);
        SetText(_title, "", isLocalized: false);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        SetupActions();
        SetupButtons();
        SetupContent();
        if (!GetParameterValue<bool>(FlowParameterKeys.IsInternetEnabled) || KestryInternetReachability.IsInstanceNull) return;
        KestryInternetReachability.ReachabilityChanged += OnReachabilityChanged;
        if (KestryInternetReachability.NetworkReachability == Reachability.None) OnReachabilityChanged(false);
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        Guard.Raise(_opened);
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        // It has led somewhere, and the question is settled.
        if (_shouldCloseOnFocusGain && !FlowManager.IsInstanceNull && FlowManager.Instance.LastActiveViewKey != FromViewKey) CloseView();
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        TellClosed();
    }

    /// <summary>Another screen may have taken its place without asking it.</summary>
    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        TellClosed();
    }

    private void TellClosed()
    {
        var closed = _closed;
        _closed = null;
        Guard.Raise(closed);
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
    }

    // ---- What it is told ----

    private void SetupActions()
    {
        _cancelled = GetParameter(FlowParameterKeys.Actions.Cancelled) as Action;
        _closed = GetParameter(FlowParameterKeys.Actions.Closed) as Action;
        _confirmed = GetParameter(FlowParameterKeys.Actions.Confirmed) as Action;
        _opened = GetParameter(FlowParameterKeys.Actions.Opened) as Action;
    }

    private void SetupButtons()
    {
        if (_backgroundButton != null) _backgroundButton.Enabled = GetParameterValue<bool>(FlowParameterKeys.IsBackgroundButtonEnabled);
        var dynamicButtons = GetParameterValue<Dictionary<string, Action>>(FlowParameterKeys.DynamicButtons);
        bool canCancel = GetParameterValue<bool>(FlowParameterKeys.IsCancelButtonEnabled), canConfirm = GetParameterValue<bool>(FlowParameterKeys.IsConfirmButtonEnabled);
        if (canCancel || canConfirm || dynamicButtons is { Count: > 0 })
        {
            // Copies of the button that confirms, before that one has its own text.
            foreach (var (text, action) in dynamicButtons ?? []) CreateButton(text, action);
            SetupButton(_cancelButton, canCancel, GetFlowParameterText(FlowParameterKeys.Text.NoButton), OnCancelButtonReleased);
            SetupButton(_confirmButton, canConfirm, GetFlowParameterText(FlowParameterKeys.Text.YesButton), OnConfirmButtonReleased);
        }
        else SetActive(_buttonsContainer, false);

        if (_closeButton == null) return;
        // Who says nothing about it, and has no other button, must not catch the player for ever.
        bool isLeft = Parameters.ContainsKey(FlowParameterKeys.IsCloseButtonActive) ? GetParameterValue<bool>(FlowParameterKeys.IsCloseButtonActive)
            : !canCancel && !canConfirm && dynamicButtons is not { Count: > 0 };
        _closeButton.Object.SetActive(isLeft);
        _closeButton.Released -= OnCloseButtonReleased;
        _closeButton.Released += OnCloseButtonReleased;
    }

    private void SetupButton(KUIButton? button, bool isEnabled, string text, Action<IKUIButton> released)
    {
        if (button == null) return;
        if (!isEnabled)
        {
            button.Object.SetActive(false);
            return;
        }
        if (text.Length > 0)
        {
            SetText(button.Text, text, IsLocalized);
            LimitSize(button.Text);
        }
        button.Released -= released;
        button.Released += released;
    }

    private void CreateButton(string text, Action? action)
    {
        if (text.Length == 0 || action is null || _confirmButton == null) return;
        var button = Objects.Copy(_confirmButton, _confirmButton.Transform.Parent);
        button.Object.Name = $"{text}Button";
        button.Released += pressed => Answer(action, pressed);
        SetText(button.Text, text, IsLocalized);
    }

    private void SetupContent()
    {
        var title = GetFlowParameterText(FlowParameterKeys.Text.Title);
        if (title.Length == 0) SetActive(_titleContainer, false);
        else
        {
            SetText(_title, title, IsLocalized);
            LimitSize(_title);
        }

        foreach (var item in GetParameterValue<List<LayoutRect>>(FlowParameterKeys.DynamicContent) ?? []) TakeIn(item);
        if (_overlay != null) _overlay.SetActive(GetParameterValue<bool>(FlowParameterKeys.IsOverlayEnabled));
        ShowMessage(GetFlowParameterText(FlowParameterKeys.Text.Message), IsLocalized);
    }

    /// <summary>Last of all: one that would push the buttons off the screen scrolls.</summary>
    private void ShowMessage(string message, bool isLocalized)
    {
        var longMessage = GetFlowParameterText(FlowParameterKeys.Text.ScrollableMessage);
        ShowMessages(message, isLocalized, Read(longMessage, IsLocalized));
        if (longMessage.Length == 0 && _scrollableMessage != null && IsTooHigh()) ShowMessages("", isLocalized, Read(message, isLocalized));
    }

    private void ShowMessages(string message, bool isLocalized, string longMessage)
    {
        // What a builder adds lies there, too. Alone it has no empty line above it.
        SetActive(_messageContainer, message.Length > 0 || GetParameter(FlowParameterKeys.DynamicContent) is List<LayoutRect> { Count: > 0 });
        if (_message != null) _message.Object.SetActive(message.Length > 0);
        SetText(_message, "", isLocalized: true);            // or the next change of the language would bring the first text back
        SetText(_message, message, isLocalized);
        if (message.Length > 0) LimitSize(_message);
        SetActive(_scrollableMessageContainer, longMessage.Length > 0);
        if (_scrollableMessage != null) _scrollableMessage.SetContent(longMessage);
    }

    private bool IsTooHigh()
    {
        if (_messageContainer?.ParentRect is not { } sheet || sheet.Object.InParents<Canvas>()?.Transform is not LayoutRect screen) return false;
        Layout.RebuildNow(sheet);
        return sheet.Size.Y > screen.Size.Y - 2 * Air;
    }

    private void TakeIn(LayoutRect item)
    {
        if (item == null || _messageContainer == null) return;
        item.SetParent(_messageContainer, keepWorld: false);
        foreach (var stylable in item.Object.AllInChildren<IKUIStylable>()) stylable.Style = Style;
    }

    // ---- Buttons ----

    private void OnCancelButtonReleased(IKUIButton button) => Answer(_cancelled, button);
    private void OnConfirmButtonReleased(IKUIButton button) => Answer(_confirmed, button);
    protected virtual void OnCloseButtonReleased(IKUIButton button) => CloseView();

    /// <summary>Who hears of it may close the dialog, or lead on from it: a second "close" would take the screen below with it, or what comes next.</summary>
    private void Answer(Action? heard, IKUIButton button)
    {
        Guard.Raise(heard);
        bool hasLedOn = State != ViewStateId.Opened || !FlowManager.IsInstanceNull && FlowManager.Instance.IsBusy;
        if (!hasLedOn && !GetParameterValue<bool>(FlowParameterKeys.StaysOpen)) OnCloseButtonReleased(button);
    }

    // ---- The internet comes and goes ----

    private void OnReachabilityChanged(bool isReachable)
    {
        var message = Read(GetFlowParameterText(FlowParameterKeys.Text.Message), IsLocalized);
        ShowMessage(isReachable ? message : $"{KUIText.GetLocalizedText(NoInternetPopupMsgKey, "")}\n\n{message}", isLocalized: false);
        if (_confirmButton != null && GetFlowParameterText(FlowParameterKeys.Text.YesButton).Length > 0) _confirmButton.Interactable = isReachable;
        if (_closeButton != null) _closeButton.Transform.LocalScale = isReachable ? Vector3.One : new(UnreachableCloseButtonScale, UnreachableCloseButtonScale, 1);
    }

    // ---- Texts ----

    /// <summary>Texts that come from afar write a new line as a backslash and an n.</summary>
    private string GetFlowParameterText(string key) => GetParameter(key) is string text ? text.Replace("\\n", "\n") : "";

    private static string Read(string text, bool isLocalized) => isLocalized && text.Length > 0 ? KUIText.GetLocalizedText(text, "")! : text;

    private static void SetText(KUIText? label, string text, bool isLocalized)
    {
        if (label == null) return;
        if (isLocalized) label.LocalizationKey = text;
        else label.Value = text;
    }

    private static KUIText? LabelOf(KUIButton? button) => button != null ? button.Text : null;

    /// <summary>On a phone texts may grow no larger than this.</summary>
    private void LimitSize(KUIText? label)
    {
        if (label == null || IsTablet) return;
        int size = GetParameterValue<int>(FlowParameterKeys.Text.SizeOverride);
        label.MaxSize = size > 0 ? size : PhoneTextSize;
    }

    private static bool IsTablet => CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0) is { PhysicalSize: > LargestPhone };

    private static void SetActive(LayoutRect? container, bool isActive)
    {
        if (container != null) container.Object.SetActive(isActive);
    }
}
