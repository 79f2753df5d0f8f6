using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Minigames;

/// <summary>Describes a minigame. Each call of <see cref="Instantiate"/> creates a new one.</summary>
public abstract class MinigameAsset : SettingsAsset
{
    public abstract IMinigame? Instantiate();
}

public abstract class MinigameAsset<T> : MinigameAsset where T : class, IMinigame, new()
{
    [Authored] private string _flowActionKey = "";
    /// <summary>"None" for a minigame without a location on the map.</summary>
    [Authored] private string _locationID = nameof(ELocationID.None);
    [Authored] private MinigameStepAsset?[] _steps = [];

    public IReadOnlyList<MinigameStepAsset?> Steps => _steps;

    public override IMinigame? Instantiate()
    {
        var minigame = new T { FlowActionKey = _flowActionKey, LocationID = _locationID };
        foreach (var asset in _steps)
            if (asset != null && asset.Instantiate() is { } step) minigame.Steps.Add(step);
        return minigame;
    }
}

public abstract class MinigameStepAsset : SettingsAsset
{
    public abstract IMinigameStep? Instantiate();
}
