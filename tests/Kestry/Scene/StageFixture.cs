using Kestry.Proxies;
using Kestry.Proxies.GameObjects;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Tests.Stages;

public sealed class BayTags(string value) : Tag(value)
{
    public static readonly BayTags Pier = new("Pier"), Dunes = new("Dunes"), Child = new("Child");
}

/// <summary>
/// A stage with two compositions. The player starts at the pier, next to a bench and, a little farther away, a tower.
/// In the dunes, 100 m away, there are a lighthouse and a bucket.
/// </summary>
public sealed class StageFixture : IDisposable
{
    private const string SceneJson = """
        {"objects": [
            {"name": "SmallBay", "components": [{"type": "Kestry.Theatre.StageView", "_stage": "#Bay"}]},
            {"name": "Bay", "components": [{"type": "Kestry.Theatre.Stage", "_stageCompositions": [
                {"_tag": "Scenery", "_proxyGroup": "#Scenery", "_proxyProbe": "#SceneryProbe"}, {"_tag": "Prop", "_proxyGroup": "#Props", "_proxyProbe": "#PropProbe"}]}],
             "children": [
                {"name": "PierSpot", "position": [0, 0, 1], "components": [{"type": "GameObjectTags", "_tags": ["Pier"]}]},
                {"name": "DunesSpot", "position": [100, 0, 0], "components": [{"type": "GameObjectTags", "_tags": ["Dunes"]}]},
                {"name": "SceneryProbe", "active": false, "components": [{"type": "ProxyCullingGroupProbe", "_activeDistance": 10, "_loadedDistance": 20, "_proxyGroup": "#Scenery"}]},
                {"name": "PropProbe", "active": false, "components": [{"type": "ProxyCullingGroupProbe", "_activeDistance": 10, "_loadedDistance": 20, "_proxyGroup": "#Props"}]},
                {"name": "Scenery", "components": [{"type": "ProxyCullingGroup", "_proxies": ["#Bench", "#Tower", "#Lighthouse"]}], "children": [
                    {"name": "Bench", "position": [2, 0, 0], "components": [{"type": "GameObjectProxy", "_id": "Bench", "_assetReference": "Models/Thing", "_data": {"SerializeData": false}}]},
                    {"name": "Tower", "position": [0, 0, 15], "components": [{"type": "GameObjectProxy", "_id": "Tower", "_assetReference": "Models/Thing", "_data": {"SerializeData": false}}]},
                    {"name": "Lighthouse", "position": [102, 0, 0], "components": [{"type": "GameObjectProxy", "_id": "Lighthouse", "_assetReference": "Models/Thing", "_data": {"SerializeData": false}}]}]},
                {"name": "Props", "components": [{"type": "ProxyCullingGroup", "_proxies": ["#Bucket"]}], "children": [
                    {"name": "Bucket", "position": [98, 0, 0], "components": [{"type": "GameObjectProxy", "_id": "bd10c8ab-fa4e-41f0-ab2a-ca8b6a5bd1f4", "_assetReference": "Models/Thing"}]}]}]}
        ]}
        """;

    private readonly TestContent _folder = new();
    private Scene? _scene;

    public StageFixture(params (string Old, string New)[] changes)
    {
        Write("Models/Thing.template.json", """{"name": "Thing", "active": false, "position": [7, 7, 7]}""");
        Write("Scenes/SmallBay.scene.json", changes.Aggregate(SceneJson, static (text, change) => text.Replace(change.Old, change.New)));
    }

    public Play Play { get; } = new();
    public StageView View => Objects.FindFirst<StageView>()!;
    public Theatre.Stage Stage => View.Stage!;

    public void Write(string path, string text) => _folder.Write("test/" + path, text);

    /// <summary>Loads and opens the view as the flow does.</summary>
    public void Open(Tag? start = null)
    {
        _scene = Play.Load("SmallBay", LoadMode.Additive);
        var parameters = new Dictionary<string, object?> { [StageView.StartPositionTagKey] = start };
        View.OnViewLoaded(parameters);
        Stage.Initialize();
        View.OpenView(parameters);
    }

    public void Enter(Tag? start = null)
    {
        Open(start);
        Play.StepUntil(() => Stage.IsLoaded, seconds: 2);
    }

    public void Leave()
    {
        View.CloseView(null);
        Scene.Unload(_scene!);
        Play.Step();
    }

    public ObjectProxy Proxy(string name) => Objects.Find(name)!.Get<ObjectProxy>()!;
    public SceneObject Instance(string name) => (SceneObject)Proxy(name).AssetInstance!;

    public bool IsShown(string name) =>
        Proxy(name) is { IsActive: true, AssetInstance: SceneObject { ActiveInHierarchy: true } };

    public SerializableGuid BucketId { get; } = new("bd10c8ab-fa4e-41f0-ab2a-ca8b6a5bd1f4");

    /// <summary>Adds an object that is not part of the scene file.</summary>
    public void AddBall(Vector3 position, float scale = 1)
    {
        var ball = Objects.New("Ball", Stage.Transform).Add<GameObjectProxy>();
        ball.Transform.Position = position;
        ball.Transform.LocalScale = new(scale);
        ball.SetAssetReference(AssetReference.To("Models/Thing"));
        Stage.Add(ball);
    }

    public GameObjectProxy? FindAdded() =>
        Stage.Object.AllInChildren<GameObjectProxy>().FirstOrDefault(static proxy => proxy.Name == "Ball");

    public void Dispose()
    {
        Play.Dispose();
        _folder.Dispose();
    }
}
