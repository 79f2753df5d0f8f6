using System.Text;
using Kestry.Saving;
using Kestry.Utilities;

namespace Kestry.AgeGates;

/// <summary>
/// Runs the question at the door: asks, collects what is typed or tapped, shows the verdict for a moment, and then asks anew or reports how it
/// ended. Whoever opened it closes it.
/// </summary>
public partial class AgeGate : Component
{
    private static UserInfo? s_userInfo;

    [Authored] private AgeGateChallengeType _challengeType = AgeGateChallengeType.Sequence;
    [Authored] private float _messageDelay = 1;              // in seconds
    /// <summary>Whoever is right wants to go on. Below 0 as long as any other message.</summary>
    [Authored] private float _successDelay = -1;
    [Authored] private AgeGateViewUi? _ui = null;

    private readonly Timer _waitTimer = new(useUnscaledTime: true);
    private readonly StringBuilder _input = new(), _localizedInput = new();

    static AgeGate() => Statics.Resetting += static () => s_userInfo = null;

    /// <summary>Once for each gate, when the last verdict has been seen.</summary>
    public event Action<AgeGateChallengeResult>? ResultReceived;

    /// <summary>The player's age, shared by all gates.</summary>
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

    /// <summary>Cancelled until there is a verdict.</summary>
    public AgeGateChallengeResult Result { get; private set; } = AgeGateChallengeResult.Cancelled;
    /// <summary>Also for a question that is asked already.</summary>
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
    public int MaxRetryCount { get => GetMaxRetryCount(); set => SetMaxRetryCount(value); }
    protected AgeGateConfiguration? Configuration { get; private set; }

    /// <summary>A verdict is shown, and until there is a new question nothing counts, whatever ten fingers do.</summary>
    protected bool IsShowingResult { get; private set; }

    public int GetMaxRetryCount() => Challenge?.MaxRetryCount ?? 0;

    public void SetMaxRetryCount(int count)
    {
        if (Challenge is not null) Challenge.MaxRetryCount = count;
    }

    // ---- Life ----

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

    private void OnConfigurationUpdated(AgeGateConfiguration? configuration) => Configuration = configuration ?? Configuration;

    /// <summary>With the sheet that it is drawn on.</summary>
    private void ChangeLayer(string layer)
    {
        if (_ui != null) AgeGateChallenge.ChangeLayers(_ui.Object.InParents<Canvas>()?.Root.Transform ?? _ui.Transform, layer);
    }

    // ---- What is typed and tapped ----

    public string GetUserInput() => _input.ToString();
    /// <summary>As it is shown.</summary>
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
        if (Labels is { } labels) labels.UserInput = "";
    }

    protected virtual void OnButtonReleased(string value, string localizedValue)
    {
        if (IsShowingResult || string.IsNullOrEmpty(value) || Challenge is { MaxInputLength: >= 0 and var longest } && _input.Length >= longest) return;
        AddInput(value, localizedValue);
        if (Challenge is { ChallengeOnButtonPress: true }) AttemptChallenge(GetUserInput());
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

    // ---- The verdict ----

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

    private void DisplayMessage(string key, Action then)
    {
        IsShowingResult = true;
        LockKeypad();
        if (ShowResultMessage)
        {
            ClearUserInput();
            Say(AgeGateUtilities.GetLocalizedText(key));
        }
        _waitTimer.OnDone = then;
        float usual = Result == AgeGateChallengeResult.Success && _successDelay >= 0 ? _successDelay : _messageDelay;
        _waitTimer.Start(Challenge is { MessageDisplayDelayDuration: >= 0 and var delay } ? delay : usual);
    }

    /// <summary>Where nothing is typed, the verdict takes the place of the question.</summary>
    private void Say(string verdict)
    {
        if (Labels is not { } labels) return;
        if (_ui == null || _ui.HasInputField) labels.UserInput = verdict;
        else if (labels.Title.Length > 0) labels.Title = verdict;
    }

    private void SignalResult() => Guard.Raise(ResultReceived, Result);
}
