using System.Globalization;
using Kestry.Core;
using Kestry.Localization;
using Kestry.Timing;

namespace Kestry.AgeGates;

/// <summary>What comes of one answer.</summary>
public enum AgeGateChallengeResponse { None, Fail, Success, Retry }

/// <summary>A question whose answer can be shown to those who test the game.</summary>
public interface IAnswerableChallenge
{
    string Answer { get; }
}

/// <summary>One question and the judgement of its answers. It is ready to be asked as soon as it is made.</summary>
public abstract class AgeGateChallenge
{
    /// <summary>How long a verdict is shown where the gate decides that.</summary>
    protected const float DefaultDelay = -1;

    private readonly DurationTracker _attemptDuration = new();

    protected AgeGateChallenge(string gateType)
    {
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.GateType, gateType);
        _attemptDuration.Begin();
    }

    /// <summary>All answers that were judged.</summary>
    public int AttemptsCount { get; protected set; }
    public int FailedAttemptsCount { get; private set; }
    /// <summary>The wrong answer with this number is the last one.</summary>
    public virtual int MaxRetryCount { get; set; } = 2;

    // What is asked; an empty line is not shown.
    public string Prompt { get; protected set; } = "";
    public string Title { get; protected set; } = "";
    public string TopTitle { get; protected set; } = "";
    public string MiddleTitle { get; protected set; } = "";

    /// <summary>In seconds; below 0 the gate's own.</summary>
    public float MessageDisplayDelayDuration { get; protected set; } = DefaultDelay;

    public virtual bool EnableResetInputButton => false;
    public virtual bool EnableOkButton => false;
    /// <summary>Each key leads to an attempt; otherwise only the button that confirms does.</summary>
    public virtual bool ChallengeOnButtonPress => true;
    /// <summary>-1 for any length.</summary>
    public virtual int MaxInputLength => -1;

    /// <summary>Asks something new.</summary>
    public abstract void Reset();
    public abstract bool IsValidResponse(string input);

    public virtual void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        AttemptsCount++;
        var verdict = AgeGateChallengeResponse.Success;
        if (!IsValidResponse(value)) verdict = ++FailedAttemptsCount < MaxRetryCount ? AgeGateChallengeResponse.Retry : AgeGateChallengeResponse.Fail;
        LogAttemptGateTelemetry(verdict);
        Guard.Raise(callback, verdict);
    }

    private void LogAttemptGateTelemetry(AgeGateChallengeResponse verdict)
    {
        double seconds = verdict == AgeGateChallengeResponse.Retry ? _attemptDuration.CurrentTimeElapsed() : _attemptDuration.End();
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Duration, seconds.ToString(CultureInfo.InvariantCulture));
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempts, AttemptsCount.ToString(CultureInfo.InvariantCulture));
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.AttemptResult, verdict == AgeGateChallengeResponse.Success ? "Succeed" : "Failed");
        AgeGateTelemetry.AttemptAgeGate([]);
    }

    /// <summary>What is drawn elsewhere, such as over another screen, has a layer of its own.</summary>
    public static void ChangeLayers(Transform transform, string layerName)
    {
        int layer = Layers.Find(layerName);
        if (layer < 0)
        {
            Log.Error($"\"{layerName}\" can't be found at the correct position in your list of layers. Please add it at position 31.");
            return;
        }
        Change(transform);
        // Its own camera may be off, or lie below the one that sees this layer: so fingers come through that, too.
        if (transform.Object.Get<Canvas>() is { } sheet && Camera.All.LastOrDefault(camera => camera.CullingMask.Has(sheet.Object.Layer)) is { } eye) sheet.Camera = eye;

        void Change(Transform changed)
        {
            changed.Object.Layer = layer;
            foreach (var child in changed.Children) Change(child);
        }
    }
}

public static class AgeGateUtilities
{
    /// <summary>The tables have their keys in upper case.</summary>
    public static string? GetLocalizedText(string key, string? defaultValue) =>
        CoreServices.Get<ILocalizationService>() is { } service ? service.GetText(key.ToUpperInvariant(), defaultValue) : defaultValue;

    /// <summary>A text that is missing shows its key.</summary>
    internal static string GetLocalizedText(string key) => GetLocalizedText(key, key) ?? key;
}
