namespace Kestry.Characters;

/// <summary>The IDs of characters are case-insensitive.</summary>
public sealed class CharactersService : ICharactersService, IDisposable
{
    private readonly Dictionary<string, ICharacter> _characters = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, ICharacterDescriptor> _descriptors = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, Handle<SceneObject>> _pending = new(StringComparer.OrdinalIgnoreCase);
    private readonly List<Handle<SceneObject>> _handles = [];
    private readonly CoalescedChange<ICharacter> _activation;
    private ICharacter? _activeCharacter;

    public CharactersService() => _activation = new(Activate);

    public CharactersService(IEnumerable<ICharacterDescriptor?> descriptors) : this()
    {
        ArgumentNullException.ThrowIfNull(descriptors);
        foreach (var descriptor in descriptors)
            if (descriptor is not null) _descriptors.Add(descriptor.ID, descriptor);
    }

    public event Action<ICharactersService, ICharacter>? CharacterActivated;
    public event Action<ICharactersService, ICharacter>? CharacterDeactivated;
    public event Action<ICharactersService, ICharacter>? CharacterLoaded;
    public event Action<ICharactersService, string>? CharacterLoadFailed;

    // ---- Characters ----

    public ICharacter? ActiveCharacter
    {
        get => _activeCharacter;
        set => _activation.Request(value ?? throw new ArgumentNullException("character"));
    }

    private void Activate(ICharacter character)
    {
        if (_activeCharacter is { } previous) Guard.Raise(CharacterDeactivated, this, previous);
        _activeCharacter = character;
        Guard.Raise(CharacterActivated, this, character);
    }

    public IReadOnlyCollection<ICharacter> AllCharacters => _characters.Values;

    /// <remarks>Ignores characters that were destroyed with their stage, so that they can be loaded again.</remarks>
    public ICharacter? GetCharacter(string id) =>
        _characters.GetValueOrDefault(id) is { SceneObject: not null } character ? character : null;

    public ICharacterDescriptor? GetDescriptor(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _descriptors.GetValueOrDefault(id);
    }

    public ICharacterDescriptor? GetDescriptor(string id, Dictionary<string, object?>? parameters) => GetDescriptor(id);

    // ---- Loading ----

    public void Load(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_pending.ContainsKey(id)) return;
        if (GetDescriptor(id)?.TemplateReference is not { } template)
        {
            Log.WarnOnce($"no character with a template has the ID \"{id}\"{Spelling.Hint(id, _descriptors.Keys)}; nothing is loaded");
            Guard.Raise(CharacterLoadFailed, this, id);
            return;
        }
        var handle = template.Instantiate();
        _pending[id] = handle;
        _handles.Add(handle);
        handle.Completed += done => OnInstantiated(id, done);
    }

    public void Load(string id, Dictionary<string, object?>? parameters) => Load(id);

    private void OnInstantiated(string id, Handle<SceneObject> handle)
    {
        _pending.Remove(id);
        if (handle.Result?.Get<ICharacter>() is not { } character)
        {
            if (handle.Error is { } error) Log.Exception(error);
            else Log.Error($"the template of \"{id}\" has no CharacterBehaviour on its root; nothing is loaded");
            Release(handle);
            Guard.Raise(CharacterLoadFailed, this, id);
            return;
        }
        if (!string.Equals(character.ID, id, StringComparison.OrdinalIgnoreCase))
            Log.WarnOnce($"the template of \"{id}\" has another \"_id\", \"{character.ID}\": the character cannot be found and is loaded again each time");
        if (character.GetCachedComponent<Component>() is null)
            Log.WarnOnce($"the template of \"{id}\" lists no \"_components\", such as \"#:CharacterNavigator\", so other code cannot access them");
        if (character.ID.Length > 0) _characters[character.ID] = character;
        Guard.Raise(CharacterLoaded, this, character);
    }

    // ---- Unloading ----

    public void Unload(ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (ReferenceEquals(character, _activeCharacter)) _activeCharacter = null;
        _characters.Remove(character.ID);
        if (character.SceneObject is not { } sceneObject) return;
        for (int i = _handles.Count - 1; i >= 0; i--)
            if (ReferenceEquals(_handles[i].Result, sceneObject)) Release(_handles[i]);
    }

    public void UnloadAll()
    {
        _activeCharacter = null;
        _characters.Clear();
        string[] cancelled = [.. _pending.Keys];
        _pending.Clear();
        while (_handles.Count > 0) Release(_handles[^1]);
        foreach (string id in cancelled) Guard.Raise(CharacterLoadFailed, this, id);
    }

    private void Release(Handle<SceneObject> handle)
    {
        _handles.Remove(handle);
        handle.Release();
    }

    public void Dispose()
    {
        UnloadAll();
        _descriptors.Clear();
        CharacterActivated = CharacterDeactivated = CharacterLoaded = null;
        CharacterLoadFailed = null;
    }
}
