using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

public sealed class CharactersServiceTests : IDisposable
{
    private readonly Play play = new();
    private readonly CharactersService friends = new([Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy"), Resources.Load<CharacterDescriptorAsset>("Friends/Known/Brisa"),
        Resources.Load<CharacterDescriptorAsset>("Friends/Known/Coralie"), null]);
    private readonly List<string> told = [];

    public CharactersServiceTests()
    {
        friends.CharacterLoaded += (_, character) => told.Add("loaded " + character.ID);
        friends.CharacterLoadFailed += (_, id) => told.Add("no " + id);
        friends.CharacterActivated += (_, character) => told.Add("plays " + character.ID);
        friends.CharacterDeactivated += (_, character) => told.Add("leaves " + character.ID);
    }

    public void Dispose() => play.Dispose();

    [Fact]
    public void Those_who_ask_while_she_is_on_her_way_get_the_same_one()
    {
        friends.Load("Tansy");
        friends.Load("TANSY");
        play.StepUntil(() => friends.GetCharacter("tansy") is not null);
        play.Step(3);
        Assert.Equal(["loaded Tansy"], told);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Nobody_comes_to_a_place_that_was_left_meanwhile()
    {
        friends.Load("Tansy");
        friends.UnloadAll();
        friends.Load("Brisa");
        play.StepUntil(() => friends.AllCharacters.Count > 0);
        play.Step(3);
        Assert.Equal(["no Tansy", "loaded Brisa"], told);
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Who_has_gone_with_her_place_comes_anew()
    {
        CoreServices.Set<ICharactersService>(friends);
        var activator = new Kestry.Characters.CharacterActivator();
        for (int place = 0; place < 2; place++)
        {
            activator.ActivateCharacter("Tansy");
            play.StepUntil(() => friends.ActiveCharacter?.SceneObject is not null);
            Objects.Destroy(friends.ActiveCharacter!.SceneObject!);
            play.Step();
        }
    }

    [Fact]
    public void One_is_played_at_a_time()
    {
        friends.Load("Tansy");
        friends.Load("Brisa");
        play.StepUntil(() => friends.AllCharacters.Count == 2);
        told.Clear();
        friends.ActiveCharacter = friends.GetCharacter("Tansy");
        friends.ActiveCharacter = friends.GetCharacter("Brisa");
        friends.ActiveCharacter = friends.GetCharacter("Brisa");
        friends.Unload(friends.GetCharacter("Brisa")!);
        Assert.Null(friends.ActiveCharacter);
        Assert.Equal(["plays Tansy", "leaves Tansy", "plays Brisa", "leaves Brisa", "plays Brisa"], told);
        play.Step();
        Assert.Single(Objects.FindActive<CharacterBehaviour>());
    }

    [Fact]
    public void Who_is_asked_for_on_hearing_of_another_one_comes_after_her()
    {
        foreach (var id in (string[])["Tansy", "Brisa"]) friends.Load(id);
        play.StepUntil(() => friends.AllCharacters.Count == 2);
        string? heard = null;
        friends.CharacterActivated += (_, character) =>
        {
            if (character.ID == "Tansy") friends.ActiveCharacter = friends.GetCharacter("Brisa");
        };
        friends.CharacterActivated += (_, character) => heard = character.ID;
        friends.ActiveCharacter = friends.GetCharacter("Tansy");
        Assert.Equal(("Brisa", "Brisa"), (friends.ActiveCharacter!.ID, heard));
    }

    [Fact]
    public void A_name_stands_for_one_only() =>
        Assert.Throws<ArgumentException>(() => new CharactersService([Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy"), Resources.Load<CharacterDescriptorAsset>("Friends/Known/Tansy")]));

    [Fact]
    public void Who_waits_for_somebody_unknown_is_told()
    {
        CoreServices.Set<ICharactersService>(friends);
        var activator = new Characters.CharacterActivator();
        activator.ActivationFailed += id => told.Add("cannot play " + id);
        activator.ActivationCompleted += character => told.Add("can play " + character.ID);
        activator.ActivateCharacter("Nobody");
        activator.ActivateCharacter("Tansy");
        play.StepUntil(() => friends.ActiveCharacter is not null);
        Assert.Equal(["no Nobody", "cannot play Nobody", "loaded Tansy", "plays Tansy", "can play Tansy"], told);
    }

    /// <summary>Tansy is there already, and the others are on their way for a while.</summary>
    [Theory, InlineData("Brisa", "Tansy"), InlineData("Brisa", "Coralie"), InlineData("Coralie", "Brisa", "Coralie")]
    public void Who_was_asked_for_last_is_played(params string[] asked)
    {
        CoreServices.Set<ICharactersService>(friends);
        friends.Load("Tansy");
        play.StepUntil(() => friends.GetCharacter("Tansy") is not null);
        var activator = new Characters.CharacterActivator();
        foreach (var id in asked) activator.ActivateCharacter(id);
        play.StepUntil(() => asked.All(id => friends.GetCharacter(id) is not null));
        play.Step(3);
        Assert.Equal(["plays " + asked[^1]], told.Where(static news => news.StartsWith("plays")));
    }
}
