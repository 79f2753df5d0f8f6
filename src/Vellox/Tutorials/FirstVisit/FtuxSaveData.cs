using Kestry.Core;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Ftux;

/// <summary>Which of the two lessons a child has had.</summary>
public sealed class FtuxSaveData
{
    public bool IsAdventureFtuxCompleted { get; set; }
    public bool IsDollhouseFtuxCompleted { get; set; }
}

public static class FtuxSaveKeys
{
    public const string AdventureFtuxCompleted = "FtuxCompleted", DollhouseFtuxCompleted = "FtuxDollhouseCompleted";
    /// <summary>How far the room's lesson has come while it is not over.</summary>
    public const string DollhouseFtuxReached = "FtuxDollhouseReached";
}

public sealed class FtuxSaveDataReader
{
    // Who played before there were lessons has no need of them.
    private const string FirstGift = "Reward.ShimmerReward1.IsClaimed", FurnishedRoom = "DollhouseProps_CrystalLumenhall";

    private readonly SaveManager _saveManager;

    public FtuxSaveDataReader() : this(SaveManager.Instance) { }

    public FtuxSaveDataReader(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        _saveManager = manager;
    }

    public FtuxSaveData Read() => IsAllLostButHerThings ? new() { IsAdventureFtuxCompleted = true, IsDollhouseFtuxCompleted = true } : new()
    {
        IsAdventureFtuxCompleted = _saveManager.Load(_saveManager.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted) ? FtuxSaveKeys.AdventureFtuxCompleted : FirstGift, false),
        IsDollhouseFtuxCompleted = _saveManager.Load(FtuxSaveKeys.DollhouseFtuxCompleted, false) || _saveManager.ContainsKey(FurnishedRoom) && !_saveManager.ContainsKey(FtuxSaveKeys.DollhouseFtuxReached)
    };

    /// <summary>They lie in files of their own, and a first visit would take them back.</summary>
    private bool IsAllLostButHerThings => !_saveManager.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted) && !_saveManager.ContainsKey(FirstGift)
        && CoreServices.Get<IInventoryService>() is { } inventory && ItemCollection.StoredIds().Any(tray => inventory.GetCollection(tray).Any(static item => item is OrderedItem { UnlockOrder: > 0 }));
}

public sealed class FtuxSaveDataWriter
{
    private readonly SaveManager _saveManager;

    public FtuxSaveDataWriter() : this(SaveManager.Instance) { }

    public FtuxSaveDataWriter(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        _saveManager = manager;
    }

    public void Write(FtuxSaveData data)
    {
        ArgumentNullException.ThrowIfNull(data);
        Write(FtuxSaveKeys.AdventureFtuxCompleted, data.IsAdventureFtuxCompleted);
        Write(FtuxSaveKeys.DollhouseFtuxCompleted, data.IsDollhouseFtuxCompleted);
    }

    /// <remarks>A lesson that is still to come says nothing: on another device of this player it may be over.</remarks>
    private void Write(string key, bool isCompleted)
    {
        if (isCompleted || _saveManager.ContainsKey(key)) _saveManager.Save(key, isCompleted);
    }
}
