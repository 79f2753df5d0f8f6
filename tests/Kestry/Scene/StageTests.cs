using System.Text;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Proxies;
using Kestry.Proxies.GameObjects;
using Kestry.Serialization.MessagePack;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Tests.Stages;

public class StageTests
{
    [Fact]
    public void What_is_near_is_shown_what_is_farther_waits_and_the_rest_stays_away()
    {
        using var bay = new StageFixture();
        bay.Enter();
        Assert.True(bay.IsShown("Bench"));
        Assert.Equal(bay.Proxy("Bench").Transform.Position, bay.Instance("Bench").Transform.Position);
        Assert.True(bay.Proxy("Tower").IsLoaded);
        Assert.False(bay.IsShown("Tower"));
        Assert.False(bay.Proxy("Lighthouse").IsLoaded);
        Assert.Same(bay.Proxy("Bench"), bay.Stage.Compositions[0].GetProxyByID("Bench"));

        bay.Stage.Compositions[0].Probe!.Transform.Position = bay.Proxy("Lighthouse").Transform.Position;
        bay.Play.StepUntil(() => bay.IsShown("Lighthouse") && !bay.Proxy("Bench").IsLoaded, seconds: 1);
    }

    [Fact]
    public void A_moved_thing_is_where_it_was_after_a_restart_though_it_was_made_elsewhere()
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        bay.Play.Restart();

