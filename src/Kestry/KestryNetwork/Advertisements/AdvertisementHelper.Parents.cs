using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Saving;

namespace Kestry.Advertisements;

// Methods that decide whether parents see a warning or an age gate before the first ad.
public static partial class AdvertisementHelper
{
    private const string BirthYearKey = "BIRTHYEAR", UnderageKey = "UNDERAGE", WarningsKey = "AdvertisementWarnings";

    /// <summary>
    /// Counts this call, and returns whether to warn parents about ads. Depending on remote configuration, only the
    /// first call or every n-th call returns true.
    /// </summary>
    public static bool ShouldShowAdvertisementWarning()
    {
        int shown = IncreaseAttempt(LocationBeingShown.Length > 0 ? LocationBeingShown : WarningsKey);
        if (!Configuration.AdvertisementWarningEnabled) return false;
        if (Configuration.AdvertisementWarningShowOnce) return shown == 1;
        int frequency = Configuration.AdvertisementWarningFrequency;
        return frequency > 0 && shown % frequency == 0;
    }

    public static AdvertisementAdConfig.eWarningViewAction GetWarningViewAction() => Configuration.WarningViewAction;
    public static bool ShouldShowMessageBox() =>
        GetWarningViewAction() == AdvertisementAdConfig.eWarningViewAction.MESSAGE_BOX;
    public static bool ShouldShowAgeGateAfterMessageBox() =>
        GetWarningViewAction() == AdvertisementAdConfig.eWarningViewAction.MESSAGE_BOX_AGE_GATE;
    public static bool ShouldShowMessageBoxAfterAgeGate() =>
        GetWarningViewAction() == AdvertisementAdConfig.eWarningViewAction.AGE_GATE_MESSAGE_BOX;
    public static bool ShouldExitOnAgeGateFailure() => Configuration.ExitOnAdvertisementAgeGateFail;
    public static bool ShouldRemoveAdvertisementOnAgeGateFail() => Configuration.RemoveAdvertisementOnAgeGateFail;
    public static int AdulthoodAge() => Configuration.AdulthoodAge;

    public static bool HasBirthYear => SaveManager.Instance.ContainsKey(BirthYearKey);

    /// <summary>
    /// True if the player is younger than <see cref="AdulthoodAge"/>, or if no birth year was entered.
    /// </summary>
    public static bool IsUnderage()
    {
        int year = UserInfo.CurrentYear;
        return year - SaveManager.Instance.Load(BirthYearKey, year) < AdulthoodAge();
    }

    public static void UpdateUnderageStatus() => SaveManager.Instance.Save(UnderageKey, IsUnderage());

    public static IReadOnlyList<string> CountriesFilteredByAction(string action) =>
        Configuration.CountriesFilteredByAction(action);

    /// <summary>Whether players of all ages have to pass the age gate in the country where the device is.</summary>
    public static bool IsAdvertisementMixedAudienceGateEnabledByCountry()
    {
        var country = DataServerClient.ClientCountryCode;
        var enabled = CountriesFilteredByAction("EnabledMixedAudienceAgeGate");
        if (enabled is { Count: > 0 }) return enabled.Contains(country);
        return !CountriesFilteredByAction("DisabledMixedAudienceAgeGate").Contains(country);
    }

    public static AgeGateChallengeType GetChallengeType() => Configuration.ChallengeType;
    public static string GetFlowAction() => GetChallengeType() == AgeGateChallengeType.CustomMixedAudienceGate ? "GO_TO_MIXED_AUDIENCE_AGE_GATE" : "GO_TO_AGE_GATE";

    /// <summary>Whether a tap outside the age gate closes it.</summary>
    public static bool FullScreenCloseButtonEnabled() =>
        AgeGateInitializer.Configuration?.FullScreenCloseButtonEnabled != false;

    /// <summary>Whether parents can turn ads off.</summary>
    /// <remarks>Remote configuration has to allow this, and all ads have to promote the publisher's own apps.</remarks>
    public static bool CanToggleAdvertisement
    {
        get
        {
            if (!HasAdServicesInRegistry() || IsUsing3rdPartySDK()) return false;
            if (!Configuration.CanToggleAdvertisement) return false;
            return GetChallengeType() != AgeGateChallengeType.Age || !IsUnderage();
        }
    }
}
