namespace Kestry.Vellox.Markers;

/// <summary>An object to which the player can send the active character by tapping a marker or an NPC.</summary>
public interface IApproachTarget
{
    Transform? Goal { get; }

    /// <summary>Called when the player sends the active character here. If the character is already here, it counts as having just arrived.</summary>
    void BeginApproach() { }

    /// <summary>
    /// Called when the player taps the marker on the screen. If the marker shows the face of a character, activates that character. Returns false if there is
    /// none to activate: the tap then sends the active character here.
    /// </summary>
    bool CallCharacter() => false;
}
