using System.Globalization;
using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Saving;
using Kestry.Theatre;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>
/// Places cupcakes in the stage, one at a time and each kind in turn. A character that has eaten a cupcake leaves a
/// trail for some time.
/// </summary>
/// <remarks>
/// A cupcake that was not eaten is there again on the next visit. If the player switches characters, the trail
/// continues behind the new character.
/// </remarks>
public sealed class CupcakeService : ICupcakeService, IDisposable
{
    private const string AssetData = "Cupcakes/Kinds";
    private const string LastUsedKey = "CupcakeLastUsed";
    private const string StageKey = "CupcakeSavedStage";
    private const string TypeKey = "CupcakeSavedType";
    private const string PositionKey = "CupcakeSavedPosition";
    /// <summary>Metres.</summary>
    private const float PlacementDistance = 2, MinDistance = 1.2f, CupcakeSize = 0.7f;

    private readonly CupcakeConfiguration _configuration;
    private readonly string _currentStageName;
    private readonly Handle<CupcakeAssetData> _assetData;
    private readonly NavMeshPositionProvider _positionProvider = new(Vector3.Zero);
    private readonly ICharactersService? _characters = CoreServices.Get<ICharactersService>();
    private Handle<SceneObject>? _cupcake, _eatenCupcake, _trail;
    private int _index = -1;
    private float _cachedTimeRemaining;

