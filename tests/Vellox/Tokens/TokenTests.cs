using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Tests;

public sealed class TokenTests : IDisposable
{
    /// <summary>One that flies to its place and away.</summary>
    public sealed class Bead : TokenBehaviour;

    public sealed class Flight : TokenSpawnBehaviour
    {
        public override void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay) => Transform.Position = finalPosition;
        public void Land() => OnCompleted();
    }

    private readonly Play play = new();
    private readonly ContentFolder content = new();

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private TokensService Service()
    {
        content.Write("room/Bead.template.json", """{"name": "Bead", "components": [{"type": "SphereCollider"}, {"type": "Flight"}, {"type": "Bead", "_collider": "#", "_spawnBehaviour": "#"}, {"type": "TokenAutoCollector", "_delay": 2}]}""");
        content.Write("room/Known.asset.json", """{"type": "TokenDescriptorAsset", "_data": {"_id": "Bead", "_template": "Bead"}}""");
        return new([Resources.Load<TokenDescriptorAsset>("Known")]);
    }

    [Fact]
    public void A_token_comes_where_it_can_be_fetched_and_waits_to_be_touched()
    {
        var service = Service();
        service.SetPositionProvider("bead", new NavMeshPositionProvider(new(0, 0.2f, 0)));
        var got = new List<IToken>();
        service.GetTokenAsync("BEAD", new(1, 0, 1), Quaternion.Identity, null, got.Add, skipPlaceOnNavMesh: false);
        service.GetTokenAsync("Bead", new(1, 0, 1), Quaternion.Identity, null, got.Add, skipPlaceOnNavMesh: true);
        service.GetTokenAsync("Nothing", default, Quaternion.Identity, null, got.Add, skipPlaceOnNavMesh: true);
        Assert.Empty(got);
        play.StepUntil(() => got.Count == 2);
        Assert.Equal([0.2f, 0], got.Select(token => token.SceneObject!.Transform.Position.Y));

        var bead = got[0].SceneObject!;
        var told = new List<string>();
        got[0].SpawningStarted += _ => told.Add("comes");
        got[0].SpawningEnded += _ => told.Add("lies");
        got[0].CollectionStarted += _ => told.Add("goes");
        got[0].CollectionEnded += _ => told.Add("is gone");
        bead.Get<Bead>()!.Spawn(default, new(3, 0, 0), 0);
        Assert.False(bead.Get<Collider>()!.Enabled);
        bead.Get<Flight>()!.Land();
        Assert.True(bead.Get<Collider>()!.Enabled);
        Assert.Equal(["comes", "lies"], told);

        // Nobody picks it up.
        play.StepFor(1.8f);
        Assert.Equal(2, told.Count);
        play.StepFor(0.4f);
        Assert.Equal(["comes", "lies", "goes", "is gone"], told);
    }

    private sealed class Row : TokenFormation
    {
        public List<int> Laid { get; } = [];

        public override void Spawn(Transform? parent) { }

        protected override void OnAllTokensReceived(IList<IToken> tokens)
        {
            Laid.Add(tokens.Count);
            tokens.Clear();
        }
    }

    /// <summary>Of three that were asked for each time, those that have come, and those that will not.</summary>
    [Theory, InlineData("+++ +++", new[] { 3, 3 }), InlineData("+-+ +++", new[] { 2, 3 }), InlineData("--- -++ +++", new[] { 2, 3 })]
    public void A_row_is_laid_out_once_nobody_else_comes_and_so_is_the_next(string coming, int[] laid)
    {
        using var row = new Row { Count = 3 };
        foreach (char one in coming)
            if (one == '+') row.OnTokenReceived(Objects.New("Bead").Add<Bead>());
            else if (one == '-') row.OnTokenMissed();
        Assert.Equal(laid, row.Laid);
    }

    [Fact]
    public void Whatever_a_token_belongs_to_may_move_while_its_file_is_read()
    {
        var tray = Objects.New("Tray").Transform;
        SceneObject? bead = null;
        Service().GetTokenAsync("Bead", new(1, 0, 1), Quaternion.Identity, tray, token => bead = token.SceneObject, skipPlaceOnNavMesh: true);
        tray.Position = new(0, -3, 0);
        play.StepUntil(() => bead is not null);
        Assert.Equal(new(1, -3, 1), bead!.Transform.Position);
    }
}