        bay.Enter(BayTags.Dunes);
        Assert.False(bay.Proxy("Bucket").IsLoaded);
        bay.Leave();

        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
    }

    [Theory, InlineData(false, false), InlineData(true, false), InlineData(false, true), InlineData(true, true)]
    public void What_was_moved_just_before_the_program_closes_is_stored_also_when_it_has_no_frame_left(bool isBusy, bool isSudden)
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        FrameLoop.WaitsForWork = false;
        if (isBusy) bay.Proxy("Bucket").Deactivate();
        bay.Instance("Bucket").Transform.Position = new(97, 0, 0);
        if (isSudden)
        {
            App.SaveNow();
            bay.Play.Crash();
        }
        else bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(97, 0, 0), bay.Instance("Bucket").Transform.Position);
    }

    [Fact]
    public void What_is_on_its_way_is_written_when_the_program_ends()
    {
        using var play = new Play();
        var path = StageDataSerializer.GetFilePath("Bay");
        var inTheWay = Path.GetDirectoryName(path)!;
        File.WriteAllText(inTheWay, "");                     // the disk takes nothing until the last moment
        new StageDataSerializer().Save(new StageData(), "Bay");
        play.Step(2);
        File.Delete(inTheWay);
        play.Restart();
        Assert.True(File.Exists(path));
    }

    [Fact]
    public void What_had_another_name_stands_where_it_was_left_under_either()
    {
        const string earlier = "0e0ac8ab-fa4e-41f0-ab2a-ca8b6a5bd1f4";
        using var bay = new StageFixture(("\"_id\": \"bd10", $"\"_formerID\": \"{earlier}\", \"_id\": \"bd10"));
        MoveBucketToThePier(bay);
        bay.Play.Restart();
        File.Move(ObjectProxyData.GetFilePath(bay.BucketId), ObjectProxyData.GetFilePath(new(earlier)));

        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
        bay.Instance("Bucket").Transform.Position = new(3, 0, 0);
        bay.Leave();
        bay.Play.Restart();
        bay.Enter(BayTags.Pier);
        Assert.Equal(new(3, 0, 0), bay.Instance("Bucket").Transform.Position);
    }

    [Fact]
    public void What_is_read_again_stands_where_it_was_stored()
    {
        using var bay = new StageFixture(("""{"name": "Bucket", "position": [98, 0, 0], "components": [""", """{"name": "Bucket", "position": [98, 0, 0], "components": [{"type": "GameObjectTags", "_tags": ["Pier"]}, """),
            ("\"_assetReference\": \"Models/Thing\"}]}]}]}", "\"_assetReference\": \"Models/Thing\", \"_tags\": \"#Bucket\"}]}]}]}"));
        bay.Enter(BayTags.Dunes);
        bay.Instance("Bucket").Transform.Position = new(97, 0, 0);
        bay.Proxy("Bucket").SaveData();
        bay.Instance("Bucket").Transform.Place(new(95, 0, 3), Maths.FromEuler(0, 90, 0));
        bay.Proxy("Bucket").LoadData();
        bay.Play.Step(5);
        Assert.Equal((new(97, 0, 0), Vector3.Zero), (bay.Instance("Bucket").Transform.Position, bay.Instance("Bucket").Transform.Euler));
        Assert.DoesNotContain(bay.Proxy("Bucket").Object, BayTags.Pier);     // as long as it is shown, it is found itself
        bay.Proxy("Bucket").Deactivate();
        Assert.Contains(bay.Proxy("Bucket").Object, BayTags.Pier);
    }

    [Theory, InlineData(0), InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Whoever_leaves_before_all_stands_there_loses_nothing(int frames)
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        bay.Play.Restart();

        bay.Open(BayTags.Dunes);
        bay.Play.Step(frames);
        bay.Leave();
        bay.Play.Restart();

        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
        Assert.NotNull(bay.FindAdded());
    }

    [Fact]
    public void What_was_added_in_an_earlier_game_comes_back_with_what_has_been_added_since()
    {
        using var bay = new StageFixture();
        bay.Enter();
        bay.AddBall(new(1, 0, 1));
        bay.Play.Step(5);
        bay.Leave();
        bay.Play.Restart();

        bay.Open();
        bay.AddBall(new(2, 0, 2));                           // what is stored of the stage is still being read
        bay.Play.StepUntil(() => bay.Stage.IsLoaded, seconds: 1);
        bay.Leave();
        bay.Play.Restart();

        bay.Enter();
        var balls = bay.Stage.Object.AllInChildren<GameObjectProxy>().Where(proxy => proxy.Name == "Ball").ToArray();
        Assert.Equal([new(1, 0, 1), new(2, 0, 2)], balls.Select(ball => ball.Transform.Position));
        Assert.All(balls, ball => Assert.True(ball.IsActive));

        bay.Stage.Remove(balls[0]);
        Objects.Destroy(balls[0].Object);
        bay.Leave();
        bay.Enter();
        Assert.Equal(new(2, 0, 2), bay.Stage.Object.AllInChildren<GameObjectProxy>().Single(proxy => proxy.Name == "Ball").Transform.Position);
    }

    [Fact]
    public void Neither_a_missing_asset_nor_a_cut_file_holds_anybody_up()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Bench", "_assetReference": "Models/Thing",""", """{"type": "GameObjectProxy", "_id": "Bench","""));
        bay.Play.ExpectErrors();
        MoveBucketToThePier(bay);
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        bay.Play.Restart();
        File.WriteAllBytes(file, File.ReadAllBytes(file)[..40]);
        File.WriteAllBytes(StageDataSerializer.GetFilePath("Bay"), [0x81, 0xA7]);

        bay.Enter(BayTags.Dunes);
        Assert.True(bay.IsShown("Bucket"));                  // where it was made
        Assert.True(File.Exists(file + ".unreadable"));
        bay.Instance("Bucket").Transform.Position = new(95, 0, 0);
        bay.Leave();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(95, 0, 0), bay.Instance("Bucket").Transform.Position);
        bay.Leave();
        bay.Enter(BayTags.Pier);
        Assert.True(bay.Proxy("Bench").HasFailed);
    }

    [Theory, InlineData(1e30f), InlineData(float.NaN), InlineData(5e-20f), InlineData(-1)]
    public void A_record_with_numbers_that_no_thing_can_have_counts_for_nothing(float size)
    {
        using var bay = new StageFixture();
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllBytes(file, new MessagePackSerializer().ToBytes(new ObjectProxyData { Position = new(95, 0, 0), Scale = new(1, size, 1) }));
        bay.Enter(BayTags.Dunes);
        Assert.Equal((new(98, 0, 0), Vector3.One), (bay.Proxy("Bucket").Transform.Position, bay.Proxy("Bucket").Transform.LocalScale));
    }

    [Theory, InlineData(-1), InlineData(12), InlineData(0.05f)]
    public void Things_of_any_size_are_where_they_were_after_a_restart(float scale)
    {
        using var bay = new StageFixture(("\"name\": \"Bucket\",", $"\"name\": \"Bucket\", \"scale\": [{scale}, 1, 1],"));
        MoveBucketToThePier(bay, scale);
        bay.Play.Restart();
        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
        Assert.Equal((scale, scale), (bay.Proxy("Bucket").Transform.LocalScale.X, bay.FindAdded()!.Transform.LocalScale.X));
    }

    [Fact]
    public void What_has_grown_from_nothing_is_as_large_in_the_next_game()
    {
        using var bay = new StageFixture(("\"name\": \"Bucket\",", "\"name\": \"Bucket\", \"scale\": [0, 0, 0],"));
        bay.Enter(BayTags.Dunes);
        bay.Proxy("Bucket").Transform.LocalScale = Vector3.One;
        bay.Leave();
        bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(Vector3.One, bay.Proxy("Bucket").Transform.LocalScale);
    }

    /// <summary>It names an asset that nobody has, or says that the thing is not to be stored.</summary>
    [Theory, InlineData("AssetGUID", 20), InlineData("SerializeData", 13)]
    public void A_record_with_a_wrong_bit_costs_nobody_a_thing(string entry, int place)
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        bay.Play.Restart();
        var record = File.ReadAllBytes(file);
        record[record.AsSpan().IndexOf(Encoding.ASCII.GetBytes(entry)) + place] ^= 1;
        File.WriteAllBytes(file, record);

        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
        Assert.True(bay.Proxy("Bucket").IsStored);
    }

    [Fact]
    public void A_stored_stage_without_a_list_takes_new_things()
    {
        using var bay = new StageFixture();
        Directory.CreateDirectory(Path.GetDirectoryName(StageDataSerializer.GetFilePath("Bay"))!);
        File.WriteAllBytes(StageDataSerializer.GetFilePath("Bay"), [0x81, 0xA7, .. "Proxies"u8, 0xC0]);
        bay.Enter();
        bay.AddBall(new(1, 0, 1));
        bay.Leave();
        bay.Play.Restart();
        bay.Enter();
        Assert.NotNull(bay.FindAdded());
    }

    /// <summary>Neither can it be stored, nor does it let its asset go.</summary>
    public sealed class StubbornProxy : GameObjectProxy
    {
        public override void SetSaveData() => throw new InvalidOperationException("no");
        public override void UnloadAssets() => throw new InvalidOperationException("no");
    }

    [Fact]
    public void One_that_fails_costs_no_other_thing_its_place()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Lighthouse", "_assetReference": "Models/Thing", "_data": {"SerializeData": false}}""",
            """{"type": "StubbornProxy", "_id": "Lighthouse", "_assetReference": "Models/Thing"}"""));
        bay.Play.ExpectErrors();
        MoveBucketToThePier(bay);
        bay.Enter(BayTags.Pier);
        AssertBucketStandsAtThePier(bay);
        Assert.NotNull(bay.FindAdded());
    }

    /// <summary>Its assets never come, and never fail.</summary>
    public sealed class EndlessProxy : ObjectProxy<ObjectProxyData>
    {
        public override bool IsLoaded => false;
    }

    [Fact]
    public void Nobody_waits_for_ever()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Bench",""", """{"type": "EndlessProxy", "_id": "Bench","""));
        bay.Play.ExpectErrors();
        bay.Open();
        bay.Play.StepUntil(() => bay.Stage.IsLoaded, seconds: 40, delta: 0.1f);
        Assert.Single(bay.Play.LogErrors);
    }

    [Fact]
    public void A_whole_scene_is_nothing_that_is_stored()
    {
        using var bay = new StageFixture(("\"GameObjectProxy\", \"_id\": \"Tower\", \"_assetReference\": \"Models/Thing\", \"_data\": {\"SerializeData\": false}", "\"SceneProxy\", \"_assetReference\": \"Scenes/Tower\""));
        bay.Write("Scenes/Tower.scene.json", """{"objects": [{"name": "Stairs"}]}""");
        bay.Enter();                                         // and no error is told
        bay.Play.StepUntil(static () => Objects.Find("Stairs") is not null, seconds: 1);
    }

    /// <summary>After each of them something is missing in a place that looks as if nothing were wrong.</summary>
    [Theory]
    [InlineData("{}", "{}", null)]
    [InlineData(""", "_stage": "#Bay" """, "", "_stage")]
    [InlineData(""", "_proxies": ["#Bucket"]""", "", "_proxies")]
    [InlineData(""", "_proxyProbe": "#PropProbe" """, "", "_proxyProbe")]
    [InlineData(""" "_proxyGroup": "#Props", "_proxyProbe" """, """ "_proxyProbe" """, "_proxyGroup")]
    [InlineData(""", "_proxyGroup": "#Props"}]}""", "}]}", "_proxyGroup")]
    [InlineData(""" "_activeDistance": 10, "_loadedDistance": 20, "_proxyGroup": "#Props" """, """ "_proxyGroup": "#Props" """, "_activeDistance")]
    public void A_forgotten_line_of_a_place_is_told(string right, string wrong, string? forgotten)
    {
        using var bay = new StageFixture((right.TrimEnd(), wrong.TrimEnd()));
        bay.Play.Load("SmallBay", LoadMode.Additive);
        bay.View.OnViewLoaded(null);
        bay.Play.Step(3);
        var told = bay.Play.LogLines.Where(static line => line.Contains(" without ", StringComparison.Ordinal)).ToArray();
        if (forgotten is null) Assert.Empty(told);
        else Assert.Contains($"\"{forgotten}\"", Assert.Single(told), StringComparison.Ordinal);
    }

    [Theory, InlineData("\"_id\": \"Bench\", ", "without an"), InlineData("\"Tower\", \"_assetReference\"", "the same")]
    public void Things_that_could_not_be_told_apart_in_a_later_game_are_reported(string mistake, string complaint)
    {
        using var bay = new StageFixture((", \"_data\": {\"SerializeData\": false}", ""), (mistake, mistake.Contains("Bench") ? "" : "\"Bench\", \"_assetReference\""));
        bay.Play.ExpectErrors();
        bay.Enter();
        Assert.Contains(complaint, Assert.Single(bay.Play.LogErrors));
    }

    [Theory, InlineData("Bay", "Bay: the stage of \"SmallBay\" has the same name"), InlineData("bd10c8ab", "Bucket: a thing in \"SmallBay\" has the same \"_id\"")]
    public void What_a_place_that_was_begun_as_a_copy_still_shares_with_the_first_is_reported(string kept, string complaint)
    {
        using var bay = new StageFixture();
        bay.Play.ExpectErrors();
        for (int visit = 0; visit < 2; visit++)
        {
            bay.Enter();
            bay.Leave();
        }
        Assert.Empty(bay.Play.LogErrors);
        var copy = File.ReadAllText(Files.All.Single(static file => file.Path == "Scenes/SmallBay").FullName);
        bay.Write("Scenes/Dunes.scene.json", kept == "Bay" ? copy.Replace("bd10c8ab", "0010c8ab") : copy.Replace("\"Bay\"", "\"Dunes\"").Replace("#Bay", "#Dunes"));
        bay.Play.Load("Dunes", LoadMode.Additive);
        bay.View.OnViewLoaded(null);
        Assert.StartsWith(complaint, Assert.Single(bay.Play.LogErrors));
    }

    [Fact]
    public void An_empty_group_counts_as_loaded()
    {
        using var bay = new StageFixture(("""["#Bucket"]""", "[]"));
        bay.Enter();
    }

    [Fact]
    public void A_stage_that_was_left_is_neither_seen_nor_found_and_soon_gone()
    {
        using var bay = new StageFixture();
        bay.Enter();
        var left = bay.Stage;
        bay.Leave();
        Assert.Null(CoreServices.Get<ITheatreService>()!.ActiveStage);
        Assert.Null(new TaggedGameObjectLocator().GetNearest(BayTags.Pier, Vector3.Zero));
        Assert.True(left == null || !left.Object.ActiveInHierarchy);
        bay.Play.StepUntil(() => left == null, seconds: 1);
    }

    [Fact]
    public void A_transition_loads_the_other_end_behind_the_loading_screen()
    {
        using var bay = new StageFixture();
        var screens = new PaperScreens();
        CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        screens.Log.Clear();
        bay.Stage.Transition(BayTags.Dunes, () => screens.Log.Add(bay.IsShown("Lighthouse") ? "arrived" : "too early"), false);

        // One that is wished for meanwhile is refused, does not disturb the first one and leaves nothing behind.
        screens.IsBusy = true;
        Assert.Throws<InvalidOperationException>(() => bay.Stage.Transition(BayTags.Pier, () => screens.Log.Add("elsewhere"), false));
        bay.Play.StepUntil(() => screens.Log.Count == 3, seconds: 1);
        Assert.Equal(["show", "arrived", "hide"], screens.Log);
        screens.Tell();
        bay.Play.Step(10);
        Assert.Equal(3, screens.Log.Count);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_has_arrived_may_go_on_at_once(bool hasScreens)
    {
        using var bay = new StageFixture();
        if (hasScreens) CoreServices.Set<ILoadingScreensService>(new PaperScreens());
        bay.Enter();
        var shown = new List<bool>();
        bay.Stage.Transition(BayTags.Pier, () =>
        {
            shown.Add(bay.IsShown("Bench"));
            bay.Stage.Transition(BayTags.Dunes, () => shown.Add(bay.IsShown("Lighthouse")), false);
        }, false);
        bay.Play.StepUntil(() => shown.Count == 2, seconds: 2);
        Assert.Equal([true, true], shown);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_has_arrived_may_go_on_also_while_the_view_is_being_uncovered(bool hasScreens)
    {
        using var bay = new StageFixture();
        var screens = new PaperScreens();
        if (hasScreens) CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        bool isThere = false, isBack = false;
        screens.LoadingScreenHidden += (_, _) =>
        {
            if (!isBack) GoBack();
        };
        bay.Stage.Transition(BayTags.Dunes, () => isThere = true, false);
        bay.Play.StepUntil(() => isThere, seconds: 2);
        if (!hasScreens) GoBack();
        bay.Play.StepUntil(() => isBack, seconds: 2);

        void GoBack() => bay.Stage.Transition(BayTags.Pier, () => isBack = true, false);
    }

    [Fact]
    public void Who_leaves_in_the_middle_of_a_move_does_not_stay_behind_its_screen()
    {
        using var bay = new StageFixture();
        var screens = new PaperScreens();
        CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        screens.Log.Clear();
        bay.Stage.Transition(BayTags.Dunes, null, false);
        bay.Leave();
        bay.Play.Step(10);
        Assert.Equal(["show", "hide"], screens.Log);
    }

    /// <summary>There and back by the flow, which closes and unloads one screen while the next one comes.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void A_journey_leads_away_and_back_to_everything_where_it_was(bool aMapIsOpen)
    {
        using var bay = new StageFixture();
        bay.Write("Scenes/Town.scene.json", """{"objects": [{"name": "Town", "components": [{"type": "View"}]}]}""");
        bay.Write("Scenes/Map.scene.json", """{"objects": [{"name": "Map", "components": [{"type": "View"}]}]}""");
        bay.Write("XML/Flow.xml", """
            <flow>
                <action key="GO_TO_BAY" view="SmallBay" queue="true"/> <action key="GO_TO_TOWN" view="Town" queue="true"/> <action key="GO_TO_MAP" view="Map" popup="true"/>
                <view key="SmallBay" name="SmallBay"/> <view key="Town" name="Town"/> <view key="Map" name="Map"/>
            </flow>
            """);
        FlowManager.Instance.Launch("XML/Flow", "Town");
        bay.Play.StepUntil(() => FlowManager.Instance is { IsBusy: false, CurrentView: not null }, seconds: 2);
        for (int visit = 0; visit < 3; visit++)
        {
            FlowManager.Instance.TriggerAction("GO_TO_BAY", new() { [StageView.StartPositionTagKey] = BayTags.Dunes });
            bay.Play.StepUntil(() => Objects.FindFirst<StageView>() is { Stage.IsLoaded: true }, seconds: 2);
            Assert.Equal(98 + visit, bay.Instance("Bucket").Transform.Position.X, 0.001);
            bay.Instance("Bucket").Transform.Position += Vector3.UnitX;
            if (aMapIsOpen) FlowManager.Instance.TriggerAction("GO_TO_MAP");          // nobody asks what lies under it to close
            bay.Play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 2);
            FlowManager.Instance.TriggerAction("GO_TO_TOWN");
            bay.Play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 2);
            Assert.Null(CoreServices.Get<ITheatreService>()!.ActiveStage);
        }
    }

    [Fact]
    public void A_stage_at_rest_leaves_no_garbage()
    {
        using var bay = new StageFixture();
        bay.Enter();
        bay.Play.Step(10);
        Assert.Equal(0, Play.AllocatedBytes(() => bay.Play.Step(10)));
    }

    private static void MoveBucketToThePier(StageFixture bay, float scaleOfBall = 1)
    {
        bay.Enter(BayTags.Dunes);
        bay.Instance("Bucket").Transform.Position = new(3, 0, 4);
        bay.Instance("Bucket").Transform.Euler = new(0, 270, 0);
        bay.AddBall(new(99, 0, 0), scaleOfBall);
        bay.Play.Step(3);
        bay.Leave();
    }

    private static void AssertBucketStandsAtThePier(StageFixture bay)
    {
        Assert.True(bay.IsShown("Bucket"));
        Assert.Equal(new(3, 0, 4), bay.Instance("Bucket").Transform.Position);
        Assert.Equal(270, bay.Instance("Bucket").Transform.Euler.Y, 0.01);
    }

    private sealed class PaperScreens : ILoadingScreensService
    {
        public readonly List<string> Log = [];
        public bool IsBusy;
        public bool IsScreenUp => false;

        public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
        public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;

        public void AddScreen(ILoadingScreenDescriptor descriptor) { }
        public void RemoveScreen(string id) { }
        public void ShowScreen(string id, bool fallbackDefault = true) => ShowScreen();

        public void ShowScreen()
        {
            if (IsBusy) throw new InvalidOperationException("another one is up");
            Log.Add("show");
            Tell();
        }

        public void HideScreen()
        {
            Log.Add("hide");
            LoadingScreenHidden?.Invoke(this, null);
        }

        public void Tell() => LoadingScreenShown?.Invoke(this, null);
    }
}
