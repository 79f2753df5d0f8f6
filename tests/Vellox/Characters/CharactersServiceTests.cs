using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

public sealed class CharactersServiceTests : IDisposable
{
    private readonly Play play = new();
    private readonly CharactersService characters = new([Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy"), Resources.Load<CharacterDescriptorAsset>("Friends/Known/Brisa"),
        Resources.Load<CharacterDescriptorAsset>("Friends/Known/Coralie"), null]);
    private readonly List<string> events = [];

    public CharactersServiceTests()
    {
        characters.CharacterLoaded += (_, character) => events.Add("loaded " + character.ID);
        characters.CharacterLoadFailed += (_, id) => events.Add("failed " + id);
        characters.CharacterActivated += (_, character) => events.Add("activated " + character.ID);
        characters.CharacterDeactivated += (_, character) => events.Add("deactivated " + character.ID);
    }

    public void Dispose() => play.Dispose();

    [Fact]
    public void Repeated_load_requests_create_one_character()
    {
        characters.Load("Tansy");
        characters.Load("TANSY");
        play.StepUntil(() => characters.GetCharacter("tansy") is not null);
        play.Step(3);
        Assert.Equal(["loaded Tansy"], events);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void UnloadAll_cancels_characters_that_are_being_loaded()
    {
        characters.Load("Tansy");
        characters.UnloadAll();
        characters.Load("Brisa");
        play.StepUntil(() => characters.AllCharacters.Count > 0);
        play.Step(3);
        Assert.Equal(["failed Tansy", "loaded Brisa"], events);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Character_is_loaded_again_after_its_object_was_destroyed()
    {
        CoreServices.Set<ICharactersService>(characters);
        var activator = new Kestry.Characters.CharacterActivator();
        for (int i = 0; i < 2; i++)
        {
            activator.ActivateCharacter("Tansy");
            play.StepUntil(() => characters.ActiveCharacter?.SceneObject is not null);
            Objects.Destroy(characters.ActiveCharacter!.SceneObject!);
            play.Step();
        }
    }

    [Fact]
    public void Activating_a_character_deactivates_the_previous_one()
    {
        characters.Load("Tansy");
        characters.Load("Brisa");
        play.StepUntil(() => characters.AllCharacters.Count == 2);
        events.Clear();
        characters.ActiveCharacter = characters.GetCharacter("Tansy");
        characters.ActiveCharacter = characters.GetCharacter("Brisa");
        characters.ActiveCharacter = characters.GetCharacter("Brisa");
        characters.Unload(characters.GetCharacter("Brisa")!);
        Assert.Null(characters.ActiveCharacter);
        Assert.Equal(["activated Tansy", "deactivated Tansy", "activated Brisa", "deactivated Brisa", "activated Brisa"], events);
        play.Step();
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Activating_a_character_in_a_handler_notifies_all_handlers_in_order()
    {
        foreach (var id in (string[])["Tansy", "Brisa"]) characters.Load(id);
        play.StepUntil(() => characters.AllCharacters.Count == 2);
        string? lastActivated = null;
        characters.CharacterActivated += (_, character) =>
        {
            if (character.ID == "Tansy") characters.ActiveCharacter = characters.GetCharacter("Brisa");
        };
        characters.CharacterActivated += (_, character) => lastActivated = character.ID;
        characters.ActiveCharacter = characters.GetCharacter("Tansy");
        Assert.Equal(("Brisa", "Brisa"), (characters.ActiveCharacter!.ID, lastActivated));
    }

    [Fact]
    public void Duplicate_character_IDs_throw() =>
        Assert.Throws<ArgumentException>(() => new CharactersService([Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy"), Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy")]));

    [Fact]
    public void CharacterActivator_reports_unknown_characters()
    {
        CoreServices.Set<ICharactersService>(characters);
        var activator = new Characters.CharacterActivator();
        activator.ActivationFailed += id => events.Add("activator failed " + id);
        activator.ActivationCompleted += character => events.Add("activator completed " + character.ID);
        activator.ActivateCharacter("Unknown");
        activator.ActivateCharacter("Tansy");
        play.StepUntil(() => characters.ActiveCharacter is not null);
        Assert.Equal(["failed Unknown", "activator failed Unknown", "loaded Tansy", "activated Tansy", "activator completed Tansy"], events);
    }

    /// <summary>Tansy is loaded already. Loading the others takes a while.</summary>
    [Theory, InlineData("Brisa", "Tansy"), InlineData("Brisa", "Coralie"), InlineData("Coralie", "Brisa", "Coralie")]
    public void Last_requested_character_is_activated(params string[] requested)
    {
        CoreServices.Set<ICharactersService>(characters);
        characters.Load("Tansy");
        play.StepUntil(() => characters.GetCharacter("Tansy") is not null);
        var activator = new Characters.CharacterActivator();
        foreach (var id in requested) activator.ActivateCharacter(id);
        play.StepUntil(() => requested.All(id => characters.GetCharacter(id) is not null));
        play.Step(3);
        Assert.Equal(["activated " + requested[^1]], events.Where(static text => text.StartsWith("activated")));
    }
}
