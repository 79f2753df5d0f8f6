using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.AgeGates;

/// <summary>What the operators can change about the question at the door.</summary>
public sealed class AgeGateConfiguration : FilterableConfiguration
{
    public const string ConfigFilename = "AgeGate";

    private static readonly IReadOnlyList<string> s_defaultExitGateImages = ["APPLE", "CLOUD", "FLOWER", "HEART", "HOUSE", "LEAF", "AIRPLANE", "STAR", "SUN"];

    private readonly Dictionary<string, AgeGateChallengeType> _overrides = [];

    public override string Key => ConfigFilename;

    public int MaximumAge { get; private set; } = 114;
    public int MinimumAge { get; private set; }
    public bool ShowCloseButton { get; private set; } = true;
    /// <summary>In seconds, until a typed age counts as complete.</summary>
    public float AgeEnteredDelay { get; private set; }
    public bool FullScreenCloseButtonEnabled { get; private set; } = true;
    /// <summary>What is asked where nobody says otherwise.</summary>
    public AgeGateChallengeType AgeGateChallengeType { get; private set; }
    public bool ShowESRBLogoInExitGate { get; private set; } = true;
    /// <summary>What may be asked for on a shirt. Names that no picture has are passed over.</summary>
    public IReadOnlyList<string> ExitGateImages { get; private set; } = s_defaultExitGateImages;

    /// <param name="location">In upper case.</param>
    public AgeGateChallengeType GetLocationOverride(string location) => _overrides.GetValueOrDefault(location, AgeGateChallengeType);

    protected override void LoadFromJsonFile(JsonFile document)
    {
        MaximumAge = document.Read("MaximumAge", 114);
        MinimumAge = document.Read("MinimumAge", 0);
        ShowCloseButton = document.Read("ShowCloseButton", true);
        AgeEnteredDelay = document.Read("AgeEnteredDelay", 0f);
        FullScreenCloseButtonEnabled = document.Read("FullScreenCloseButtonEnabled", true);
        // Some questions are asked by code only.
        AgeGateChallengeType = AgeGate.GetChallengeType(document.Read("DefaultAgeGateChallengeType", AgeGateChallengeType.Default).ToString());
        ShowESRBLogoInExitGate = document.Read("ShowESRBLogoInExitGate", true);
        ExitGateImages = document.Values["ExitGateImages"] is ArrayList images && images.Cast<object?>().All(static name => name is string) ? [.. images.Cast<string>()] : s_defaultExitGateImages;
        if (document.Values["AgeGateOverrides"] is ArrayList overrides) TakeOverrides(overrides);
    }

    /// <summary>Of two for the same place the last one counts.</summary>
    private void TakeOverrides(ArrayList overrides)
    {
        _overrides.Clear();
        foreach (var element in overrides)
        {
            var given = element as Hashtable ?? [];
            if (given.GetValue<string>("Location") is not { } location) Log.WarnOnce("Attempting to override Age Gate without a location");
            else if (given.GetValue<string>("OverrideChallengeType") is not { } type) Log.WarnOnce("Attempting to override Age Gate without an overriden Challenge Type");
            else _overrides[location.ToUpperInvariant()] = AgeGate.GetChallengeType(type);
        }
    }
}

/// <summary>Loads the configuration before the first scene, and tells all gates of its changes.</summary>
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

    /// <summary>The settings at the path, or the usual ones, with their document read.</summary>
    public static T Load<T>(string overrideResourcePath) where T : DynamicConfiguration => UI.KUIInitializer.Load<T>(overrideResourcePath);
}
