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

    /// <remarks>A lesson that is still to come says nothing: on another device of this player it may be over.</remarks>
    public void Write(SaveManager saveManager)
    {
        ArgumentNullException.ThrowIfNull(saveManager);
        Write(saveManager, FtuxSaveKeys.AdventureFtuxCompleted, IsAdventureFtuxCompleted);
        Write(saveManager, FtuxSaveKeys.DollhouseFtuxCompleted, IsDollhouseFtuxCompleted);
    }

    private static void Write(SaveManager saveManager, string key, bool isCompleted)
    {
        if (isCompleted || saveManager.ContainsKey(key)) saveManager.Save(key, isCompleted);
    }
}
