using System.Text;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.AgeGates;

/// <summary>
/// Runs the challenge of an age gate: shows a question, collects the input, and shows the result for a moment.
/// </summary>
/// <remarks>
/// Raises <see cref="ResultReceived"/> when the player has passed or failed, but does not close the view.
/// </remarks>
public partial class AgeGate : Component
{
    private const double MaxDoubleClickTime = 1;            // seconds; some people click slowly

    private static UserInfo? s_userInfo;

    [Authored] private AgeGateChallengeType _challengeType = AgeGateChallengeType.Sequence;
    [Authored] private float _messageDelay = 1;              // seconds for which a result is shown
    /// <summary>Seconds for which success is shown.</summary>
    /// <remarks>If negative, <c>_messageDelay</c> is used. A challenge can override both.</remarks>
    [Authored] private float _successDelay = -1;
    [Authored] private AgeGateViewUi? _ui = null;

    private readonly Timer _waitTimer = new(useUnscaledTime: true);
    private readonly StringBuilder _input = new(), _localizedInput = new();
    private string? _lastValue;                              // of the last click; null if it was ignored or deleted
    private double _lastClickTime;
    private bool _isDoubleClicking;

    static AgeGate() => Statics.Resetting += static () => s_userInfo = null;

    /// <summary>Raised once per gate, after the final result has been shown.</summary>
    public event Action<AgeGateChallengeResult>? ResultReceived;

    /// <summary>The player's age, shared by all age gates.</summary>
    public static UserInfo UserInfo
    {
        get
        {
            if (s_userInfo is not null) return s_userInfo;
            s_userInfo = new();
            if (!SaveManager.IsInstanceNull) s_userInfo.Load(SaveManager.Instance);
            return s_userInfo;
        }
    }

    public AgeGateChallengeType CurrentChallengeType { get => _challengeType; set => SetChallengeType(value); }
    public AgeGateChallenge? Challenge { get; private set; }
    public Dictionary<string, object?>? ChallengeParameters
    {
        get;
        set
        {
            field = value;
            if (value?.GetValueOrDefault(AgeGateChallengeParameters.Layer) is string layer) ChangeLayer(layer);
        }
    }

    /// <summary>Cancelled until there is a final result.</summary>
    public AgeGateChallengeResult Result { get; private set; } = AgeGateChallengeResult.Cancelled;
    /// <summary>If true, a challenge that asks for the birth year accepts every age, and saves the year.</summary>
    /// <remarks>Also applies to the current challenge.</remarks>
    public bool SaveBirthYear
    {
        get;
        set
        {
            field = value;
            if (Challenge is BirthYearChallenge year) year.MixedAudienceChallenge = value;
        }
    }
    public bool ShowResultMessage { get; set; } = true;
    public IAgeGateKeypad? Keypad { get; private set; }
    public IAgeGateLabels? Labels { get; private set; }
    /// <summary>Number of wrong answers after which the player has failed.</summary>
    public int MaxRetryCount { get => GetMaxRetryCount(); set => SetMaxRetryCount(value); }
    protected AgeGateConfiguration? Configuration { get; private set; }

    /// <summary>True while the result of an answer is shown. All input is ignored until the next question.</summary>
    protected bool IsShowingResult { get; private set; }

    public int GetMaxRetryCount() => Challenge?.MaxRetryCount ?? 0;

    public void SetMaxRetryCount(int count)
    {
        if (Challenge is not null) Challenge.MaxRetryCount = count;
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        Keypad = Object.InChildren<IAgeGateKeypad>(inactive: true);
        Labels = Object.InChildren<IAgeGateLabels>(inactive: true);
        AgeGateInitializer.ConfigurationUpdated += OnConfigurationUpdated;
        Configuration = AgeGateInitializer.Configuration;
    }

    protected override void OnEnabled() => RegisterDelegates();
    protected override void OnDisabled() => UnregisterDelegates();
    protected override void OnStart() => ChooseChallenge();
    protected override void OnDestroyed() => AgeGateInitializer.ConfigurationUpdated -= OnConfigurationUpdated;

    protected override void Update()
    {
        UpdateTimers();
        if (!IsShowingResult && Input.KeyPressed(Key.Backspace)) Backspace();
    }

    protected virtual void UpdateTimers() => _waitTimer.Update();

    protected virtual void RegisterDelegates()
    {
        if (Keypad is not { } keypad) return;
        keypad.ButtonReleased += OnButtonReleased;
        keypad.OkButtonReleased += OnOkButtonReleased;
        keypad.ResetInputButtonReleased += OnResetInputButtonReleased;
    }

    protected virtual void UnregisterDelegates()
    {
        if (Keypad is not { } keypad) return;
        keypad.ButtonReleased -= OnButtonReleased;
        keypad.OkButtonReleased -= OnOkButtonReleased;
        keypad.ResetInputButtonReleased -= OnResetInputButtonReleased;
    }

    private void OnConfigurationUpdated(AgeGateConfiguration? configuration) =>
        Configuration = configuration ?? Configuration;

    /// <summary>Moves the age gate to another layer, together with the canvas that contains it.</summary>
    private void ChangeLayer(string layer)
    {
        if (_ui != null)
            AgeGateChallenge.ChangeLayers(_ui.Object.InParents<Canvas>()?.Root.Transform ?? _ui.Transform, layer);
    }

