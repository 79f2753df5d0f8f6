namespace Kestry.Characters;

/// <summary>Moves a character to its destination, along a path on the navigation mesh.</summary>
public interface ICharacterNavigator
{
    event Action<ICharacterNavigator, Vector3>? DestinationUpdated;
    event Action<ICharacterNavigator>? Stopped;
    /// <summary>Raised when the object that holds the character, such as a bench, has to release it.</summary>
    event Action<ICharacterNavigator>? Deanchor;

    Navigator? Agent { get; }
    SceneObject? SceneObject { get; }
    /// <summary>
    /// If false, <see cref="SetDestination"/> only moves the character if its parameter "overrideControlLock" is true.
    /// </summary>
    bool IsControllable { get; set; }
    /// <summary>True while an object holds the character, such as the bench on which it sits.</summary>
    bool IsOnAnchor { get; }
    NavigationPath? Path { get; }
    CharacterNavigatorSettings? Settings { get; set; }
    ICharacterNavigatorTarget? Target { get; }

    /// <summary>Changes the agent's settings until <see cref="TryPopAgentSettings"/> is called.</summary>
    void PushAgentSettings(INavMeshAgentSettings settings);
    /// <summary>
    /// Returns false if <see cref="IsControllable"/> is false and <paramref name="overrideControlLock"/> is not set.
    /// </summary>
    bool SetDestination(Vector3 position, bool overrideControlLock);
    void SetEnabled(bool isEnabled);
    void SetPosition(Vector3 position);
    void SetTarget(ICharacterNavigatorTarget? target);
    void Stop();
    bool TryPopAgentSettings();
    /// <summary>Asks the object that holds the character to release it.</summary>
    void InvokeDeanchor();
}

/// <summary>The destination to which the player has sent a character, and the marker that shows it.</summary>
public interface ICharacterNavigatorTarget
{
    event Action<ICharacterNavigatorTarget>? Updated;

    bool IsEnabled { get; set; }
    /// <summary>True while the player drags the target.</summary>
    bool IsMoving { get; set; }
    Vector3 Position { get; }

    void Hide();
    void Show();
    void SetPosition(Vector3 position);
    /// <summary>Starts or stops the visual effect of the marker.</summary>
    /// <remarks>Unlike <see cref="Hide"/>, this does not deactivate the marker.</remarks>
    void SetVisible(bool isVisible);
}
