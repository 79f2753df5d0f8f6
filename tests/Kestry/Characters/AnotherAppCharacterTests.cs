using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Tests.Characters;

/// <summary>Friends who are written with no more than they need.</summary>
public sealed class AnotherAppCharacterTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private CharactersService Invite(string id, string idInTemplate, string parts = "\"#:CharacterNavigator\"")
    {
        _content.Write("farm/Friend.template.json", $$"""
            {"name": "Friend", "components": [{"type": "CharacterBehaviour", "_id": "{{idInTemplate}}", "_components": [{{parts}}]}, {"type": "CharacterNavigator"}, {"type": "Navigator"}]}
            """);
        _content.Write("farm/Card.asset.json", $$"""{"type": "CharacterDescriptorAsset", "_data": {"_id": "{{id}}", "_template": "Friend"} }""");
        var friends = new CharactersService([Resources.Load<CharacterDescriptorAsset>("Card")]);
        CoreServices.Set<ICharactersService>(friends);
        return friends;
    }

    [Fact]
    public void Who_has_no_more_than_she_needs_walks_where_she_is_sent()
    {
        Objects.New("Yard").Add<NavigationMesh>().Outline = [new(-5, -5), new(5, -5), new(5, 5), new(-5, 5)];
        var friends = Invite("Duck", "Duck");
        new CharacterActivator().ActivateCharacter("Duck");
        _play.StepUntil(() => friends.ActiveCharacter is not null);
        var target = Objects.New("Target").Add<CharacterNavigatorTarget>();
        var duck = friends.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
        duck.SetTarget(target);
        target.SetPosition(new(3, 0, 0));
        _play.StepUntil(() => Vector3.Distance(duck.SceneObject!.Transform.Position, target.Position) < 0.1f);
        Assert.Empty(_play.LogLines);
    }

    [Fact]
    public void Who_lists_none_of_her_components_is_told()
    {
        Invite("Duck", "Duck", parts: "").Load("Duck");
        _play.StepFor(0.1f);
        Assert.Contains("lists none of her components", Assert.Single(_play.LogLines));
    }

    [Theory]
    [InlineData("Dukc", "Duck", "nobody with a template is called \"Dukc\" (is \"Duck\" meant?); nobody comes")]
    [InlineData("Duck", "", "the template of \"Duck\" has another _id, \"\": she is not found again, and each time one more comes")]
    public void A_misspelt_name_is_told(string asked, string idInTemplate, string told)
    {
        var friends = Invite("Duck", idInTemplate);
        for (int i = 0; i < 2; i++)
        {
            friends.Load(asked);
            _play.StepFor(0.1f);
        }
        Assert.Equal([told], _play.LogLines);
    }
}
