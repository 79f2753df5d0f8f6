using System.Globalization;
using Kestry.Analytics;
using Kestry.Flow;
using Kestry.Saving;
using Kestry.TouchInput;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>The view of an age gate. Its result is reported exactly once, no matter how the view is closed.</summary>
/// <remarks>
/// The open view changes the game's multi-touch setting and random state. Both are restored before the result is
/// reported.
/// </remarks>
public class AgeGateView : KUIView
{
    private const string SuccessAction = "SUCCESS", CloseAction = "CLOSE";
    private const string SuccessesKey = "AGE_GATE_SUCCESSES_", SuccessProperty = "{0}_AgeGateSuccess";

    [Authored] private AgeGate? _ageGate = null;

    private Action? _opened;
    private Action<AgeGateChallengeResult>? _closed;
    private object? _parameter;
    private string _firingLocation = "";
    private bool _multiTouch, _hasGameState, _isLoaded, _hasEnded, _hasResult;
    private object? _randomState;

    protected AgeGate? AgeGate { get => _ageGate; set => _ageGate = value; }
    protected IAgeGateViewUi? UI { get; private set; }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        _hasGameState = true;
        BackupRandomState();
        ReseedRandom();
        BuildGate();
        if (_ageGate != null) _ageGate.Enabled = false;      // disabled until ApplyParameters has chosen the challenge
        base.OnWake();
        UI = Object.InChildren<IAgeGateViewUi>(inactive: true);
        _multiTouch = Input.MultiTouch;
        Input.MultiTouch = false;
        TouchManager.Instance.CancelAllTouches();
    }

    /// <summary>Override this to create the parts that the view's scene doesn't contain.</summary>
    protected virtual void BuildGate() { }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        _isLoaded = true;
        ApplyParameters(parameters ?? []);
        var location = _firingLocation.Length > 0 ? _firingLocation + "." : "";
        var eventName = $"{location}AgeGate.{_ageGate?.CurrentChallengeType}.Open";
        KestryTelemetry.LogEvent(eventName, null, ignoreWhitelist: true);
        RegisterDelegates();
        // The back button must close this gate, and not a view below it.
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.CaptureBackButton(this);
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        base.OpenView(parameters);
        Guard.Raise(_opened);
    }

    /// <summary>
    /// Closes without a transition, so that code that receives the result of the age gate can open the next view
    /// immediately.
    /// </summary>
    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        base.CloseView(parameters);
        End(_ageGate != null ? _ageGate.Result : AgeGateChallengeResult.Cancelled);
    }

    /// <summary>
    /// Restores the game's multi-touch setting and random state immediately, because the view below may continue the
    /// game in the same frame.
    /// </summary>
    protected override void OnViewClosed()
    {
        RestoreGameState();
        base.OnViewClosed();
    }

    /// <summary>If the age gate was solved or failed while another view covered it, closes it now.</summary>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        if (_hasResult) CloseWithResult();
    }

    /// <summary>
    /// Reports the age gate as cancelled if <see cref="FlowManager"/> has replaced this view without closing it first.
    /// </summary>
    protected override void OnDestroyed()
    {
        End(AgeGateChallengeResult.Cancelled);
        base.OnDestroyed();
    }

    private void End(AgeGateChallengeResult result)
    {
        RestoreGameState();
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
            // Counts all answers, despite its name.
            ["failedAttempts"] = (_ageGate?.Challenge?.AttemptsCount ?? 0).ToString(CultureInfo.InvariantCulture)
        });
        Guard.Raise(_closed, result);
    }

    // ---- Parameters ----

    private void ApplyParameters(Dictionary<string, object?> parameters)
    {
        _opened = parameters.GetValueOrDefault(AgeGateParameters.OpenedAction) as Action;
        _closed = parameters.GetValueOrDefault(AgeGateParameters.ClosedAction) as Action<AgeGateChallengeResult>;
        _parameter = parameters.GetValueOrDefault(AgeGateParameters.Parameter);
        ApplyFlag(AgeGateParameters.ShowChallengeMessage, SetChallengeMessageActive);
        ApplyFlag(AgeGateParameters.ShowCloseButton, SetCloseButtonActive);
        ApplyFlag(AgeGateParameters.FullScreenCloseButton, SetFullScreenCloseButtonEnabled);
        ApplyFlag(AgeGateParameters.ShowNoteMessage, SetNoteMessageActive);
        ApplyFlag(AgeGateParameters.ShowTitle, SetShowTitle);
        var firingLocation = parameters.GetValueOrDefault(AgeGateParameters.FiringLocation) as string ?? "";
        _firingLocation = firingLocation.ToUpperInvariant();
        if (_ageGate == null) return;

        ApplyFlag(AgeGateParameters.SaveBirthYear, isSaved => _ageGate.SaveBirthYear = isSaved);
        ApplyFlag(AgeGateParameters.ShowResultMessage, isShown => _ageGate.ShowResultMessage = isShown);
        if (parameters.TryGetValue(AgeGateParameters.ChallengeParameters, out var challengeParameters))
            _ageGate.ChallengeParameters = challengeParameters as Dictionary<string, object?>;
        if (_ageGate.Labels is { } labels)
        {
            var note = parameters.GetValueOrDefault(AgeGateParameters.NoteMessage) as string ?? "AGEGATE_LEAVING_APP";
            labels.BottomTitle = AgeGateUtilities.GetLocalizedText(note);
        }

        // Use the type of challenge that the caller requests, or else the one that is configured for the part of the
        // game that has opened the gate.
        var type = ParseChallengeType(parameters.GetValueOrDefault(AgeGateParameters.ChallengeType));
        if (type != AgeGateChallengeType.Default) SetChallengeType(type);
        else if (_firingLocation.Length > 0) _ageGate.CheckOverrideLocation(_firingLocation);
        _ageGate.ChooseChallenge();
        _ageGate.Enabled = true;
        // Set the number of attempts last, because each new challenge resets it.
        if (parameters.GetValueOrDefault(AgeGateParameters.MaxAttempts) is int attempts and > 0)
            _ageGate.MaxRetryCount = attempts;

        void ApplyFlag(string key, Action<bool> set)
        {
            if (parameters.GetValueOrDefault(key) is bool isOn) set(isOn);
        }
    }

    /// <summary>Accepts the name of a type, its number, or the type itself.</summary>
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

    // ---- Result ----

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
        CloseWithResult();
    }

    private void CloseWithResult()
    {
        var result = _ageGate!.Result;
        var action = result == AgeGateChallengeResult.Success ? SuccessAction : CloseAction;
        TriggerFlowAction(action, new()
        {
            [AgeGateParameters.Parameter] = _parameter,
            [AgeGateParameters.Result] = result
        });
    }

    public static void TriggerFlowAction(string? action, Dictionary<string, object?>? parameters) =>
        AgeGateBuilder.TriggerFlowAction(action, parameters);

    private void CountSuccess()
    {
        if (_firingLocation.Length == 0) return;
        var key = SuccessesKey + _firingLocation;
        int count = SaveManager.Instance.Load(key, 0) + 1;
        SaveManager.Instance.Save(key, count, allowICloud: true);
        var property = string.Format(null, SuccessProperty, _firingLocation);
        KestryTelemetry.SetUserProperty(property, count.ToString(CultureInfo.InvariantCulture));
    }

    // ---- State of the game below ----

    private void BackupRandomState() => _randomState = Dice.State;
    private static void ReseedRandom() => Dice.Seed((int)Clock.UtcNow.ToLocalTime().Ticks);
    private void RestoreRandomState() => Dice.State = _randomState!;

    private void RestoreGameState()
    {
        if (!_hasGameState) return;
        _hasGameState = false;
        RestoreRandomState();
        Input.MultiTouch = _multiTouch;
    }
}
