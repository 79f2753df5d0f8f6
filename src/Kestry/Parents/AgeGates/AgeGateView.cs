using System.Globalization;
using Kestry.Analytics;
using Kestry.Flow;
using Kestry.Saving;
using Kestry.TouchInput;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// The screen of the gate. While it is open the game below is left as it is: its random numbers and fingers are given back before anybody hears how
/// it ended. That everybody hears once, however the screen goes.
/// </summary>
public class AgeGateView : KUIView
{
    private const string SuccessAction = "SUCCESS", CloseAction = "CLOSE";
    private const string SuccessesKey = "AGE_GATE_SUCCESSES_", SuccessProperty = "{0}_AgeGateSuccess";

    [Authored] private AgeGate? _ageGate = null;

    private Action? _opened;
    private Action<AgeGateChallengeResult>? _closed;
    private object? _parameter;
    private string _firingLocation = "";
    private bool _multiTouch, _isKeepingGame, _isLoaded, _hasEnded, _hasResult;
    private object? _randomState;

    protected AgeGate? AgeGate { get => _ageGate; set => _ageGate = value; }
    protected IAgeGateViewUi? UI { get; private set; }

    // ---- Life ----

    protected override void OnWake()
    {
        _isKeepingGame = true;
        BackupRandomState();
        ReseedRandom();
        BuildGate();
        if (_ageGate != null) _ageGate.Enabled = false;      // it would begin with the usual question
        base.OnWake();
        UI = Object.InChildren<IAgeGateViewUi>(inactive: true);
        _multiTouch = Input.MultiTouch;
        Input.MultiTouch = false;
        TouchManager.Instance.CancelAllTouches();
    }

