using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.AgeGates;

/// <summary>
/// Lets those in who make the game. The code is given to the program when it is started, so it stands in no file; without one nobody gets in.
/// </summary>
[ResourcePath(Path)]
public sealed class AccessCodeAgeGate : ScriptableSingleton<AccessCodeAgeGate>
{
    public const int CodeLength = 5;
    private const string Path = "Security/AccessCodeAgeGate";

    public string AccessCode { get; private set; } = "";

    /// <summary>Five digits. Whatever else it is, is not written down, and false.</summary>
    public static bool SetAccessCode(string code)
    {
        if (code.Length != CodeLength || !code.All(char.IsAsciiDigit))
        {
            Log.Warning($"an access code has {CodeLength} digits; this one opens nothing");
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

    /// <summary>Calls back after the right code only.</summary>
    public static void Show(Action callback)
    {
        var gate = new AgeGateBuilder { ChallengeType = AgeGateChallengeType.AccessCode, ShowLeavingAgeGate = false, MaxAttempts = 1 };
        gate.Succeeded += callback;
        gate.ShowAgeGate();
    }
}
