using Kestry.Saving;

namespace Kestry.Vellox.Ftux;

public static class FtuxSaveKeys
{
    public const string AdventureFtuxCompleted = "FtuxCompleted", DollhouseFtuxCompleted = "FtuxDollhouseCompleted";
}

/// <summary>Which of the two lessons a child has had.</summary>
public sealed class FtuxSaveData
{
    // Who played before there were lessons has no need of them.
    private const string FirstGift = "Reward.ShimmerReward1.IsClaimed", FurnishedRoom = "DollhouseProps_CrystalLumenhall";

    public bool IsAdventureFtuxCompleted { get; set; }
    public bool IsDollhouseFtuxCompleted { get; set; }

    public static FtuxSaveData Read(SaveManager saveManager)
    {
        ArgumentNullException.ThrowIfNull(saveManager);
        return new()
        {
            IsAdventureFtuxCompleted = saveManager.Load(saveManager.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted) ? FtuxSaveKeys.AdventureFtuxCompleted : FirstGift, false),
            IsDollhouseFtuxCompleted = saveManager.Load(FtuxSaveKeys.DollhouseFtuxCompleted, false) || saveManager.ContainsKey(FurnishedRoom)
        };
    }

    public void Write(SaveManager saveManager)
    {
        ArgumentNullException.ThrowIfNull(saveManager);
        saveManager.Save(FtuxSaveKeys.AdventureFtuxCompleted, IsAdventureFtuxCompleted);
        saveManager.Save(FtuxSaveKeys.DollhouseFtuxCompleted, IsDollhouseFtuxCompleted);
    }
}
