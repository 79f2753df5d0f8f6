using System.Globalization;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Timing;

namespace Kestry.AgeGates;

/// <summary>The outcome of one answer. After <c>Retry</c>, the gate shows a new question.</summary>
public enum AgeGateChallengeResponse { None, Fail, Success, Retry }

/// <summary>A challenge whose answer can be shown to testers.</summary>
public interface IAnswerableChallenge
{
    string Answer { get; }
}

/// <summary>Creates questions and checks the answers. A new challenge already has its first question.</summary>
public abstract class AgeGateChallenge
{
    /// <summary>
    /// If <see cref="MessageDisplayDelayDuration"/> has this value, the age gate determines how long the result of an
    /// answer is shown.
    /// </summary>
    protected const float DefaultDelay = -1;

    private readonly DurationTracker _attemptDuration = new();

    protected AgeGateChallenge(string gateType)
    {
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.GateType, gateType);
        _attemptDuration.Begin();
    }

    /// <summary>Number of answers that have been checked.</summary>
    public int AttemptsCount { get; protected set; }
    public int FailedAttemptsCount { get; private set; }
    /// <summary>Number of wrong answers after which the player has failed the age gate.</summary>
    public virtual int MaxRetryCount { get; set; } = 2;

    // The texts of the question that the age gate asks. Empty ones are hidden.
    public string Prompt { get; protected set; } = "";
    public string Title { get; protected set; } = "";
    public string TopTitle { get; protected set; } = "";
    public string MiddleTitle { get; protected set; } = "";

    /// <summary>How long the result of an answer is shown, in seconds.</summary>
    /// <remarks>If negative, the age gate uses its own duration.</remarks>
    public float MessageDisplayDelayDuration { get; protected set; } = DefaultDelay;

    public virtual bool EnableResetInputButton => false;
    public virtual bool EnableOkButton => false;
    /// <summary>Whether the input is checked after each key.</summary>
    /// <remarks>Otherwise it is only checked when the player confirms it.</remarks>
    public virtual bool ChallengeOnButtonPress => true;
    /// <summary>-1 for no limit.</summary>
    public virtual int MaxInputLength => -1;
    /// <summary>
    /// False if no right answer begins with the same digit twice. The age gate then understands players who
    /// double-click every key.
    /// </summary>
    internal virtual bool CanBeginWithDoubleDigit => true;
    /// <summary>True if random taps would soon hit the right answer.</summary>
    /// <remarks>Each wrong answer then causes a <see cref="GuessingPause"/>.</remarks>
    public virtual bool IsGuessable => false;

    /// <summary>Creates a new question.</summary>
    public abstract void Reset();
    public abstract bool IsValidResponse(string input);
    /// <summary>Called when the keypad is locked.</summary>
    /// <remarks>Dims those parts of the question that are not dimmed together with the keypad.</remarks>
    public virtual void Dim() { }

    public virtual void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        AttemptsCount++;
        var response = AgeGateChallengeResponse.Success;
        if (!IsValidResponse(value))
        {
            FailedAttemptsCount++;
            bool canRetry = FailedAttemptsCount < MaxRetryCount;
            response = canRetry ? AgeGateChallengeResponse.Retry : AgeGateChallengeResponse.Fail;
        }
        if (IsGuessable) GuessingPause.CountAnswer(response == AgeGateChallengeResponse.Success);
        LogAttemptGateTelemetry(response);
        Guard.Raise(callback, response);
    }

    private void LogAttemptGateTelemetry(AgeGateChallengeResponse response)
    {
        bool canRetry = response == AgeGateChallengeResponse.Retry;
        double seconds = canRetry ? _attemptDuration.CurrentTimeElapsed() : _attemptDuration.End();
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Duration, seconds.ToString(CultureInfo.InvariantCulture));
        var attempts = AttemptsCount.ToString(CultureInfo.InvariantCulture);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempts, attempts);
        var result = response == AgeGateChallengeResponse.Success ? "Succeed" : "Failed";
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AttemptResult, result);
        AgeGateTelemetry.AttemptAgeGate([]);
    }

    /// <summary>
    /// Moves an object with all its children to another layer, for example to draw an age gate over another view.
    /// </summary>
    public static void ChangeLayers(Transform transform, string layerName)
    {
        int layer = Layers.Find(layerName);
        if (layer < 0)
        {
            Log.Error($"\"{layerName}\" can't be found at the correct position in your list of layers. Please add it at position 31.");
            return;
        }
        Change(transform);
        if (transform.Object.Get<Canvas>() is not { } canvas) return;
        // Use the topmost camera that draws the canvas on its new layer. With another camera, the canvas could be
        // hidden, or receive no touches.
        var visibleCamera = Camera.All.LastOrDefault(camera => camera.CullingMask.Has(canvas.Object.Layer));
        if (visibleCamera is not null) canvas.Camera = visibleCamera;

        void Change(Transform changed)
        {
            changed.Object.Layer = layer;
            foreach (var child in changed.Children) Change(child);
        }
    }
}

public static class AgeGateUtilities
{
    /// <summary>Returns the text for a key. The key is converted to upper case, as in the string tables.</summary>
    public static string? GetLocalizedText(string key, string? defaultValue)
    {
        var localization = CoreServices.Get<ILocalizationService>();
        return localization is null ? defaultValue : localization.GetText(key.ToUpperInvariant(), defaultValue);
    }

    /// <summary>Returns the key itself if there is no text for it.</summary>
    internal static string GetLocalizedText(string key) => GetLocalizedText(key, key) ?? key;
}
