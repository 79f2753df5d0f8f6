using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Tests;

public sealed class TokenTests : IDisposable
{
    public sealed class Bead : TokenBehaviour;

    /// <summary>A spawn animation that ends when the test calls <see cref="Land"/>.</summary>
    public sealed class Flight : TokenSpawnBehaviour
    {
        public override void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay) =>
            Transform.Position = finalPosition;
        public void Land() => OnCompleted();
    }

    private readonly Play _play = new();
    private readonly TestContent _content = new();

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private TokensService CreateService()
    {
        _content.Write("room/Bead.template.json", """{"name": "Bead", "components": [{"type": "SphereCollider"}, {"type": "Flight"}, {"type": "Bead", "_collider": "#", "_spawnBehaviour": "#"}, {"type": "TokenAutoCollector", "_delay": 2}]}""");
        _content.Write("room/Known.asset.json", """{"type": "TokenDescriptorAsset", "_data": {"_id": "Bead", "_template": "Bead"}}""");
        return new([Resources.Load<TokenDescriptorAsset>("Known")]);
    }

    [Fact]
    public void Token_is_collected_automatically_if_the_player_does_not_collect_it()
    {
        var service = CreateService();
        service.SetPositionProvider("bead", new NavMeshPositionProvider(new(0, 0.2f, 0)));
        var tokens = new List<IToken>();
        service.GetTokenAsync("BEAD", new(1, 0, 1), Quaternion.Identity, null, tokens.Add, skipPlaceOnNavMesh: false);
        service.GetTokenAsync("Bead", new(1, 0, 1), Quaternion.Identity, null, tokens.Add, skipPlaceOnNavMesh: true);
        service.GetTokenAsync("Nothing", default, Quaternion.Identity, null, tokens.Add, skipPlaceOnNavMesh: true);
        Assert.Empty(tokens);
        _play.StepUntil(() => tokens.Count == 2);
        Assert.Equal([0.2f, 0], tokens.Select(token => token.SceneObject!.Transform.Position.Y));

        var bead = tokens[0].SceneObject!;
        var events = new List<string>();
        tokens[0].SpawningStarted += _ => events.Add("spawning started");
        tokens[0].SpawningEnded += _ => events.Add("spawning ended");
        tokens[0].CollectionStarted += _ => events.Add("collection started");
        tokens[0].CollectionEnded += _ => events.Add("collection ended");
        bead.Get<Bead>()!.Spawn(default, new(3, 0, 0), 0);
        Assert.False(bead.Get<Collider>()!.Enabled);
        bead.Get<Flight>()!.Land();
        Assert.True(bead.Get<Collider>()!.Enabled);
        Assert.Equal(["spawning started", "spawning ended"], events);

        // The player does not collect the token.
        _play.StepFor(1.8f);
        Assert.Equal(2, events.Count);
        _play.StepFor(0.4f);
        Assert.Equal(["spawning started", "spawning ended", "collection started", "collection ended"], events);
    }

    [Fact]
    public void Request_for_an_unknown_token_fails_in_a_later_frame()
    {
        int failures = 0;
        CreateService().GetTokenAsync(
            "Nothing", default, Quaternion.Identity, null, null, skipPlaceOnNavMesh: true, failed: () => failures++);
        Assert.Equal(0, failures);
        _play.Step(3);
        Assert.Equal(1, failures);
    }

    private sealed class Row : TokenFormation
    {
        public List<int> GroupSizes { get; } = [];

        public override void Spawn(Transform? parent) { }

        protected override void OnAllTokensReceived(IList<IToken> tokens)
        {
            GroupSizes.Add(tokens.Count);
            tokens.Clear();
        }
    }

    /// <param name="results">
    /// "+" for each token that was created, "-" for each token that could not be created. Each group consists of three
    /// tokens.
    /// </param>
    /// <param name="groupSizes">Number of tokens in each group that was laid out.</param>
    [Theory, InlineData("+++ +++", new[] { 3, 3 }), InlineData("+-+ +++", new[] { 2, 3 }), InlineData("--- -++ +++", new[] { 2, 3 })]
    public void Token_formation_is_arranged_once_every_request_has_ended(string results, int[] groupSizes)
    {
        using var row = new Row { Count = 3 };
        foreach (char result in results)
            if (result == '+') row.OnTokenReceived(Objects.New("Bead").Add<Bead>());
            else if (result == '-') row.OnTokenFailed();
        Assert.Equal(groupSizes, row.GroupSizes);
    }

    [Fact]
    public void Token_keeps_its_local_position_if_the_parent_moves_during_loading()
    {
        var tray = Objects.New("Tray").Transform;
        SceneObject? bead = null;
        CreateService().GetTokenAsync(
            "Bead", new(1, 0, 1), Quaternion.Identity, tray, token => bead = token.SceneObject, skipPlaceOnNavMesh: true);
        tray.Position = new(0, -3, 0);
        _play.StepUntil(() => bead is not null);
        Assert.Equal(new(1, -3, 1), bead!.Transform.Position);
    }
}
