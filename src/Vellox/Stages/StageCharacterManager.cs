using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Stages;

/// <summary>
/// Activates the player's last character when a stage begins, and places newly chosen characters beside the previous
/// one.
/// </summary>
/// <remarks>
/// A chosen character that is already visible in the stage normally stays where it is.
/// The audio listener moves with the active character, and so do the probes, which load the objects near the player.
/// </remarks>
public sealed class StageCharacterManager
{
    private const float PlacementDistance = 1.5f, MeshReach = 0.1f, GroundClearance = 0.05f;
    private const int EveryLayer = -1;

    private static readonly Tag[] s_activeCharacterTags = [StageTags.PlayerCharacter, StageTags.TokenLooter];
    private static readonly AnimatorParameter s_hop = new("HappyDanceTrigger");
    private static readonly TaggedGameObjectLocator s_locator = new();
    private static readonly List<SceneObject> s_exits = [];
    private static readonly NavigationPath s_path = new();

    /// <summary>
    /// A new character appears beside the previous one, in the first of these directions that is free. In degrees.
    /// </summary>
    private static readonly float[] s_characterPlacementAngles = [180, 240, 300, 0, 60, 120];

    private readonly Stage _stage;
    private readonly Characters.CharacterActivator _characterActivator = new();
    private ICharacter? _previousActiveCharacter, _mostRecentlyLoadedCharacter;
    private Transform? _audioListenerComponent;

    static StageCharacterManager() => Statics.Resetting += static () => LastSelectedCharacterId = "";

    public StageCharacterManager(Stage stage)
    {
        _stage = stage;
        if (stage.AllowsCharacters)
        {
            BindCharacterCallbacks();
            ActivateLastSelectedCharacter();
        }
        stage.Exited += OnStageExited;
    }

    /// <summary>ID of the character that was chosen last, in any stage. Empty if there is none.</summary>
    public static string LastSelectedCharacterId { get; set; } = "";

    public void DisposeManager()
    {
        UnbindCharacterCallbacks();
        // The listener is attached to the character and would be destroyed with it. Attach the listener to the stage
        // instead, which has to be audible until it is unloaded.
        if (_audioListenerComponent != null) _audioListenerComponent.SetParent(_stage.Transform);
        UnloadAllCharacters();
        _stage.Exited -= OnStageExited;
    }

    public Transform? AudioListenerComponent
    {
        get
        {
            if (_audioListenerComponent != null) return _audioListenerComponent;
            var nearest = Stage.GetNearest<Transform>(AudioTags.AudioListener, _stage.Transform, Vector3.Zero);
            return _audioListenerComponent = nearest;
        }
    }

    public static Transform? GetActiveCharacterTransform() => Stage.GetActiveCharacter()?.SceneObject?.Transform;

    /// <summary>Releases the active character from an object that holds it, such as a bench.</summary>
    public static void DeanchorLastActiveCharacter() =>
        Stage.GetActiveCharacter()?.GetCachedComponent<ICharacterNavigator>()?.InvokeDeanchor();

    // ---- Loading and unloading ----

