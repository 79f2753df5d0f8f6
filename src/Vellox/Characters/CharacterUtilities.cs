using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.TouchInput;
using Kestry.Utilities;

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
        UpdateRunner.UpdateCallback -= DropLocksOfWhoeverIsGone;
    };

    /// <summary>Until the last one who has locked unlocks: scenes may overlap.</summary>
    public static bool IsControlsLocked => s_activeLockRequestors.Count > 0;

    /// <summary>Who has locked and not unlocked yet.</summary>
    public static IReadOnlyList<object> LockHolders => s_activeLockRequestors;

    /// <summary>Whom the child plays.</summary>
    public static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    /// <summary>By which that friend is sent anywhere.</summary>
    public static ICharacterNavigator? ActiveNavigator => ActiveCharacter?.GetCachedComponent<ICharacterNavigator>();

    /// <summary>She still stands where she was chosen, or has appeared: no way out takes her before she is sent there.</summary>
    public static bool HasNotMovedYet => ActiveNavigator?.Agent is { WasSent: false };

    /// <summary>The loaded ones, always in the same order: who came later stands behind the others.</summary>
    public static List<ICharacter>? GetStageCharacters() =>
        CoreServices.Get<ICharactersService>() is { } characters ? [.. characters.AllCharacters.OrderBy(static friend => (uint)Array.IndexOf(s_playerCharacterIDs, friend.ID))] : null;

    /// <summary>Takes the characters out of the child's hands, or gives them back.</summary>
    /// <param name="requester">Who locks has to unlock.</param>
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
        UpdateRunner.UpdateCallback -= DropLocksOfWhoeverIsGone;
        if (IsControlsLocked) UpdateRunner.UpdateCallback += DropLocksOfWhoeverIsGone;

        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        foreach (var character in GetStageCharacters()!)
        {
            if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
            {
                navigator.Stop();
                if (stopCharacter && character.SceneObject is { } there) navigator.SetDestination(there.Transform.Position, false);
            }
            ApplyLocks(character, characters.ActiveCharacter);
        }
    }

    /// <summary>Who went without unlocking must not keep the child from playing for ever.</summary>
    private static void DropLocksOfWhoeverIsGone()
    {
        for (int i = s_activeLockRequestors.Count - 1; i >= 0; i--)
            if (s_activeLockRequestors[i] is EngineObject owner && owner == null) s_activeLockRequestors.RemoveAt(i);
        if (!IsControlsLocked) ApplyLocks(stopCharacter: false);
    }

    /// <summary>For one that comes, or is played, while somebody holds a lock: it counts for everybody.</summary>
    internal static void ApplyLocks(ICharacter character, ICharacter? active)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
        {
            navigator.IsControllable = !IsControlsLocked;
            if (IsControlsLocked) navigator.Target?.Hide();
            else navigator.Target?.Show();
        }
        if (ReferenceEquals(character, active) || character.GetCachedComponent<CharacterSwitcher>() is not { } switcher) return;
        if (IsControlsLocked) switcher.DeactivateTouching();
        else switcher.ActivateTouching();
    }

    /// <summary>For a moment in which the child is to look, and not to walk on.</summary>
    public static void StopActiveCharacterAndTouch()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.CancelAllTouches();
        ActiveNavigator?.Stop();
    }
}
