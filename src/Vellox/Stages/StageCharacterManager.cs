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
/// Keeps the characters of a place: the one that the child played last comes along, one that is chosen anew appears beside the one before, and
/// what loads the place around the child, and what hears for it, goes with whoever is played.
/// </summary>
public sealed class StageCharacterManager
{
    private const float PlacementDistance = 1.5f, MeshReach = 0.1f, GroundClearance = 0.05f;
    private const int EveryLayer = -1;

    /// <summary>Of the last choice on any place. It outlives them.</summary>
    public static string LastSelectedCharacterId { get; set; } = "";

    private static readonly Tag[] s_activeCharacterTags = [StageTags.PlayerCharacter, StageTags.TokenLooter];
    private static readonly TaggedGameObjectLocator s_locator = new();
    private static readonly List<SceneObject> s_waysOut = [];
    private static readonly NavigationPath s_way = new();

    /// <summary>Where a new one may stand, as seen from the one before; in degrees.</summary>
    private static readonly float[] _characterPlacementAngles = [180, 240, 300, 0, 60, 120];

    private readonly Stage _stage;
    private readonly Characters.CharacterActivator _characterActivator = new();
    private ICharacter? _previousActiveCharacter, _mostRecentlyLoadedCharacter;
    private Transform? _audioListenerComponent;

    static StageCharacterManager() => Statics.Resetting += static () => LastSelectedCharacterId = "";

    public StageCharacterManager(Stage stage)
    {
        _stage = stage;
        if (stage.WelcomesCharacters)
        {
            BindCharacterCallbacks();
            ActivateLastSelectedCharacter();
        }
        stage.Exited += OnStageExited;
    }

    public void DisposeManager()
    {
        UnbindCharacterCallbacks();
        // It hangs on the character, with whom it would end. The place has to be heard until it is gone.
        if (_audioListenerComponent != null) _audioListenerComponent.SetParent(_stage.Transform);
        UnloadAllCharacters();
        _stage.Exited -= OnStageExited;
    }

    /// <summary>What listens at the place.</summary>
    public Transform? AudioListenerComponent =>
        _audioListenerComponent != null ? _audioListenerComponent : _audioListenerComponent = Stage.GetNearest<Transform>(AudioTags.AudioListener, _stage.Transform, Vector3.Zero);

    public static Transform? GetActiveCharacterTransform() => Stage.GetActiveCharacter()?.SceneObject?.Transform;

    /// <summary>Whatever holds the character lets it go.</summary>
    public static void DeanchorLastActiveCharacter() => Stage.GetActiveCharacter()?.GetCachedComponent<ICharacterNavigator>()?.InvokeDeanchor();

    // ---- Who is there ----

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

