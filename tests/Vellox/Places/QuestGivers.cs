using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>Lists the positions where quest givers can appear.</summary>
internal static class QuestGivers
{
    public static IEnumerable<(string Name, Vector3 Spot)> In(string location)
    {
        var hunts = Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!;
        foreach (var spot in hunts) yield return ("quest giver of a treasure hunt", spot.TrotlingSpawnPosition);
        if (Resources.Load<GatherData>("Quests/Gathering/" + location) is { } gathering)
            foreach (var spot in gathering.GatherSpawnDatas!) yield return ("quest giver of a gathering", spot.TrotlingSpawnPosition);
        foreach (var start in AtTrails("Skills/Hoofprints/" + location).Concat(AtTrails("Critters/Trails/" + location))) yield return start;
    }

    public static IEnumerable<(string Name, Vector3 Spot)> AtTrails(string trails) =>
        Resources.Load<FollowPathData>(trails)!.PathSets!.Select(start => (trails, start!.StartingIndicator2));
}
