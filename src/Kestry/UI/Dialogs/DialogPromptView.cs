using Kestry.Core;
using Kestry.Flow;
using Kestry.Hardware;
using Kestry.Networking;

namespace Kestry.UI;

/// <summary>The view of a dialog that <see cref="DialogBuilder"/> has configured.</summary>
/// <remarks>Receives the texts, buttons and callbacks as parameters.</remarks>
public class DialogPromptView : KUIView
{
    private const int PhoneTextSize = 50;
    private const float MaxPhoneSize = 6;                   // display diagonal in inches
    private const float VerticalMargin = 32;                // the close button extends beyond the panel's edge
    /// <summary>Without internet, the close button is larger, because it is the only one that still works.</summary>
    private const float UnreachableCloseButtonScale = 1.25f;
    private const string NoInternetPopupMsgKey = "NO_INTERNET_POPUP_MSG";

    public static new class FlowParameterKeys
    {
        public const string DynamicButtons = "DYNAMIC_BUTTONS", DynamicContent = "DYNAMIC_CONTENT";
        public const string IsBackgroundButtonEnabled = "IS_BACKGROUND_BUTTON_ENABLED";
        public const string IsCancelButtonEnabled = "IS_CANCEL_BUTTON_ENABLED";
        public const string IsCloseButtonActive = "IS_CLOSE_BUTTON_ACTIVE";
        public const string IsConfirmButtonEnabled = "IS_CONFIRM_BUTTON_ENABLED";
        public const string IsInternetEnabled = "IS_INTERNET_ENABLED";
        public const string IsLocalized = "IS_LOCALIZED";
        public const string IsOverlayEnabled = "IS_OVERLAY_ENABLED";
        public const string StaysOpen = "STAYS_OPEN";

        public static class Actions
        {
            public const string Cancelled = "CANCELLED_ACTION", Closed = "CLOSED_ACTION";
            public const string Confirmed = "CONFIRMED_ACTION", Opened = "OPENED_ACTION";
        }

        public static class Text
        {
            public const string NoButton = "NO_BUTTON", YesButton = "YES_BUTTON";
            public const string Message = "MESSAGE", Title = "TITLE";
            public const string ScrollableMessage = "SCROLLABLE_MESSAGE", SizeOverride = "TEXT_SIZE_OVERRIDE";
        }
    }

    public static class FlowActions
    {
        public const string Close = DialogBuilder.FlowActionKeys.Close;
    }

    [Authored] private KUIButton? _backgroundButton = null, _cancelButton = null;
    [Authored] private KUIButton? _closeButton = null, _confirmButton = null;
    [Authored] private KUIText? _message = null, _title = null;
    [Authored] private KUITextContent? _scrollableMessage = null;
    [Authored] private LayoutRect? _buttonsContainer = null, _messageContainer = null;
    [Authored] private LayoutRect? _scrollableMessageContainer = null, _titleContainer = null;
    [Authored] private SceneObject? _overlay = null;
    [Authored] private bool _shouldCloseOnFocusGain = true;

    private Action? _cancelled, _closed, _confirmed, _opened;

    private bool IsLocalized => GetParameterValue<bool>(FlowParameterKeys.IsLocalized);

    /// <summary>Closes the top view, even if it isn't a dialog.</summary>
    public static void CloseView() => DialogBuilder.TriggerFlowAction(FlowActions.Close, null);

