namespace Kestry.AgeGates;

/// <summary>Asks those who make the game for the code that it was started with. Without one nothing is right, and nothing wrong.</summary>
public sealed class AccessCodeChallenge : AgeGateChallenge, IAnswerableChallenge
{
    public string Answer { get; private set; } = "";

    public AccessCodeChallenge() : base("AccessCode") => Reset();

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
