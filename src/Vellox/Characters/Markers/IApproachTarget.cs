namespace Kestry.Vellox.Markers;

/// <summary>An object to which the player can send the active character by tapping a marker or an NPC.</summary>
public interface IApproachTarget
{
    Transform? Goal { get; }

    /// <summary>
    /// Called when the player sends the active character here. If the character is already here, the object reacts as if the character had just arrived.
    /// </summary>
    void BeginApproach() { }

    /// <summary>Called when the player taps the marker on the screen. Returns true if the tap has activated another character.</summary>
    /// <remarks>
    /// A marker with the face of an inactive character activates that character and returns true.
    /// Any other marker returns false, and the tap sends the active character to this object.
    /// </remarks>
    bool CallCharacter() => false;
}