    // ---- Lifecycle ----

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
        bool needsInternet = GetParameterValue<bool>(FlowParameterKeys.IsInternetEnabled);
        if (!needsInternet || KestryInternetReachability.IsInstanceNull) return;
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
        if (!_shouldCloseOnFocusGain || FlowManager.IsInstanceNull) return;
        // When the player returns from a view that this dialog has opened, close the dialog as well.
        if (FlowManager.Instance.LastActiveViewKey != FromViewKey) CloseView();
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        RaiseClosed();
    }

    /// <summary>
    /// Raises the closed event if <see cref="OnViewClosed"/> was not called, because a new view has replaced all views
    /// at once.
    /// </summary>
    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        RaiseClosed();
    }

    private void RaiseClosed()
    {
        var closed = _closed;
        _closed = null;
        Guard.Raise(closed);
        KestryInternetReachability.ReachabilityChanged -= OnReachabilityChanged;
    }

    // ---- Setup from the flow parameters ----

    private void SetupActions()
    {
        _cancelled = GetParameter(FlowParameterKeys.Actions.Cancelled) as Action;
        _closed = GetParameter(FlowParameterKeys.Actions.Closed) as Action;
        _confirmed = GetParameter(FlowParameterKeys.Actions.Confirmed) as Action;
        _opened = GetParameter(FlowParameterKeys.Actions.Opened) as Action;
    }

    private void SetupButtons()
    {
        if (_backgroundButton != null)
            _backgroundButton.Enabled = GetParameterValue<bool>(FlowParameterKeys.IsBackgroundButtonEnabled);
        var dynamicButtons = GetParameterValue<Dictionary<string, Action>>(FlowParameterKeys.DynamicButtons) ?? [];
        bool canCancel = GetParameterValue<bool>(FlowParameterKeys.IsCancelButtonEnabled);
        bool canConfirm = GetParameterValue<bool>(FlowParameterKeys.IsConfirmButtonEnabled);
        bool hasButtons = canCancel || canConfirm || dynamicButtons.Count > 0;
        if (hasButtons)
        {
            // The additional buttons are copies of the confirm button, so create them before it gets its own text.
            foreach (var (text, action) in dynamicButtons) CreateButton(text, action);
            var cancelText = GetFlowParameterText(FlowParameterKeys.Text.NoButton);
            var confirmText = GetFlowParameterText(FlowParameterKeys.Text.YesButton);
            SetupButton(_cancelButton, canCancel, cancelText, OnCancelButtonReleased);
            SetupButton(_confirmButton, canConfirm, confirmText, OnConfirmButtonReleased);
        }
        else SetActive(_buttonsContainer, false);

        if (_closeButton == null) return;
        // By default, a dialog has a close button only if it has no other buttons. This way, the player can always
        // leave it.
        bool showsCloseButton = Parameters.ContainsKey(FlowParameterKeys.IsCloseButtonActive)
            ? GetParameterValue<bool>(FlowParameterKeys.IsCloseButtonActive)
            : !hasButtons;
        _closeButton.Object.SetActive(showsCloseButton);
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
        button.Released += pressed => RaiseAndClose(action, pressed);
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

        var content = GetParameterValue<List<LayoutRect>>(FlowParameterKeys.DynamicContent) ?? [];
        foreach (var item in content) AddDynamicContent(item);
        if (_overlay != null) _overlay.SetActive(GetParameterValue<bool>(FlowParameterKeys.IsOverlayEnabled));
        ShowMessage(GetFlowParameterText(FlowParameterKeys.Text.Message), IsLocalized);
    }

    /// <summary>Makes the message scrollable if it would push the buttons off the screen.</summary>
    /// <remarks>Must be called last, because it measures the whole panel.</remarks>
    private void ShowMessage(string message, bool isLocalized)
    {
        var longMessage = GetFlowParameterText(FlowParameterKeys.Text.ScrollableMessage);
        ShowMessages(message, isLocalized, Localize(longMessage, IsLocalized));
        if (longMessage.Length == 0 && _scrollableMessage != null && IsTooHigh())
            ShowMessages("", isLocalized, Localize(message, isLocalized));
    }

    private void ShowMessages(string message, bool isLocalized, string longMessage)
    {
        // The message container stays visible without a message if it has other content, which was added with
        // DialogBuilder.AddContent.
        bool hasContent = GetParameter(FlowParameterKeys.DynamicContent) is List<LayoutRect> { Count: > 0 };
        SetActive(_messageContainer, message.Length > 0 || hasContent);
        // Hide the label of an empty message, because it would leave a blank line.
        if (_message != null) _message.Object.SetActive(message.Length > 0);
        // Remove the old localization key. Otherwise, the next change of the language would restore the old message.
        SetText(_message, "", isLocalized: true);
        SetText(_message, message, isLocalized);
        if (message.Length > 0) LimitSize(_message);
        SetActive(_scrollableMessageContainer, longMessage.Length > 0);
        if (_scrollableMessage != null) _scrollableMessage.SetContent(longMessage);
    }

    private bool IsTooHigh()
    {
        if (_messageContainer?.ParentRect is not { } panel) return false;
        if (panel.Object.InParents<Canvas>()?.Transform is not LayoutRect canvas) return false;
        Layout.RebuildNow(panel);
        return panel.Size.Y > canvas.Size.Y - 2 * VerticalMargin;
    }

    private void AddDynamicContent(LayoutRect item)
    {
        if (item == null || _messageContainer == null) return;
        item.SetParent(_messageContainer, keepWorld: false);
        foreach (var stylable in item.Object.AllInChildren<IKUIStylable>()) stylable.Style = Style;
    }

    // ---- Buttons ----

    private void OnCancelButtonReleased(IKUIButton button) => RaiseAndClose(_cancelled, button);
    private void OnConfirmButtonReleased(IKUIButton button) => RaiseAndClose(_confirmed, button);
    protected virtual void OnCloseButtonReleased(IKUIButton button) => CloseView();

    /// <summary>
    /// Calls the handler, and then closes this dialog, unless <see cref="DialogBuilder.StaysOpen"/> is set.
    /// </summary>
    private void RaiseAndClose(Action? handler, IKUIButton button)
    {
        Guard.Raise(handler);
        // If the handler has already closed this dialog or opened another view, don't close anything: CloseView would
        // close the wrong view.
        bool hasNavigated = State != ViewStateId.Opened || !FlowManager.IsInstanceNull && FlowManager.Instance.IsBusy;
        if (!hasNavigated && !GetParameterValue<bool>(FlowParameterKeys.StaysOpen)) OnCloseButtonReleased(button);
    }

    // ---- Internet connection ----

    private void OnReachabilityChanged(bool isReachable)
    {
        var message = Localize(GetFlowParameterText(FlowParameterKeys.Text.Message), IsLocalized);
        if (!isReachable) message = $"{KUIText.GetLocalizedText(NoInternetPopupMsgKey, "")}\n\n{message}";
        ShowMessage(message, isLocalized: false);
        if (_confirmButton != null && GetFlowParameterText(FlowParameterKeys.Text.YesButton).Length > 0)
            _confirmButton.Interactable = isReachable;
        if (_closeButton == null) return;
        float scale = isReachable ? 1 : UnreachableCloseButtonScale;
        _closeButton.Transform.LocalScale = new(scale, scale, 1);
    }

    // ---- Texts ----

    /// <summary>
    /// Turns each backslash followed by an "n" into a line break, because remote configuration writes line breaks like
    /// that.
    /// </summary>
    private string GetFlowParameterText(string key) =>
        GetParameter(key) is string text ? text.Replace("\\n", "\n") : "";

    private static string Localize(string text, bool isLocalized) =>
        isLocalized && text.Length > 0 ? KUIText.GetLocalizedText(text, "")! : text;

    private static void SetText(KUIText? label, string text, bool isLocalized)
    {
        if (label == null) return;
        if (isLocalized) label.LocalizationKey = text;
        else label.Value = text;
    }

    private static KUIText? LabelOf(KUIButton? button) => button != null ? button.Text : null;

    /// <summary>
    /// On phones, limits the text size to <see cref="DialogBuilder.TextSizeOverride"/> or, if that isn't set, to the
    /// default.
    /// </summary>
    private void LimitSize(KUIText? label)
    {
        if (label == null || IsTablet) return;
        int size = GetParameterValue<int>(FlowParameterKeys.Text.SizeOverride);
        label.MaxSize = size > 0 ? size : PhoneTextSize;
    }

    private static bool IsTablet =>
        CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0) is { PhysicalSize: > MaxPhoneSize };

    private static void SetActive(LayoutRect? container, bool isActive)
    {
        if (container != null) container.Object.SetActive(isActive);
    }
}