    private void BindCharacterCallbacks()
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        characters.CharacterActivated += OnCharacterActivated;
        characters.CharacterDeactivated += OnCharacterDeactivated;
        characters.CharacterLoaded += OnCharacterLoaded;
    }

    private void UnbindCharacterCallbacks()
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        characters.CharacterDeactivated -= OnCharacterDeactivated;
        characters.CharacterLoaded -= OnCharacterLoaded;
    }

    private void ActivateLastSelectedCharacter()
    {
        if (LastSelectedCharacterId.Length > 0) _characterActivator.ActivateCharacter(LastSelectedCharacterId);
    }

    private static void UnloadAllCharacters() => CoreServices.Get<ICharactersService>()?.UnloadAll();

    /// <summary>Unloads all characters except the active one, which comes along to the next stage.</summary>
    private void OnStageExited()
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        foreach (var character in CharacterUtilities.GetStageCharacters() ?? [])
        {
            if (ReferenceEquals(character, characters.ActiveCharacter)) continue;
            character.GetCachedComponent<Characters.CharacterSwitcher>()?.DeactivateTouching();
            characters.Unload(character);
        }
    }

    private void OnCharacterLoaded(ICharactersService characters, ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        _mostRecentlyLoadedCharacter = character;
    }

    private void OnCharacterDeactivated(ICharactersService characters, ICharacter character)
    {
        SetActive(character, false);
        character.GetCachedComponent<Characters.CharacterSwitcher>()?.ActivateTouching();
    }

    private static void SetActive(ICharacter character, bool isActive)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (character.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: false } navigator)
        {
            navigator.SetEnabled(isActive);
            // Other characters can pass a character with an enabled agent, even in a narrow lane.
            navigator.Agent?.Enabled = true;
        }
        if (character.GetCachedComponent<GameObjectTags>() is not { } tags) return;
        if (isActive) tags.Add(s_activeCharacterTags);
        else tags.Remove(s_activeCharacterTags);
    }

    // ---- Character change ----

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (character.SceneObject?.Transform is not { } transform) return;
        bool isFirstChoice = LastSelectedCharacterId.Length == 0;
        LastSelectedCharacterId = character.ID;
        var parent = Stage.GetNearest<Transform>(StageTags.CharactersAnchor, _stage.Transform, Vector3.Zero);
        transform.SetParent(parent);
        SetActive(character, true);
        character.GetCachedComponent<Characters.CharacterSwitcher>()?.DeactivateTouching();

        var navigator = character.GetCachedComponent<ICharacterNavigator>();
        if (navigator is not null)
        {
            NavMeshPositionProvider.Agent = navigator.Agent;
            if (parent?.Get<CharacterNavigatorSettingsProvider>() is { } provider)
                navigator.Settings = provider.Settings;
            // The navigator target marks the destination of a character. It is still at the destination of the previous
            // character. Disable the agent while the new character gets this target, so that the character does not
            // walk there.
            navigator.Agent?.Enabled = false;
            navigator.SetTarget(FindNavigatorTarget(_stage.Object.Scene));
            navigator.Agent?.Enabled = !navigator.IsOnAnchor;
        }
        CharacterUtilities.ApplyLocks(character, character);

        if (_previousActiveCharacter is { SceneObject.Transform: { } previous } previousCharacter)
        {
            bool isOutOfSight = Stage.GetStageCamera(_stage) is { } camera
                && MarkerTarget.IsOffScreen(transform.Position, camera);
            if (isOutOfSight || ReferenceEquals(character, _mostRecentlyLoadedCharacter))
                AppearBeside(character, previousCharacter, previous.Position);
            SwapInActivity(character, transform, previous);
            AttachProbes(transform, initialProbeSet: false);
        }
        else
        {
            AttachProbes(transform, initialProbeSet: true);
            if (isFirstChoice)
            {
                PlayAppearance(character);
                character.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(s_hop);
            }
        }

        if (AudioListenerComponent is { } listener)
        {
            listener.SetParent(transform);
            listener.LocalPosition = Vector3.Zero;
            listener.LocalRotation = Quaternion.Identity;
        }
        _previousActiveCharacter = character;
    }

    private static ICharacterNavigatorTarget? FindNavigatorTarget(Scene? stageScene)
    {
        var marker = s_locator.GetNearest(StageTags.CharacterNavigationMarker, Vector3.Zero, stageScene);
        return marker?.Get<ICharacterNavigatorTarget>();
    }

    // ---- Position beside the previous character ----

    private void AppearBeside(ICharacter character, ICharacter previousCharacter, Vector3 center)
    {
        _mostRecentlyLoadedCharacter = null;
        var agent = character.GetCachedComponent<ICharacterNavigator>()?.Agent;
        var positions = FindPositions(previousCharacter, center, agent);
        if (!positions.Any(CanReachExitFrom)) Place(character, positions.First());
        if (Stage.GetStageCamera(_stage) is { } camera && character.SceneObject?.Transform is { } transform)
            FaceCamera(transform, camera);
        PlayAppearance(character);

        bool CanReachExitFrom(Vector3 position)
        {
            Place(character, position);
            return agent is null || CanReachExit(agent);
        }
    }

    /// <summary>Plays the puff of wool in which a character arrives, if it has one.</summary>
    private static void PlayAppearance(ICharacter character)
    {
        if (character.GetCachedComponent<ParticleSystem>() is not { } appearance) return;
        appearance.Play();
        character.GetCachedComponent<CharacterAudioReaction>()?.PlayCharacterPoofIn();
    }

    /// <summary>Returns positions where the new character can appear, the best ones first.</summary>
    /// <remarks>Evaluated lazily, because each further search takes time.</remarks>
    private static IEnumerable<Vector3> FindPositions(ICharacter previousCharacter, Vector3 center, Navigator? agent)
    {
        var near = FindCandidates(previousCharacter, center, PlacementDistance);
        foreach (var position in near.Where(IsFree)) yield return position;
        // Between crates or in a dead end, there may be no space nearby, so try again at twice the distance.
        foreach (var position in FindCandidates(previousCharacter, center, 2 * PlacementDistance).Where(IsFree))
            yield return position;
        foreach (var position in near) yield return position;
        var behind = Around(center, s_characterPlacementAngles[0], PlacementDistance);
        bool hasGround = Navigation.Nearest(behind, float.PositiveInfinity, Navigation.AllAreas, out var hit);
        yield return hasGround ? hit.Point : behind;

        bool IsFree(Vector3 position)
        {
            if (agent is null) return false;
            var bodyCenter = position + new Vector3(0, agent.Radius + GroundClearance, 0);
            return !Physics.AnyInSphere(bodyCenter, agent.Radius);
        }
    }

    /// <summary>
    /// Returns the positions on the navigation mesh that are at the given distance from the centre, in random order.
    /// </summary>
    private static List<Vector3> FindCandidates(ICharacter previousCharacter, Vector3 center, float distance)
    {
        var provider = new NavMeshPositionProvider(new Vector3(0, 0.1f, 0));
        var agent = previousCharacter.GetCachedComponent<ICharacterNavigator>()?.Agent;
        var candidates = new List<Vector3>();
        foreach (float angle in s_characterPlacementAngles)
        {
            var position = Around(center, angle, distance);
            bool isOnMesh = agent != null && provider.Process(ref position, agent)
                || Navigation.Nearest(position, MeshReach, Navigation.AllAreas, out _);
            if (isOnMesh) candidates.Insert(Dice.Range(0, candidates.Count + 1), position);
        }
        return candidates;
    }

    private static Vector3 Around(Vector3 center, float angle, float distance)
    {
        var (sin, cos) = MathF.SinCos(angle * Maths.ToRadians);
        return center + new Vector3(cos, 0, sin) * distance;
    }

    private static void Place(ICharacter character, Vector3 position)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator) navigator.SetPosition(position);
        else if (character.SceneObject is { } sceneObject) sceneObject.Transform.Position = position;
    }

    /// <summary>
    /// Swaps the positions of the previous and the new character if the previous one stands where an activity begins.
    /// </summary>
    /// <remarks>The player may have chosen the new character for the activity that begins at this position.</remarks>
    private void SwapInActivity(ICharacter character, Transform transform, Transform previous)
    {
        var position = previous.Position;
        // Every layer, because the default layers do not include that of the hotspots.
        var near = Physics.OverlapSphere(position, GetExtent(previous.Object), EveryLayer);
        if (near.Length == 0 || s_locator.GetNearest(ActivitiesTags.ActivityHotspot, position) is not { } hotspot)
            return;
        if (!Array.Exists(near, collider => ReferenceEquals(collider.Object, hotspot))) return;
        Place(_previousActiveCharacter!, transform.Position);
        DelayCall.ByOneFrame(() =>
        {
            if (character.SceneObject is null) return;
            Place(character, position);
            if (CoreServices.Get<ICameraService>() is { IsBrainNull: false } cameras)
                cameras.InstantJumpCameraForCharacter(character);
        });
    }

    /// <summary>
    /// Returns true if the character does not stand in an exit, and can walk from its position to the most distant
    /// exit.
    /// </summary>
    private static bool CanReachExit(Navigator agent)
    {
        AdventureStageTags.StageHotspot.GetElements(s_exits);
        var from = agent.Transform.Position;
        if (s_exits.Exists(IsInside)) return false;
        var furthest = s_exits.MaxBy(exit => Vector3.DistanceSquared(exit.Transform.Position, from));
        if (furthest is null) return true;
        return agent.ComputePath(furthest.Transform.Position, s_path) && s_path.Status == PathStatus.Complete;

        bool IsInside(SceneObject exit) =>
            exit.Get<Hotspot>() is { } hotspot
            && Vector3.Distance(exit.Transform.Position, from) < hotspot.StartVolume.Range;
    }

    /// <summary>Returns the horizontal reach of the character's triggers in metres.</summary>
    private static float GetExtent(SceneObject character)
    {
        float extent = 0;
        foreach (var collider in character.AllInChildren<Collider>())
            if (collider.IsTrigger)
                extent = Math.Max(extent, Math.Max(collider.Bounds.Extents.X, collider.Bounds.Extents.Z));
        return extent > 0 ? extent : 0.5f;
    }

    /// <summary>
    /// Turns the character towards the camera, but slightly to the side, so that the player sees more than its face.
    /// </summary>
    private static void FaceCamera(Transform character, Camera camera)
    {
        const float sideAngle = 32;
        character.LookAlong(Vector3.Transform(-camera.Transform.Forward.WithY(0), Maths.FromEuler(0, -sideAngle, 0)));
    }

    // ---- Probes ----

    /// <summary>
    /// Lets the probes of the stage follow the active character, so that the objects near this character are loaded.
    /// </summary>
    public void AttachProbesToActiveCharacter()
    {
        if (GetActiveCharacterTransform() is { } active) AttachProbes(active, initialProbeSet: false);
    }

    /// <param name="initialProbeSet">
    /// True for the first character in a stage: the character is placed at the first probe, around which the stage has
    /// been loaded. False for any other character: the probes are moved to the character.
    /// </param>
    private void AttachProbes(Transform characterTransform, bool initialProbeSet)
    {
        ArgumentNullException.ThrowIfNull(characterTransform);
        bool isFirst = true;
        foreach (var composition in _stage.Compositions)
        {
            if (composition.Probe is not { } probe) continue;
            if (isFirst && initialProbeSet)
            {
                characterTransform.Position = probe.Transform.Position;
                if (Stage.GetStageCamera(_stage) is { } camera) FaceCamera(characterTransform, camera);
            }
            isFirst = false;
            probe.Transform.SetParent(characterTransform);
            if (!initialProbeSet) probe.Transform.LocalPosition = Vector3.Zero;
        }
        foreach (var probe in _stage.Probes)
        {
            if (probe == null) continue;
            probe.Transform.SetParent(characterTransform);
            probe.Transform.Place(characterTransform.Position, characterTransform.Rotation);
        }
    }
}
