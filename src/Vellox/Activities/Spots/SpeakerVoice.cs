using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>Lines exist in a mare's voice and in a stallion's, and tell by their names in whose.</summary>
internal static class SpeakerVoice
{
    public const string Mare = "_MARE", Stallion = "_STAL";
    /// <summary>What the lines of a scene are called that depend on who speaks, and of what.</summary>
    public const string Intro = "Treasure Intro", Outro = "Treasure Outro";

    public static string MarkOf(ActivityMissionNPCSpot? spot) => spot?.NpcReference?.Object.Get<TrotlingProxy>() is { IsStallion: true } ? Stallion : Mare;

    /// <param name="name">Of the mare's line.</param>
    public static string LineOf(ActivityMissionNPCSpot? spot, string name) => name.Replace(Mare, MarkOf(spot));
}
