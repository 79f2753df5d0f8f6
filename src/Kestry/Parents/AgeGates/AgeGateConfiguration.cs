using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.AgeGates;

/// <summary>Remote configuration of all age gates.</summary>
/// <remarks>Sets their default challenge, and other challenges for certain parts of the game.</remarks>
public sealed class AgeGateConfiguration : FilterableConfiguration
{
    public const string ConfigFilename = "AgeGate";

    private static readonly IReadOnlyList<string> s_defaultExitGateImages = ["APPLE", "CLOUD", "FLOWER", "HEART", "HOUSE", "LEAF", "AIRPLANE", "STAR", "SUN"];

    private readonly Dictionary<string, AgeGateChallengeType> _overrides = [];

    public override string Key => ConfigFilename;

    /// <summary>
    /// Gates that ask for the player's age reject answers above this age, and below <see cref="MinimumAge"/>.
    /// </summary>
    public int MaximumAge { get; private set; } = 114;
    public int MinimumAge { get; private set; }
    /// <summary>Has no effect: <see cref="AgeGateBuilder.ShowCloseButton"/> decides.</summary>
    public bool ShowCloseButton { get; private set; } = true;
    /// <summary>A typed age counts as complete if no further digit follows within this many seconds.</summary>
    public float AgeEnteredDelay { get; private set; }
    /// <summary>Whether a tap outside the gate closes it. Only used for the gate before ads.</summary>
    public bool FullScreenCloseButtonEnabled { get; private set; } = true;
    /// <summary>The default type, for gates that don't request another one.</summary>
    public AgeGateChallengeType AgeGateChallengeType { get; private set; }
    /// <summary>
    /// Whether exit gates that show an image of another app also show the logo of the ESRB, which assigns age ratings.
    /// </summary>
    public bool ShowESRBLogoInExitGate { get; private set; } = true;
    /// <summary>
    /// Names of images. An exit gate, which is shown before the player leaves the app, asks the player to tap one of
    /// them. Unknown names are ignored.
    /// </summary>
    public IReadOnlyList<string> ExitGateImages { get; private set; } = s_defaultExitGateImages;

    /// <param name="location">The part of the game that opens the gate, in upper case.</param>
    public AgeGateChallengeType GetLocationOverride(string location) =>
        _overrides.GetValueOrDefault(location, AgeGateChallengeType);

    protected override void LoadFromJsonFile(JsonFile document)
    {
        MaximumAge = document.Read("MaximumAge", 114);
        MinimumAge = document.Read("MinimumAge", 0);
        ShowCloseButton = document.Read("ShowCloseButton", true);
        AgeEnteredDelay = document.Read("AgeEnteredDelay", 0f);
        FullScreenCloseButtonEnabled = document.Read("FullScreenCloseButtonEnabled", true);
        // The configuration must not set types that only code can request, such as Age. GetChallengeType replaces them
        // with the default type.
        AgeGateChallengeType = AgeGate.GetChallengeType(document.Read("DefaultAgeGateChallengeType", AgeGateChallengeType.Default).ToString());
        ShowESRBLogoInExitGate = document.Read("ShowESRBLogoInExitGate", true);
        var images = document.Values["ExitGateImages"] as ArrayList;
        bool areNames = images is not null && images.Cast<object?>().All(static name => name is string);
        ExitGateImages = areNames ? [.. images!.Cast<string>()] : s_defaultExitGateImages;
        if (document.Values["AgeGateOverrides"] is ArrayList overrides) ReadOverrides(overrides);
    }

    /// <summary>Reads which parts of the game have their own type of age gate challenge.</summary>
    /// <remarks>If a part is listed several times, the last entry is used.</remarks>
    private void ReadOverrides(ArrayList overrides)
    {
        _overrides.Clear();
        foreach (var element in overrides)
        {
            var table = element as Hashtable ?? [];
            if (table.GetValue<string>("Location") is not { } location)
                Log.WarnOnce("Attempting to override Age Gate without a location");
            else if (table.GetValue<string>("OverrideChallengeType") is not { } type)
                Log.WarnOnce("Attempting to override Age Gate without an overriden Challenge Type");
            else
                _overrides[location.ToUpperInvariant()] = AgeGate.GetChallengeType(type);
        }
    }
}

/// <summary>
/// Loads the remote configuration of age gates before the first scene is loaded, and raises an event when it changes.
/// </summary>
public static class AgeGateInitializer
{
    static AgeGateInitializer() => Statics.Resetting += static () =>
    {
        Configuration = null;
        ConfigurationUpdated = null;
    };

    public static AgeGateConfiguration? Configuration { get; private set; }
    public static event Action<AgeGateConfiguration?>? ConfigurationUpdated;

    public static void OnApplicationLaunch()
    {
        Configuration = Load<AgeGateConfiguration>("DynamicConfigs/AgeGate");
        Configuration.Updated += static updated => Guard.Raise(ConfigurationUpdated, updated as AgeGateConfiguration);
    }

    /// <summary>
    /// Loads the settings at this path, or creates default ones, and applies the remote configuration.
    /// </summary>
    public static T Load<T>(string overrideResourcePath) where T : DynamicConfiguration =>
        UI.KUIInitializer.Load<T>(overrideResourcePath);
}
