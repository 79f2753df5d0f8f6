using System.Globalization;
using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Saving;
using Kestry.Theatre;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>
/// Lays out one cupcake after the other, of each kind in turn. One that nobody has eaten lies there again on the next visit. The trail of the last
/// one goes with the child from friend to friend.
/// </summary>
public sealed class CupcakeService : ICupcakeService, IDisposable
{
    private const string AssetData = "Cupcakes/Kinds";
    private const string LastUsedKey = "CupcakeLastUsed", StageKey = "CupcakeSavedStage", TypeKey = "CupcakeSavedType", PositionKey = "CupcakeSavedPosition";
    /// <summary>Metres.</summary>
    private const float Ahead = 2, Least = 1.2f, Size = 0.7f;

    private readonly CupcakeConfiguration _configuration;
    private readonly string _currentStageName;
    private readonly Handle<CupcakeAssetData> _assetData;
    private readonly NavMeshPositionProvider _reachable = new(Vector3.Zero);
    private readonly ICharactersService? _characters = CoreServices.Get<ICharactersService>();
    private Handle<SceneObject>? _cupcake, _eatenCupcake, _trail;
    private int _index = -1;
    private float _cachedTimeRemaining;

    public static CupcakeService CreateService(string stageName)
    {
        var configuration = DynamicConfiguration.Create<CupcakeConfiguration>();
        configuration.Load();
        return new(configuration, stageName);
    }

    public CupcakeService(CupcakeConfiguration configuration, string stageName)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        (_configuration, _currentStageName) = (configuration, stageName);
        _assetData = Content.Load<CupcakeAssetData>(AssetData).WhenLoaded(_ => LayRememberedOne());
        if (_characters is null) return;
        _characters.CharacterActivated += OnCharacterActivated;
        _characters.CharacterDeactivated += OnCharacterDeactivated;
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

    // ---- Which one ----

    private IReadOnlyList<CupcakeData> Kinds => _assetData.Result?.CupcakeDatas ?? [];
    private static SaveManager? Saved => SaveManagerAvailable ? SaveManager.Instance : null;

    /// <summary>Of the kind that came last.</summary>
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

    /// <summary>-1 when none was, or it is gone.</summary>
    private int LoadLastUsed() => Saved?.Load(LastUsedKey, "") is { } last ? Kinds.ToList().FindIndex(kind => kind.ID == last) : -1;

    public AssetReference? GetNextCupcakeIconReference() => Kinds.Count == 0 ? null : Kinds[(Index + 1) % Kinds.Count].IconTextureReference;

    // ---- It is laid out ----

    public void CreateCupcake()
    {
        if (Kinds.Count == 0) return;
        Index = (Index + 1) % Kinds.Count;
        Create(Index, isRemembered: false);
    }

    /// <summary>It is of the kind that came last. That one's number may be another one's by now, and counts only where its name is not known.</summary>
    private void LayRememberedOne()
    {
        if (Saved is not { } saved || saved.Load(StageKey, "") != _currentStageName) return;
        int last = LoadLastUsed();
        Create(last < 0 ? saved.Load(TypeKey, Index) : last, isRemembered: true);
    }

    private void Create(int kind, bool isRemembered)
    {
        if (kind < 0 || kind >= Kinds.Count || Kinds[kind].CupcakePrefab is not { KeyIsValid: true } template) return;
        RemoveCupcake();
        _cupcake = template.Instantiate().WhenLoaded<CupcakeController>(cupcake => Lay(cupcake, kind, isRemembered));
    }

    private void Lay(CupcakeController cupcake, int kind, bool isRemembered)
    {
        cupcake.EnableWithoutParticles = isRemembered;
        cupcake.Transform.Position = isRemembered ? LoadPosition() : PlaceBeforeFriend(cupcake.Transform);
        cupcake.OnItemPickedUp += () => Eat(cupcake, kind);
        cupcake.Object.SetActive(true);
        if (!isRemembered) Remember(kind, cupcake.Transform.Position);
    }

