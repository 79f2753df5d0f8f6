namespace Kestry.Characters;

/// <summary>Walks a character.</summary>
public interface ICharacterNavigator
{
    event Action<ICharacterNavigator, Vector3>? DestinationUpdated;
    event Action<ICharacterNavigator>? Stopped;
    /// <summary>Whoever holds the character listens, and lets it go.</summary>
    event Action<ICharacterNavigator>? Deanchor;

    Navigator? Agent { get; }
    SceneObject? SceneObject { get; }
    /// <summary>Off, it goes only where somebody insists.</summary>
    bool IsControllable { get; set; }
    /// <summary>Something holds it, such as a bench on which it sits.</summary>
    bool IsOnAnchor { get; }
    NavigationPath? Path { get; }
    CharacterNavigatorSettings? Settings { get; set; }
    ICharacterNavigatorTarget? Target { get; }

    /// <summary>Until they are popped.</summary>
    void PushAgentSettings(INavMeshAgentSettings settings);
    /// <summary>False when it is not controllable, and nobody insists.</summary>
    bool SetDestination(Vector3 position, bool overrideControlLock);
    void SetEnabled(bool isEnabled);
    void SetPosition(Vector3 position);
    void SetTarget(ICharacterNavigatorTarget? target);
    void Stop();
    bool TryPopAgentSettings();
    /// <summary>Asks whoever holds it to let it go.</summary>
    void InvokeDeanchor();
}

/// <summary>Where the child has sent a character, and the mark that shows it.</summary>
public interface ICharacterNavigatorTarget
{
    event Action<ICharacterNavigatorTarget>? Updated;

    bool IsEnabled { get; set; }
    /// <summary>It is dragged by a finger.</summary>
    bool IsMoving { get; set; }
    Vector3 Position { get; }

    void Hide();
    void Show();
    void SetPosition(Vector3 position);
    /// <summary>Shows or ends the effect that fits; the mark itself stays.</summary>
    void SetVisible(bool isVisible);
}