    // ---- Input ----

    public string GetUserInput() => _input.ToString();
    /// <summary>
    /// Returns the player's input as the age gate displays it, with the digits of the player's language.
    /// </summary>
    public string GetLocalizedUserInput() => _localizedInput.ToString();

    public void LockKeypad() => SetKeypadInteractable(false);
    public void UnlockKeypad() => SetKeypadInteractable(true);

    private void SetKeypadInteractable(bool isInteractable)
    {
        if (Keypad is { } keypad) keypad.IsInteractable = isInteractable;
    }

    public void ClearUserInput()
    {
        _input.Clear();
        _localizedInput.Clear();
        _lastValue = null;
        if (Labels is { } labels) labels.UserInput = "";
    }

    protected virtual void OnButtonReleased(string value, string localizedValue)
    {
        if (IsShowingResult || string.IsNullOrEmpty(value)) return;
        if (Challenge is { MaxInputLength: >= 0 and var maxLength } && _input.Length >= maxLength) return;
        if (IsSecondClick(value)) return;
        AddInput(value, localizedValue);
        if (Challenge is { ChallengeOnButtonPress: true }) AttemptChallenge(GetUserInput());
    }

    /// <summary>Returns whether this is the second click of a player who double-clicks every key.</summary>
    /// <remarks>
    /// The first key tells: no right answer begins with the same digit twice. If the player has clicked the first key
    /// only once, a repeated digit is on purpose, however fast it is typed, as in 1990.
    /// </remarks>
    private bool IsSecondClick(string value)
    {
        bool isRepeated = value == _lastValue && Clock.UnscaledTime < _lastClickTime + MaxDoubleClickTime;
        if (_input.Length == 0) _isDoubleClicking = false;
        if (_input.Length == 1 && isRepeated) _isDoubleClicking = Challenge is { CanBeginWithDoubleDigit: false };
        bool isSecond = isRepeated && _isDoubleClicking;
        _lastValue = isSecond ? null : value;
        _lastClickTime = Clock.UnscaledTime;
        return isSecond;
    }

    protected void AddInput(string value, string localizedValue)
    {
        _input.Append(value);
        _localizedInput.Append(localizedValue);
        ShowInput();
    }

    public virtual void Backspace()
    {
        if (_input.Length > 0) _input.Length--;
        if (_localizedInput.Length > 0) _localizedInput.Length--;
        _lastValue = null;
        ShowInput();
    }

    private void ShowInput()
    {
        if (Labels is { } labels) labels.UserInput = (_localizedInput.Length > 0 ? _localizedInput : _input).ToString();
    }

    private void OnOkButtonReleased() => AttemptChallenge(GetUserInput());

    private void OnResetInputButtonReleased()
    {
        if (!IsShowingResult) ClearUserInput();
    }

    // ---- Result ----

    public void AttemptChallenge(string value)
    {
        if (!IsShowingResult && !string.IsNullOrEmpty(value)) Challenge?.Attempt(value, OnChallengeResponseReceived);
    }

    private void OnChallengeResponseReceived(AgeGateChallengeResponse response)
    {
        switch (response)
        {
            case AgeGateChallengeResponse.Fail: OnChallengeFailed(); break;
            case AgeGateChallengeResponse.Success: OnChallengeSucceeded(); break;
            case AgeGateChallengeResponse.Retry: OnChallengeRetry(); break;
        }
    }

    protected virtual void OnChallengeFailed()
    {
        Result = AgeGateChallengeResult.Failed;
        DisplayMessage("AGEGATE_FAIL", SignalResult);
    }

    protected virtual void OnChallengeSucceeded()
    {
        Result = AgeGateChallengeResult.Success;
        DisplayMessage("AGEGATE_VALID", SignalResult);
    }

    protected virtual void OnChallengeRetry() => DisplayMessage("AGEGATE_TRY", InitializeChallenge);

    private void DisplayMessage(string key, Action onDone)
    {
        IsShowingResult = true;
        LockKeypad();
        if (ShowResultMessage)
        {
            ClearUserInput();
            ShowMessage(AgeGateUtilities.GetLocalizedText(key));
        }
        _waitTimer.OnDone = onDone;
        bool hasSuccessDelay = Result == AgeGateChallengeResult.Success && _successDelay >= 0;
        float defaultDelay = hasSuccessDelay ? _successDelay : _messageDelay;
        _waitTimer.Start(Challenge is { MessageDisplayDelayDuration: >= 0 and var delay } ? delay : defaultDelay);
    }

    /// <summary>Shows a message in place of the player's input.</summary>
    /// <remarks>If the age gate has no input field, the message replaces the question.</remarks>
    private void ShowMessage(string message)
    {
        if (Labels is not { } labels) return;
        if (_ui == null || _ui.HasInputField) labels.UserInput = message;
        else if (labels.Title.Length > 0) labels.Title = message;
        else if (_ui.ExitGateTitle.OrNull() is { } question) question.ShowMessage(message);
    }

    private void SignalResult() => Guard.Raise(ResultReceived, Result);
}