    /// <summary>Where she sees it, and has a step to go: not beyond a fence, nor behind a stack of crates.</summary>
    private Vector3 PlaceBeforeFriend(Transform cupcake)
    {
        if (_characters?.ActiveCharacter is not { SceneObject.Transform: { } friend } character) return cupcake.Position;
        foreach (float least in (ReadOnlySpan<float>)[Least, 0])
            foreach (float turn in Maths.AllAround)
                if (Find(turn) is var place && Vector3.Distance(place, friend.Position) >= least && IsSeen(place)) return place;
        return Find(0);

        bool IsSeen(Vector3 place) =>
            new Box(place + new Vector3(0, Size / 2, 0), new(Size)) is var cake && VisibilityChecks.IsInView(cake) && !VisibilityChecks.IsOccluded(cake, cupcake);

        Vector3 Find(float turn)
        {
            var place = friend.Position + Vector3.Transform(friend.Forward, Maths.Rotation(turn, Vector3.UnitY)) * Ahead;
            _reachable.Process(ref place, character.GetCachedComponent<ICharacterNavigator>()?.Agent);
            return place;
        }
    }

    private void Remember(int kind, Vector3 place)
    {
        if (Saved is not { } saved) return;
        saved.Save(StageKey, _currentStageName);
        saved.Save(TypeKey, kind);
        saved.Save(PositionKey, string.Create(CultureInfo.InvariantCulture, $"{place.X},{place.Y},{place.Z}"));
        saved.Save();
    }

    /// <summary>What cannot be read means where one arrives.</summary>
    private static Vector3 LoadPosition()
    {
        var parts = (Saved?.Load(PositionKey, "") ?? "").Split(',');
        if (parts.Length > 2 && Read(parts[0], out var x) && Read(parts[1], out var y) && Read(parts[2], out var z)) return new(x, y, z);
        var entry = (CoreServices.Get<ITheatreService>()?.ActiveStage as Stages.Stage)?.Probes.FirstOrDefault()?.Transform.Position ?? Vector3.Zero;
        return Navigation.Nearest(entry, float.PositiveInfinity, Navigation.AllAreas, out var ground) ? ground.Point : entry;

        static bool Read(string text, out float number) => float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
    }

    public void RemoveCupcake()
    {
        _cupcake?.Release();
        _cupcake = null;
    }

    // ---- It is eaten ----

    private void Eat(CupcakeController cupcake, int kind)
    {
        _eatenCupcake?.Release();
        (_eatenCupcake, _cupcake) = (_cupcake, null);
        cupcake.Vanished += _eatenCupcake!.Release;
        if (Saved is { } saved)
        {
            foreach (var key in (string[])[StageKey, TypeKey, PositionKey]) saved.Remove(key);
            saved.Save();
        }
        if (TrailOf(_characters?.ActiveCharacter) is not { } carrier || Kinds[kind].TrailPrefab is not { KeyIsValid: true } template) return;
        RemoveTrail();
        Show(carrier, TrailDuration);
        _trail = template.Instantiate().WhenLoaded(trail => Hang(trail, TrailOf(_characters?.ActiveCharacter)));    // friends may change until then
    }

    private static CharacterTrailController? TrailOf(ICharacter? character) => character?.GetCachedComponent<CharacterTrailController>();

    private static void Show(CharacterTrailController carrier, float seconds)
    {
        carrier.SetDuration(seconds);
        carrier.ShowTrail();
    }

    public void RemoveTrail()
    {
        _trail?.Release();
        _trail = null;
    }

    private void OnCharacterDeactivated(ICharactersService service, ICharacter character)
    {
        if (_trail is null || TrailOf(character) is not { } carrier) return;
        _cachedTimeRemaining = carrier.TimeRemaining;
        carrier.HideTrail();
    }

    private void OnCharacterActivated(ICharactersService service, ICharacter character)
    {
        if (_trail is null || _cachedTimeRemaining <= 0 || TrailOf(character) is not { } carrier) return;
        Hang(_trail.Result, carrier);
        Show(carrier, _cachedTimeRemaining);
        _cachedTimeRemaining = 0;
    }

    private static void Hang(SceneObject? trail, CharacterTrailController? carrier) => trail?.Transform.SetParent(carrier?.Transform, keepWorld: false);
}
