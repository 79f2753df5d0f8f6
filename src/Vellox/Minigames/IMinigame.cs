using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Minigames;

/// <summary>A minigame with a view of its own. It consists of steps, which run one after the other.</summary>
public interface IMinigame
{
    /// <summary>The flow action that opens the minigame's view.</summary>
    string FlowActionKey { get; set; }
    /// <summary>The location on the map that counts as visited when the minigame is loaded.</summary>
    ELocationID LocationID { set; }
    List<IMinigameStep> Steps { get; }
    /// <summary>Raised when the minigame is over, and the player returns to the stage where it was started.</summary>
    event Action? MinigameReturn;
    void Load();
}

/// <summary>One part of a minigame.</summary>
/// <remarks>It loads its objects below <see cref="RootTransform"/>, runs, and unloads them again.</remarks>
public interface IMinigameStep
{
    event Action<IMinigameStep>? Ended;
    event Action<IMinigameStep>? Loaded;
    Transform? RootTransform { set; }
    void Load();
    void StartStep();
    void Unload();
}
