using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities;

/// <summary>Lines exist in a mare's voice and in a stallion's, and tell by their names in whose.</summary>
internal static class SpeakerVoice
{
    public const string Mare = "_MARE", Stallion = "_STAL";
    /// <summary>What the lines of a scene are called that depend on who speaks, and of what.</summary>
    public const string Intro = "Treasure Intro", Outro = "Treasure Outro";

    public static string MarkOf(ActivityMissionNPCSpot? spot) => spot?.NpcReference?.Object.Get<TrotlingProxy>() is { IsStallion: true } ? Stallion : Mare;

    /// <summary>A line that only one of both has is said in that voice by both.</summary>
    /// <param name="name">Of the mare's line.</param>
    public static AddressableVoiceover? LineOf(ActivityMissionNPCSpot? spot, string name) => Find(name.Replace(Mare, MarkOf(spot))) ?? Find(name);

    private static AddressableVoiceover? Find(string name) => Resources.Load<AddressableVoiceover>("Voices/" + name);
}
