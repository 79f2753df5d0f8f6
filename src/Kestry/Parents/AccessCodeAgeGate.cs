using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.AgeGates;

/// <summary>
/// An age gate that only developers can pass. The access code is passed to the program at launch, and is not stored in
/// any file. Without a code, the gate can't be passed.
/// </summary>
[ResourcePath(Path)]
public sealed class AccessCodeAgeGate : ScriptableSingleton<AccessCodeAgeGate>
{
    public const int CodeLength = 5;
    private const string Path = "Security/AccessCodeAgeGate";

    public string AccessCode { get; private set; } = "";

    /// <summary>
    /// Sets the code. Returns false and logs a warning if it doesn't consist of five digits. The code itself is never
    /// logged.
    /// </summary>
    public static bool SetAccessCode(string code)
    {
        if (code.Length != CodeLength || !code.All(char.IsAsciiDigit))
        {
            Log.Warning($"an access code has {CodeLength} digits; this one is ignored");
            return false;
        }
        Resources.Build(Path, () =>
        {
            var gate = Resources.Create<AccessCodeAgeGate>();
            gate.AccessCode = code;
            return gate;
        });
        return true;
    }

    /// <summary>Opens the gate. The callback is only called if the player enters the correct code.</summary>
    public static void Show(Action callback)
    {
        var gate = new AgeGateBuilder
        {
            ChallengeType = AgeGateChallengeType.AccessCode,
            ShowLeavingAgeGate = false,
            MaxAttempts = 1
        };
        gate.Succeeded += callback;
        gate.ShowAgeGate();
    }
}
