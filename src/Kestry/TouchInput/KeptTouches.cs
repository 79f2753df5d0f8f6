namespace Kestry.TouchInput;

/// <summary>The touches that an object keeps. See <see cref="TouchHandler.Keeps"/>.</summary>
public enum KeptTouches
{
    /// <summary>All touches, until they end. For objects that are pressed or dragged.</summary>
    All,
    /// <summary>Taps: touches that are short and hardly move. For most objects.</summary>
    Taps,
    /// <summary>All touches except those that have moved away and are too long for a slow tap.</summary>
    /// <remarks>
    /// For places to which a tap sends a character. The camera follows the character, so the place can slide away from
    /// under the finger.
    /// </remarks>
    TapsToWalk,
    /// <summary>Slow taps, and longer touches until the finger leaves the object, even if it rests.</summary>
    /// <remarks>For characters that small children stroke.</remarks>
    Strokes,
    /// <summary>
    /// Touches that move over the object, even if the finger pauses there. The object loses a touch that has only
    /// rested on it, or has left it, for longer than a slow tap.
    /// </summary>
    /// <remarks>For pictures that small children rub.</remarks>
    Rubs
}
