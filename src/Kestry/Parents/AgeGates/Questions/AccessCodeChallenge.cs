namespace Kestry.AgeGates;

/// <summary>Asks developers for the access code that was set when the program was started.</summary>
/// <remarks>If none was set, all input is ignored.</remarks>
public sealed class AccessCodeChallenge : AgeGateChallenge, IAnswerableChallenge
{
    public AccessCodeChallenge() : base("AccessCode") => Reset();

    public string Answer { get; private set; } = "";

    public override void Reset()
    {
        Answer = AccessCodeAgeGate.Instance is { } gate ? gate.AccessCode : "";
        AttemptsCount = 1;
        MaxRetryCount = 0;
        Title = "Please Enter Access Code";
    }

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length == Answer.Length) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input) => input == Answer;
}
