using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Utilities;
using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Characters;

public sealed class CharacterTags(string value) : Tag(value)
{
    public static readonly CharacterTags Garrow = new("Garrow");
    public static readonly CharacterTags Wrenna = new("Wrenna");
    public static readonly CharacterTags Coralie = new("Coralie");
    public static readonly CharacterTags Tansy = new("Tansy");
    public static readonly CharacterTags Brisa = new("Brisa");
}

public static class CharacterUtilities
{
    private static readonly string[] s_playerCharacterIDs = ["Tansy", "Garrow", "Wrenna", "Coralie", "Brisa"];
    private static readonly List<object> s_activeLockRequestors = [];

    static CharacterUtilities() => Statics.Resetting += static () =>
    {
        s_activeLockRequestors.Clear();
        UpdateRunner.UpdateCallback -= ReleaseLocksOfDestroyedObjects;
    };

    /// <summary>True until all locks have been released.</summary>
    /// <remarks>Several objects can hold a lock at the same time, because cutscenes may overlap.</remarks>
    public static bool IsControlsLocked => s_activeLockRequestors.Count > 0;

    /// <summary>The objects that have locked the controls and not released them yet.</summary>
    public static IReadOnlyList<object> LockHolders => s_activeLockRequestors;

    /// <summary>The character that the player controls. Null until the player has chosen one.</summary>
    public static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    public static ICharacterNavigator? ActiveNavigator => ActiveCharacter?.GetCachedComponent<ICharacterNavigator>();

    /// <summary>Returns whether the player has sent the active character to a hotspot.</summary>
    /// <remarks>
    /// Whatever takes the controls from the player, such as an exit or a minigame, starts when the character is there
    /// and this is true, and in no other case. So it never interrupts a character that passes by.
    /// False while something covers the stage. Otherwise always true if there is no active character.
    /// </remarks>
    public static bool IsSentTo(Hotspot hotspot)
    {
        if (!StageVisibility.CanPlayVoiceover) return false;
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) return false;
        return ActiveNavigator is not CharacterNavigator navigator || navigator.IsGoingToGoal && IsGoal(hotspot);
    }

    /// <summary>
    /// Like <see cref="IsSentTo"/>, but also true after something has stopped the character on its way.
    /// </summary>
    public static bool IsGoal(Hotspot hotspot) => ActiveNavigator is CharacterNavigator { Goal: { } goal }
        && (goal - hotspot.Transform.Position).WithY(0).Length() < hotspot.StartVolume.Range;

    /// <summary>
    /// Returns the loaded characters: the original ones in a fixed order, followed by those that were added to the game
    /// later.
    /// </summary>
    public static List<ICharacter>? GetStageCharacters()
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return null;
        return [.. characters.AllCharacters.OrderBy(OrderOf)];

        static uint OrderOf(ICharacter character) => (uint)Array.IndexOf(s_playerCharacterIDs, character.ID);
    }

    /// <summary>
    /// Adds or removes a lock, and stops all walking characters. The player can only control the characters while there
    /// are no locks.
    /// </summary>
    /// <param name="requester">The owner of the lock. The same object has to be passed to release it.</param>
    /// <param name="stopCharacter">
    /// True to also make the active character get up from its seat when a lock is added.
    /// </param>
    public static void SetCharacterControlsLocked(bool locked, object requester, bool stopCharacter)
    {
        bool holdsLock = s_activeLockRequestors.Contains(requester);
        if (locked && holdsLock)
        {
            Log.Warning($"A duplicate lock request was made by an instance of {requester.GetType().FullName}. The request will be ignored.");
            return;
        }
        if (!locked && !holdsLock) return;
        if (locked) s_activeLockRequestors.Add(requester);
        else s_activeLockRequestors.Remove(requester);
        ApplyLocks(locked && stopCharacter);
    }

    private static void ApplyLocks(bool stopCharacter)
    {
        UpdateRunner.UpdateCallback -= ReleaseLocksOfDestroyedObjects;
        if (IsControlsLocked) UpdateRunner.UpdateCallback += ReleaseLocksOfDestroyedObjects;

        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        foreach (var character in GetStageCharacters()!)
        {
            if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
            {
                navigator.Stop();
                // Overrides the lock, because it is not the player who sends the character there.
                if (stopCharacter && navigator.IsControllable && character.SceneObject is { } sceneObject)
                    navigator.SetDestination(sceneObject.Transform.Position, overrideControlLock: true);
            }
            ApplyLocks(character, characters.ActiveCharacter);
        }
    }

    /// <summary>Releases the locks of destroyed objects.</summary>
    /// <remarks>Otherwise the player could never control a character again.</remarks>
    private static void ReleaseLocksOfDestroyedObjects()
    {
        for (int i = s_activeLockRequestors.Count - 1; i >= 0; i--)
            if (s_activeLockRequestors[i] is EngineObject owner && owner == null) s_activeLockRequestors.RemoveAt(i);
        if (!IsControlsLocked) ApplyLocks(stopCharacter: false);
    }

    /// <summary>
    /// Applies the locks to a character that was loaded or activated after the controls had been locked.
    /// </summary>
    internal static void ApplyLocks(ICharacter character, ICharacter? active)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
        {
            navigator.IsControllable = !IsControlsLocked;
            if (IsControlsLocked) navigator.Target?.Hide();
            else navigator.Target?.Show();
        }
        if (ReferenceEquals(character, active) || character.GetCachedComponent<CharacterSwitcher>() is not { } switcher)
            return;
        if (IsControlsLocked) switcher.DeactivateTouching();
        else switcher.ActivateTouching();
    }

    /// <summary>
    /// Ends all touches and stops the active character, so that the player pays attention to what happens next.
    /// </summary>
    public static void StopActiveCharacterAndTouch()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.CancelAllTouches();
        ActiveNavigator?.Stop();
    }
}