    /// <summary>For screens that do not bring all parts with them.</summary>
    protected virtual void BuildGate() { }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        _isLoaded = true;
        Take(parameters ?? []);
        KestryTelemetry.LogEvent($"{(_firingLocation.Length > 0 ? _firingLocation + "." : "")}AgeGate.{_ageGate?.CurrentChallengeType}.Open", null, ignoreWhitelist: true);
        RegisterDelegates();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.CaptureBackButton(this);              // it closes the question now, and not what the screen below has open
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        base.OpenView(parameters);
        Guard.Raise(_opened);
    }

    /// <summary>It closes without a transition: whoever hears how it ended can open the next screen at once.</summary>
    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        base.CloseView(parameters);
        End(_ageGate != null ? _ageGate.Result : AgeGateChallengeResult.Cancelled);
    }

    /// <summary>The game below may be awake again within this step.</summary>
    protected override void OnViewClosed()
    {
        ReturnGame();
        base.OnViewClosed();
    }

    /// <summary>Something lay over it when the verdict had been seen.</summary>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        if (_hasResult) Leave();
    }

    /// <summary>Another screen may have taken its place without asking it.</summary>
    protected override void OnDestroyed()
    {
        End(AgeGateChallengeResult.Cancelled);
        base.OnDestroyed();
    }

    private void End(AgeGateChallengeResult result)
    {
        ReturnGame();
        if (_hasEnded || !_isLoaded) return;
        _hasEnded = true;
        UnregisterDelegates();
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.ReleaseBackButton(this);
        if (result == AgeGateChallengeResult.Success) CountSuccess();
        KestryTelemetry.LogEvent("AgeGate", new()
        {
            ["result"] = result.ToString(),
            ["type"] = $"{_ageGate?.CurrentChallengeType}",
            ["location"] = _firingLocation.Length > 0 ? _firingLocation : FromViewKey,
            ["failedAttempts"] = (_ageGate?.Challenge?.AttemptsCount ?? 0).ToString(CultureInfo.InvariantCulture)
        });
        Guard.Raise(_closed, result);
    }

    // ---- What it is told ----

    private void Take(Dictionary<string, object?> given)
    {
        _opened = given.GetValueOrDefault(AgeGateParameters.OpenedAction) as Action;
        _closed = given.GetValueOrDefault(AgeGateParameters.ClosedAction) as Action<AgeGateChallengeResult>;
        _parameter = given.GetValueOrDefault(AgeGateParameters.Parameter);
        Switch(AgeGateParameters.ShowChallengeMessage, SetChallengeMessageActive);
        Switch(AgeGateParameters.ShowCloseButton, SetCloseButtonActive);
        Switch(AgeGateParameters.FullScreenCloseButton, SetFullScreenCloseButtonEnabled);
        Switch(AgeGateParameters.ShowNoteMessage, SetNoteMessageActive);
        Switch(AgeGateParameters.ShowTitle, SetShowTitle);
        _firingLocation = (given.GetValueOrDefault(AgeGateParameters.FiringLocation) as string ?? "").ToUpperInvariant();
        if (_ageGate == null) return;

        Switch(AgeGateParameters.SaveBirthYear, isSaved => _ageGate.SaveBirthYear = isSaved);
        Switch(AgeGateParameters.ShowResultMessage, isShown => _ageGate.ShowResultMessage = isShown);
        if (given.TryGetValue(AgeGateParameters.ChallengeParameters, out var more)) _ageGate.ChallengeParameters = more as Dictionary<string, object?>;
        if (_ageGate.Labels is { } labels) labels.BottomTitle = AgeGateUtilities.GetLocalizedText(given.GetValueOrDefault(AgeGateParameters.NoteMessage) as string ?? "AGEGATE_LEAVING_APP");

        // The wish of whoever asks comes before that of the place, and the number of attempts belongs to the question that is asked in the end.
        var type = ParseChallengeType(given.GetValueOrDefault(AgeGateParameters.ChallengeType));
        if (type != AgeGateChallengeType.Default) SetChallengeType(type);
        else if (_firingLocation.Length > 0) _ageGate.CheckOverrideLocation(_firingLocation);
        _ageGate.ChooseChallenge();
        _ageGate.Enabled = true;
        if (given.GetValueOrDefault(AgeGateParameters.MaxAttempts) is int attempts and > 0) _ageGate.MaxRetryCount = attempts;

        void Switch(string key, Action<bool> set)
        {
            if (given.GetValueOrDefault(key) is bool isOn) set(isOn);
        }
    }

    /// <summary>A name or the type itself.</summary>
    public static AgeGateChallengeType ParseChallengeType(object? value) => value switch
    {
        string name => AgeGate.GetChallengeType(name),
        AgeGateChallengeType type => type,
        int number => (AgeGateChallengeType)number,
        _ => AgeGateChallengeType.Default
    };

    public void SetChallengeType(AgeGateChallengeType type) => _ageGate?.SetChallengeType(type);
    public void SetChallengeMessageActive(bool isActive) => UI?.ShowChallengeMessage = isActive;
    public void SetCloseButtonActive(bool isActive) => UI?.ShowCloseButton = isActive;
    public void SetFullScreenCloseButtonEnabled(bool isEnabled) => UI?.FullScreenCloseButtonEnabled = isEnabled;
    public void SetNoteMessageActive(bool isActive) => UI?.ShowLeavingAppDisclaimer = isActive;
    public void SetShowTitle(bool isShown) => UI?.ShowTitle = isShown;

    // ---- How it ends ----

    private void RegisterDelegates()
    {
        if (_ageGate != null) _ageGate.ResultReceived += OnAgeGateResultReceived;
        if (UI is { } ui) ui.CloseButtonAction += OnCloseButtonReleased;
    }

    private void UnregisterDelegates()
    {
        if (_ageGate is not null) _ageGate.ResultReceived -= OnAgeGateResultReceived;
        if (UI is { } ui) ui.CloseButtonAction -= OnCloseButtonReleased;
    }

    private void OnCloseButtonReleased() => TriggerFlowAction(CloseAction, null);

    private void OnAgeGateResultReceived(AgeGateChallengeResult result)
    {
        _hasResult = true;
        Leave();
    }

    private void Leave()
    {
        var result = _ageGate!.Result;
        TriggerFlowAction(result == AgeGateChallengeResult.Success ? SuccessAction : CloseAction, new() { [AgeGateParameters.Parameter] = _parameter, [AgeGateParameters.Result] = result });
    }

    public static void TriggerFlowAction(string? action, Dictionary<string, object?>? parameters) => AgeGateBuilder.TriggerFlowAction(action, parameters);

    private void CountSuccess()
    {
        if (_firingLocation.Length == 0) return;
        var key = SuccessesKey + _firingLocation;
        int count = SaveManager.Instance.Load(key, 0) + 1;
        SaveManager.Instance.Save(key, count, allowICloud: true);
        KestryTelemetry.SetUserProperty(string.Format(null, SuccessProperty, _firingLocation), count.ToString(CultureInfo.InvariantCulture));
    }

    // ---- The game below ----

    private void BackupRandomState() => _randomState = Dice.State;
    private static void ReseedRandom() => Dice.Seed((int)Clock.UtcNow.ToLocalTime().Ticks);
    private void RestoreRandomState() => Dice.State = _randomState!;

    private void ReturnGame()
    {
        if (!_isKeepingGame) return;
        _isKeepingGame = false;
        RestoreRandomState();
        Input.MultiTouch = _multiTouch;
    }
}
