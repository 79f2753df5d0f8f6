using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Tests.Characters;

/// <summary>Tests characters whose templates contain only the required components.</summary>
public sealed class CharacterTemplateTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private CharactersService CreateService(string id, string idInTemplate, string components = "\"#:CharacterNavigator\"")
    {
        _content.Write("farm/Friend.template.json", $$"""
            {"name": "Friend", "components": [{"type": "CharacterBehaviour", "_id": "{{idInTemplate}}", "_components": [{{components}}]}, {"type": "CharacterNavigator"}, {"type": "Navigator"}]}
            """);
        _content.Write("farm/Card.asset.json", $$"""{"type": "CharacterDescriptorAsset", "_data": {"_id": "{{id}}", "_template": "Friend"} }""");
        var characters = new CharactersService([Resources.Load<CharacterDescriptorAsset>("Card")]);
        CoreServices.Set<ICharactersService>(characters);
        return characters;
    }

    [Fact]
    public void Character_with_a_minimal_template_walks_to_its_target()
    {
        Objects.New("Yard").Add<NavigationMesh>().Outline = [new(-5, -5), new(5, -5), new(5, 5), new(-5, 5)];
        var characters = CreateService("Duck", "Duck");
        new CharacterActivator().ActivateCharacter("Duck");
        _play.StepUntil(() => characters.ActiveCharacter is not null);
        var target = Objects.New("Target").Add<CharacterNavigatorTarget>();
        var duck = characters.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        duck.SetTarget(target);
        target.SetPosition(new(3, 0, 0));
        _play.StepUntil(() => Vector3.Distance(duck.SceneObject!.Transform.Position, target.Position) < 0.1f);
        Assert.Empty(_play.LogLines);
    }

    [Fact]
    public void Character_template_that_lists_no_components_is_logged()
    {
        CreateService("Duck", "Duck", components: "").Load("Duck");
        _play.StepFor(0.1f);
        Assert.Contains("lists no \"_components\"", Assert.Single(_play.LogLines));
    }

    [Theory]
    [InlineData("Dukc", "Duck", "no character with a template has the ID \"Dukc\" (is \"Duck\" meant?); nothing is loaded")]
    [InlineData("Duck", "", "the template of \"Duck\" has another \"_id\", \"\": the character cannot be found and is loaded again each time")]
    public void Unknown_or_inconsistent_character_ID_is_logged_once(string id, string idInTemplate, string message)
    {
        var characters = CreateService("Duck", idInTemplate);
        for (int i = 0; i < 2; i++)
        {
            characters.Load(id);
            _play.StepFor(0.1f);
        }
        Assert.Equal([message], _play.LogLines);
    }
}
