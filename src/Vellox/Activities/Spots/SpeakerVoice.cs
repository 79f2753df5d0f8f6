using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities;

/// <summary>Finds the voiceovers for an NPC.</summary>
/// <remarks>Each voiceover was recorded by a mare and by a stallion, and its name ends accordingly.</remarks>
internal static class SpeakerVoice
{
    public const string Mare = "_MARE", Stallion = "_STAL";
    /// <summary>Descriptions of two actions in a cutscene.</summary>
    /// <remarks>They identify the actions whose voiceovers depend on the NPC and on the item.</remarks>
    public const string Intro = "Treasure Intro", Outro = "Treasure Outro";

    public static string GetVoiceID(ActivityMissionNPCSpot? spot) =>
        spot?.NpcReference?.Object.Get<TrotlingProxy>() is { IsStallion: true } ? Stallion : Mare;

    /// <summary>
    /// Returns the voiceover in the voice of the NPC, which is a mare or a stallion. If the voiceover was not recorded
    /// for stallions, returns the one for mares.
    /// </summary>
    /// <param name="name">
    /// Name of the voiceover for mares. The name of the one for stallions is derived from it.
    /// </param>
    public static AddressableVoiceover? FindVoiceover(ActivityMissionNPCSpot? spot, string name) =>
        Find(name.Replace(Mare, GetVoiceID(spot))) ?? Find(name);

    private static AddressableVoiceover? Find(string name) => Resources.Load<AddressableVoiceover>("Voices/" + name);
}
