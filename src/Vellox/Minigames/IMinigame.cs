using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Minigames;

/// <summary>A game within the game, on a screen of its own. It leads through its steps, one after the other.</summary>
public interface IMinigame
{
    /// <summary>Leads to its screen.</summary>
    string FlowActionKey { get; set; }
    /// <summary>As what it counts on the map.</summary>
    ELocationID LocationID { set; }
    List<IMinigameStep> Steps { get; }
    /// <summary>It is over: back to the place where it began.</summary>
    event Action? MinigameReturn;
    void Load();
}

/// <summary>One part of a minigame. It loads what it needs below the root, runs, and takes all of it away again.</summary>
public interface IMinigameStep
{
    event Action<IMinigameStep>? Ended;
    event Action<IMinigameStep>? Loaded;
    Transform? RootTransform { set; }
    void Load();
    void StartStep();
    void Unload();
}