    /// <summary>The child leaves, with one of them.</summary>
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
            navigator.Agent?.Enabled = true;                 // whoever is left standing may be passed, also in a lane
        }
        if (character.GetCachedComponent<GameObjectTags>() is not { } tags) return;
        if (isActive) tags.Add(s_activeCharacterTags);
        else tags.Remove(s_activeCharacterTags);
    }

    // ---- Another one is played ----

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (character.SceneObject?.Transform is not { } transform) return;
        LastSelectedCharacterId = character.ID;
        var anchor = Stage.GetNearest<Transform>(StageTags.CharactersAnchor, _stage.Transform, Vector3.Zero);
        transform.SetParent(anchor);
        SetActive(character, true);
        character.GetCachedComponent<Characters.CharacterSwitcher>()?.DeactivateTouching();

        var navigator = character.GetCachedComponent<ICharacterNavigator>();
        if (navigator is not null)
        {
            NavMeshPositionProvider.Agent = navigator.Agent;
            if (anchor?.Get<CharacterNavigatorSettingsProvider>() is { } provider) navigator.Settings = provider.Settings;
            // The target is still where the one before was sent: whoever is only chosen stays, and nobody has to make room for her.
            navigator.Agent?.Enabled = false;
            navigator.SetTarget(FindNavigatorTarget(_stage.Object.Scene));
            navigator.Agent?.Enabled = !navigator.IsOnAnchor;
        }
        CharacterUtilities.ApplyLocks(character, character);

        if (_previousActiveCharacter is { SceneObject.Transform: { } previous } before)
        {
            bool isOutOfSight = Stage.GetStageCamera(_stage) is { } camera && MarkerTarget.IsOffScreen(transform.Position, camera);
            if (isOutOfSight || ReferenceEquals(character, _mostRecentlyLoadedCharacter)) AppearBeside(character, before, previous.Position);
            SwapInActivity(character, transform, previous);
            AttachProbes(transform, initialProbeSet: false);
        }
        else AttachProbes(transform, initialProbeSet: true);
        navigator?.Agent?.WasSent = false;                  // she has not asked for what begins where she appears

        if (AudioListenerComponent is { } listener)
        {
            listener.SetParent(transform);
            listener.LocalPosition = Vector3.Zero;
            listener.LocalRotation = Quaternion.Identity;
        }
        _previousActiveCharacter = character;
    }

    private static ICharacterNavigatorTarget? FindNavigatorTarget(Scene? stageScene) =>
        s_locator.GetNearest(StageTags.CharacterNavigationMarker, Vector3.Zero, stageScene)?.Get<ICharacterNavigatorTarget>();

    // ---- Beside the one before ----

    private void AppearBeside(ICharacter character, ICharacter before, Vector3 center)
    {
        _mostRecentlyLoadedCharacter = null;
        var agent = character.GetCachedComponent<ICharacterNavigator>()?.Agent;
        var places = FindPlaces(before, center, agent);
        if (!places.Any(HasWayOut)) Place(character, places.First());
        if (Stage.GetStageCamera(_stage) is { } camera && character.SceneObject?.Transform is { } there) Greet(there, camera);
        if (character.GetCachedComponent<ParticleSystem>() is not { } appearance) return;
        appearance.Play();
        character.GetCachedComponent<CharacterAudioReaction>()?.PlayCharacterPoofIn();

        bool HasWayOut(Vector3 place)
        {
            Place(character, place);
            return agent is null || IsOpen(agent);
        }
    }

    /// <summary>The best ones first. Each further one is looked for only when somebody asks: that takes its time.</summary>
    private static IEnumerable<Vector3> FindPlaces(ICharacter before, Vector3 center, Navigator? agent)
    {
        var near = FindCandidates(before, center, PlacementDistance);
        foreach (var place in near.Where(IsFree)) yield return place;
        // Between crates, in a dead end, there may be no room so near by.
        foreach (var place in FindCandidates(before, center, 2 * PlacementDistance).Where(IsFree)) yield return place;
        foreach (var place in near) yield return place;
        var behind = Around(center, _characterPlacementAngles[0], PlacementDistance);
        yield return Navigation.Nearest(behind, float.PositiveInfinity, Navigation.AllAreas, out var hit) ? hit.Point : behind;

        bool IsFree(Vector3 place) => agent is not null && !Physics.AnyInSphere(place + new Vector3(0, agent.Radius + GroundClearance, 0), agent.Radius);
    }

    /// <summary>In any order.</summary>
    private static List<Vector3> FindCandidates(ICharacter before, Vector3 center, float distance)
    {
        var provider = new NavMeshPositionProvider(new Vector3(0, 0.1f, 0));
        var agent = before.GetCachedComponent<ICharacterNavigator>()?.Agent;
        var candidates = new List<Vector3>();
        foreach (float angle in _characterPlacementAngles)
        {
            var place = Around(center, angle, distance);
            if (agent != null && provider.Process(ref place, agent) || Navigation.Nearest(place, MeshReach, Navigation.AllAreas, out _)) candidates.Insert(Dice.Range(0, candidates.Count + 1), place);
        }
        return candidates;
    }

    private static Vector3 Around(Vector3 center, float angle, float distance)
    {
        var (sin, cos) = MathF.SinCos(angle * Maths.ToRadians);
        return center + new Vector3(cos, 0, sin) * distance;
    }

    private static void Place(ICharacter character, Vector3 place)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator) navigator.SetPosition(place);
        else if (character.SceneObject is { } there) there.Transform.Position = place;
    }

    /// <summary>One that stood where an activity begins gives this place to the new one, for whom the activity may be meant.</summary>
    private void SwapInActivity(ICharacter character, Transform transform, Transform previous)
    {
        var place = previous.Position;
        var near = Physics.OverlapSphere(place, GetExtent(previous.Object), EveryLayer);      // fingers ignore hotspots
        if (near.Length == 0 || s_locator.GetNearest(ActivitiesTags.ActivityHotspot, place) is not { } hotspot) return;
        if (!Array.Exists(near, collider => ReferenceEquals(collider.Object, hotspot))) return;
        Place(_previousActiveCharacter!, transform.Position);
        DelayCall.ByOneFrame(() =>
        {
            if (character.SceneObject is null) return;
            Place(character, place);
            if (CoreServices.Get<ICameraService>() is { IsBrainNull: false } cameras) cameras.InstantJumpCameraForCharacter(character);
        });
    }

    /// <summary>From where she stands one comes to the furthest way out of the place, and she is not in one already.</summary>
    private static bool IsOpen(Navigator agent)
    {
        AdventureStageTags.StageHotspot.GetElements(s_waysOut);
        var from = agent.Transform.Position;
        if (s_waysOut.Exists(exit => exit.Get<Hotspot>() is { } way && Vector3.Distance(exit.Transform.Position, from) < way.StartVolume.Range)) return false;
        return s_waysOut.MaxBy(exit => Vector3.DistanceSquared(exit.Transform.Position, from)) is not { } furthest
            || agent.ComputePath(furthest.Transform.Position, s_way) && s_way.Status == PathStatus.Complete;
    }

    /// <summary>How far its triggers reach on the ground.</summary>
    private static float GetExtent(SceneObject character)
    {
        float extent = 0;
        foreach (var collider in character.AllInChildren<Collider>())
            if (collider.IsTrigger) extent = Math.Max(extent, Math.Max(collider.Bounds.Extents.X, collider.Bounds.Extents.Z));
        return extent > 0 ? extent : 0.5f;
    }

    /// <summary>Who arrives looks at the child, a little from the side, so that more than a face is seen.</summary>
    private static void Greet(Transform character, Camera camera)
    {
        const float turn = 32;
        character.LookAlong(Vector3.Transform(-camera.Transform.Forward.WithY(0), Maths.FromEuler(0, -turn, 0)));
    }

    // ---- What goes with it ----

    public void AttachProbesToActiveCharacter()
    {
        if (GetActiveCharacterTransform() is { } active) AttachProbes(active, initialProbeSet: false);
    }

    /// <param name="initialProbeSet">The first one of a place stands where the place was loaded, rather than the place being loaded where it stands.</param>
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
                if (Stage.GetStageCamera(_stage) is { } camera) Greet(characterTransform, camera);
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
