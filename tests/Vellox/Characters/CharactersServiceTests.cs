using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

public sealed class CharactersServiceTests : IDisposable
{
    private readonly Play _play = new();
    private readonly CharactersService _characters = new([
        Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy"),
        Resources.Load<CharacterDescriptorAsset>("Friends/Known/Brisa"),
        Resources.Load<CharacterDescriptorAsset>("Friends/Known/Coralie"),
        null]);
    private readonly List<string> _events = [];

    public CharactersServiceTests()
    {
        _characters.CharacterLoaded += (_, character) => _events.Add("loaded " + character.ID);
        _characters.CharacterLoadFailed += (_, id) => _events.Add("failed " + id);
        _characters.CharacterActivated += (_, character) => _events.Add("activated " + character.ID);
        _characters.CharacterDeactivated += (_, character) => _events.Add("deactivated " + character.ID);
    }

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Repeated_load_requests_create_one_character()
    {
        _characters.Load("Tansy");
        _characters.Load("TANSY");
        _play.StepUntil(() => _characters.GetCharacter("tansy") is not null);
        _play.Step(3);
        Assert.Equal(["loaded Tansy"], _events);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void UnloadAll_cancels_characters_that_are_being_loaded()
    {
        _characters.Load("Tansy");
        _characters.UnloadAll();
        _characters.Load("Brisa");
        _play.StepUntil(() => _characters.AllCharacters.Count > 0);
        _play.Step(3);
        Assert.Equal(["failed Tansy", "loaded Brisa"], _events);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Character_is_loaded_again_after_its_object_was_destroyed()
    {
        CoreServices.Set<ICharactersService>(_characters);
        var activator = new Kestry.Characters.CharacterActivator();
        for (int i = 0; i < 2; i++)
        {
            activator.ActivateCharacter("Tansy");
            _play.StepUntil(() => _characters.ActiveCharacter?.SceneObject is not null);
            Objects.Destroy(_characters.ActiveCharacter!.SceneObject!);
            _play.Step();
        }
    }

    [Fact]
    public void Activating_a_character_deactivates_the_previous_one()
    {
        _characters.Load("Tansy");
        _characters.Load("Brisa");
        _play.StepUntil(() => _characters.AllCharacters.Count == 2);
        _events.Clear();
        _characters.ActiveCharacter = _characters.GetCharacter("Tansy");
        _characters.ActiveCharacter = _characters.GetCharacter("Brisa");
        _characters.ActiveCharacter = _characters.GetCharacter("Brisa");
        _characters.Unload(_characters.GetCharacter("Brisa")!);
        Assert.Null(_characters.ActiveCharacter);
        Assert.Equal(["activated Tansy", "deactivated Tansy", "activated Brisa", "deactivated Brisa", "activated Brisa"], _events);
        _play.Step();
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Activating_a_character_in_a_handler_notifies_all_handlers_in_order()
    {
        foreach (var id in (string[])["Tansy", "Brisa"]) _characters.Load(id);
        _play.StepUntil(() => _characters.AllCharacters.Count == 2);
        string? lastActivated = null;
        _characters.CharacterActivated += (_, character) =>
        {
            if (character.ID == "Tansy") _characters.ActiveCharacter = _characters.GetCharacter("Brisa");
        };
        _characters.CharacterActivated += (_, character) => lastActivated = character.ID;
        _characters.ActiveCharacter = _characters.GetCharacter("Tansy");
        Assert.Equal(("Brisa", "Brisa"), (_characters.ActiveCharacter!.ID, lastActivated));
    }

    [Fact]
    public void Duplicate_character_IDs_throw()
    {
        var tansy = Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy");
        Assert.Throws<ArgumentException>(() => new CharactersService([tansy, tansy]));
    }

    [Fact]
    public void CharacterActivator_reports_unknown_characters()
    {
        CoreServices.Set<ICharactersService>(_characters);
        var activator = new Characters.CharacterActivator();
        activator.ActivationFailed += id => _events.Add("activator failed " + id);
        activator.ActivationCompleted += character => _events.Add("activator completed " + character.ID);
        activator.ActivateCharacter("Unknown");
        activator.ActivateCharacter("Tansy");
        _play.StepUntil(() => _characters.ActiveCharacter is not null);
        Assert.Equal(["failed Unknown", "activator failed Unknown", "loaded Tansy", "activated Tansy", "activator completed Tansy"], _events);
    }

    /// <summary>Tansy is loaded already. Loading the others takes a while.</summary>
    [Theory, InlineData("Brisa", "Tansy"), InlineData("Brisa", "Coralie"), InlineData("Coralie", "Brisa", "Coralie")]
    public void Last_requested_character_is_activated(params string[] requested)
    {
        CoreServices.Set<ICharactersService>(_characters);
        _characters.Load("Tansy");
        _play.StepUntil(() => _characters.GetCharacter("Tansy") is not null);
        var activator = new Characters.CharacterActivator();
        foreach (var id in requested) activator.ActivateCharacter(id);
        _play.StepUntil(() => requested.All(id => _characters.GetCharacter(id) is not null));
        _play.Step(3);
        Assert.Equal(["activated " + requested[^1]], _events.Where(static text => text.StartsWith("activated")));
    }
}