    public CupcakeService(CupcakeConfiguration configuration, string stageName)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        (_configuration, _currentStageName) = (configuration, stageName);
        _assetData = Content.Load<CupcakeAssetData>(AssetData).WhenLoaded(_ => RestoreCupcake());
        if (_characters is null) return;
        _characters.CharacterActivated += OnCharacterActivated;
        _characters.CharacterDeactivated += OnCharacterDeactivated;
    }

    public static CupcakeService CreateService(string stageName)
    {
        var configuration = DynamicConfiguration.Create<CupcakeConfiguration>();
        configuration.Load();
        return new(configuration, stageName);
    }

    public void Dispose()
    {
        if (_characters is not null)
        {
            _characters.CharacterActivated -= OnCharacterActivated;
            _characters.CharacterDeactivated -= OnCharacterDeactivated;
        }
        if (_trail is not null) TrailOf(_characters?.ActiveCharacter)?.HideTrail();
        RemoveTrail();
        RemoveCupcake();
        _eatenCupcake?.Release();
        _assetData.Release();
        Objects.Destroy(_configuration);
    }

    public static bool SaveManagerAvailable => !SaveManager.IsInstanceNull;
    /// <summary>Seconds.</summary>
    public float TrailDuration => _configuration.TrailDuration;

    // ---- Kinds ----

    private IReadOnlyList<CupcakeData> Kinds => _assetData.Result?.CupcakeDatas ?? [];
    private static SaveManager? Saved => SaveManagerAvailable ? SaveManager.Instance : null;

    /// <summary>Index of the kind of the last cupcake. Random if no cupcake has been created yet.</summary>
    private int Index
    {
        get
        {
            if (_index < 0) _index = LoadLastUsed();
            if (_index < 0) _index = Dice.Range(0, Kinds.Count);
            return _index;
        }
        set
        {
            _index = value;
            Saved?.Save(LastUsedKey, Kinds[value].ID);
        }
    }

    /// <summary>Returns -1 if no cupcake was created yet, or if its kind no longer exists.</summary>
    private int LoadLastUsed() =>
        Saved?.Load(LastUsedKey, "") is { } last ? Kinds.ToList().FindIndex(kind => kind.ID == last) : -1;

    public AssetReference? GetNextCupcakeIconReference() =>
        Kinds.Count == 0 ? null : Kinds[(Index + 1) % Kinds.Count].IconTextureReference;

    // ---- Placement ----

    public void CreateCupcake()
    {
        if (Kinds.Count == 0) return;
        Index = (Index + 1) % Kinds.Count;
        Create(Index, isRestored: false);
    }

    /// <summary>Recreates a cupcake that was not eaten on an earlier visit.</summary>
    /// <remarks>
    /// The kind of the cupcake was saved both as an ID and as an index. The order of the kinds may have changed since
    /// then, so the index is only used if no kind has this ID any more.
    /// </remarks>
    private void RestoreCupcake()
    {
        if (Saved is not { } saved || saved.Load(StageKey, "") != _currentStageName) return;
        int last = LoadLastUsed();
        Create(last < 0 ? saved.Load(TypeKey, Index) : last, isRestored: true);
    }

    private void Create(int kind, bool isRestored)
    {
        if (kind < 0 || kind >= Kinds.Count) return;
        if (Kinds[kind].CupcakePrefab is not { KeyIsValid: true } template) return;
        RemoveCupcake();
        _cupcake = template.Instantiate()
            .WhenLoaded<CupcakeController>(cupcake => PlaceCupcake(cupcake, kind, isRestored));
    }

    private void PlaceCupcake(CupcakeController cupcake, int kind, bool isRestored)
    {
        cupcake.EnableWithoutParticles = isRestored;
        cupcake.Transform.Position = isRestored ? LoadPosition() : FindPositionInFront(cupcake.Transform);
        cupcake.OnItemPickedUp += () => OnEaten(cupcake, kind);
        cupcake.Object.SetActive(true);
        if (!isRestored) SaveCupcake(kind, cupcake.Transform.Position);
    }

    /// <summary>
    /// Finds a position near the player character that is reachable and visible: not beyond a fence, and not behind a
    /// stack of crates.
    /// </summary>
    /// <remarks>
    /// If possible, the position is in front of the character and a step away from it. It is never on the spot of a
    /// bubble machine or an exit, which would start when the player sends the character to the cupcake.
    /// </remarks>
    private Vector3 FindPositionInFront(Transform cupcake)
    {
        if (_characters?.ActiveCharacter is not { SceneObject.Transform: { } transform } character)
            return cupcake.Position;
        foreach (float minDistance in (ReadOnlySpan<float>)[MinDistance, 0])
            foreach (float angle in Maths.AllAround)
            {
                var position = Find(angle);
                bool isFarEnough = Vector3.Distance(position, transform.Position) >= minDistance;
                if (isFarEnough && IsVisible(position) && !IsOnHotspot(position)) return position;
            }
        return Find(0);

        bool IsVisible(Vector3 position)
        {
            var bounds = new Box(position + new Vector3(0, CupcakeSize / 2, 0), new(CupcakeSize));
            return VisibilityChecks.IsInView(bounds) && !VisibilityChecks.IsOccluded(bounds, cupcake);
        }

        static bool IsOnHotspot(Vector3 position) => Objects.FindActive<Hotspot>().Any(hotspot =>
            (position - hotspot.Transform.Position).WithY(0).Length() < hotspot.StartVolume.Range);

        Vector3 Find(float angle)
        {
            var direction = Vector3.Transform(transform.Forward, Maths.Rotation(angle, Vector3.UnitY));
            var position = transform.Position + direction * PlacementDistance;
            _positionProvider.Process(ref position, character.GetCachedComponent<ICharacterNavigator>()?.Agent);
            return position;
        }
    }

    private void SaveCupcake(int kind, Vector3 position)
    {
        if (Saved is not { } saved) return;
        saved.Save(StageKey, _currentStageName);
        saved.Save(TypeKey, kind);
        saved.Save(PositionKey, string.Create(CultureInfo.InvariantCulture, $"{position.X},{position.Y},{position.Z}"));
        saved.Save();
    }

    /// <summary>Returns the saved position. If it can't be read, returns the entrance of the stage.</summary>
    private static Vector3 LoadPosition()
    {
        var parts = (Saved?.Load(PositionKey, "") ?? "").Split(',');
        if (parts.Length > 2 && Read(parts[0], out var x) && Read(parts[1], out var y) && Read(parts[2], out var z))
            return new(x, y, z);
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage;
        var entrance = stage?.Probes.FirstOrDefault()?.Transform.Position ?? Vector3.Zero;
        bool hasGround = Navigation.Nearest(entrance, float.PositiveInfinity, Navigation.AllAreas, out var ground);
        return hasGround ? ground.Point : entrance;

        static bool Read(string text, out float number) =>
            float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number)
            && float.IsFinite(number);
    }

    public void RemoveCupcake()
    {
        _cupcake?.Release();
        _cupcake = null;
    }

    // ---- Eating ----

    private void OnEaten(CupcakeController cupcake, int kind)
    {
        _eatenCupcake?.Release();
        (_eatenCupcake, _cupcake) = (_cupcake, null);
        cupcake.Vanished += _eatenCupcake!.Release;
        if (Saved is { } saved)
        {
            foreach (var key in (string[])[StageKey, TypeKey, PositionKey]) saved.Remove(key);
            saved.Save();
        }
        if (TrailOf(_characters?.ActiveCharacter) is not { } trailController) return;
        if (Kinds[kind].TrailPrefab is not { KeyIsValid: true } template) return;
        RemoveTrail();
        ShowTrail(trailController, TrailDuration);
        // Find the active character when the trail has been loaded, because the player may have switched characters in
        // the meantime.
        _trail = template.Instantiate().WhenLoaded(trail => AttachTrail(trail, TrailOf(_characters?.ActiveCharacter)));
    }

    private static CharacterTrailController? TrailOf(ICharacter? character) =>
        character?.GetCachedComponent<CharacterTrailController>();

    private static void ShowTrail(CharacterTrailController trailController, float seconds)
    {
        trailController.SetDuration(seconds);
        trailController.ShowTrail();
    }

    public void RemoveTrail()
    {
        _trail?.Release();
        _trail = null;
    }

    private void OnCharacterDeactivated(ICharactersService service, ICharacter character)
    {
        if (_trail is null || TrailOf(character) is not { } trailController) return;
        _cachedTimeRemaining = trailController.TimeRemaining;
        trailController.HideTrail();
    }

    private void OnCharacterActivated(ICharactersService service, ICharacter character)
    {
        if (_trail is null || _cachedTimeRemaining <= 0 || TrailOf(character) is not { } trailController) return;
        AttachTrail(_trail.Result, trailController);
        ShowTrail(trailController, _cachedTimeRemaining);
        _cachedTimeRemaining = 0;
    }

    private static void AttachTrail(SceneObject? trail, CharacterTrailController? trailController) =>
        trail?.Transform.SetParent(trailController?.Transform, keepWorld: false);
}
