using Kestry.Core;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Stores which tutorials the player has completed: the first visit to the town (<c>Adventure</c>) and the room
/// tutorial (<c>Dollhouse</c>).
/// </summary>
public sealed class FtuxSaveData
{
    public bool IsAdventureFtuxCompleted { get; set; }
    public bool IsDollhouseFtuxCompleted { get; set; }
}

public static class FtuxSaveKeys
{
    public const string AdventureFtuxCompleted = "FtuxCompleted", DollhouseFtuxCompleted = "FtuxDollhouseCompleted";
    /// <summary>The step at which the room tutorial continues on the next visit.</summary>
    /// <remarks>Removed when the tutorial is complete.</remarks>
    public const string DollhouseFtuxReached = "FtuxDollhouseReached";
}

public sealed class FtuxSaveDataReader
{
    // Keys that were already saved before the game had tutorials. A player who has them, but no tutorial flags, does
    // not need the tutorials.
    private const string FirstGift = "Reward.ShimmerReward1.IsClaimed", FurnishedRoom = "DollhouseProps_CrystalLumenhall";

    private readonly SaveManager _saveManager;

    public FtuxSaveDataReader() : this(SaveManager.Instance) { }

    public FtuxSaveDataReader(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        _saveManager = manager;
    }

    public FtuxSaveData Read() =>
        AreFlagsLost ? new() { IsAdventureFtuxCompleted = true, IsDollhouseFtuxCompleted = true } : new()
    {
        IsAdventureFtuxCompleted = _saveManager.Load(_saveManager.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted) ? FtuxSaveKeys.AdventureFtuxCompleted : FirstGift, false),
        IsDollhouseFtuxCompleted = _saveManager.Load(FtuxSaveKeys.DollhouseFtuxCompleted, false) || _saveManager.ContainsKey(FurnishedRoom) && !_saveManager.ContainsKey(FtuxSaveKeys.DollhouseFtuxReached)
    };

    /// <summary>
    /// True if the save data contains no tutorial flags, but the player has items from gifts, which are saved in
    /// separate files.
    /// </summary>
    /// <remarks>
    /// If the tutorial flags are lost, the tutorials count as completed. If the first one ran again, it would reset the
    /// rewards.
    /// </remarks>
    private bool AreFlagsLost
    {
        get
        {
            if (_saveManager.ContainsKey(FtuxSaveKeys.AdventureFtuxCompleted)) return false;
            if (_saveManager.ContainsKey(FirstGift)) return false;
            if (CoreServices.Get<IInventoryService>() is not { } inventory) return false;
            var items = ItemCollection.StoredIds().SelectMany(id => inventory.GetCollection(id));
            return items.Any(static item => item is OrderedItem { UnlockOrder: > 0 });
        }
    }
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

    /// <remarks>
    /// If the key does not exist yet, only <c>true</c> is saved. A new <c>false</c> would be uploaded to the cloud.
    /// There, it could replace the <c>true</c> of another device on which the player has completed the tutorial.
    /// </remarks>
    private void Write(string key, bool isCompleted)
    {
        if (isCompleted || _saveManager.ContainsKey(key)) _saveManager.Save(key, isCompleted);
    }
}
