using System.Text;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Proxies;
using Kestry.Proxies.GameObjects;
using Kestry.Proxies.Probes;
using Kestry.Proxies.Scenes;
using Kestry.Serialization.MessagePack;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Tests.Stages;

public class StageTests
{
    [Fact]
    public void Stage_shows_near_objects_and_loads_those_a_little_farther_away()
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

    private sealed class SlowPainter : Painter
    {
        public int Remaining = 20;
        public override bool PrepareNext() => Remaining > 0 && Remaining-- > 0;
    }

    [Fact]
    public void Stage_prepares_one_shader_per_frame_before_it_counts_as_loaded()
    {
        using var bay = new StageFixture();
        var painter = new SlowPainter();
        Painter.Current = painter;
        bay.Open();
        bay.Play.Step(10);
        Assert.InRange(painter.Remaining, 9, 12);
        Assert.False(bay.Stage.IsLoaded);
        bay.Play.StepUntil(() => bay.Stage.IsLoaded, seconds: 1);
        Assert.Equal(0, painter.Remaining);
    }

    [Fact]
    public void Moved_object_keeps_its_position_after_a_restart()
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        bay.Play.Restart();

        bay.Enter(BayTags.Dunes);
        Assert.False(bay.Proxy("Bucket").IsLoaded);
        bay.Leave();

        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
    }

    [Theory, InlineData(false, false), InlineData(true, false), InlineData(false, true), InlineData(true, true)]
    public void Object_that_is_moved_just_before_the_app_closes_is_saved(bool isBusy, bool isCrash)
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        FrameLoop.WaitsForWork = false;
        if (isBusy) bay.Proxy("Bucket").Deactivate();
        bay.Instance("Bucket").Transform.Position = new(97, 0, 0);
        if (isCrash)
        {
            App.SaveNow();
            bay.Play.Crash();
        }
        else bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(97, 0, 0), bay.Instance("Bucket").Transform.Position);
    }

    /// <summary>Even smaller changes are not saved, because physics moves resting objects a little.</summary>
    [Theory, InlineData(0.05f, 0), InlineData(0, 5)]
    public void Object_that_is_moved_or_turned_a_little_is_saved(float metres, float degrees)
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        bay.Proxy("Bucket").SaveData();
        bay.Instance("Bucket").Transform.Place(new(98 + metres, 0, 0), Maths.FromEuler(0, degrees, 0));
        bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        var bucket = bay.Instance("Bucket").Transform;
        Assert.Equal(98 + metres, bucket.Position.X, 0.001f);
        Assert.Equal(degrees, bucket.Euler.Y, 0.1f);
    }

    [Fact]
    public void Pending_writes_are_completed_when_the_app_quits()
    {
        using var play = new Play();
        var path = StageDataSerializer.GetFilePath("Bay");
        var blockingFile = Path.GetDirectoryName(path)!;
        File.WriteAllText(blockingFile, "");                     // writing fails until this file is deleted
        new StageDataSerializer().Save(new StageData(), "Bay");
        play.Step(2);
        File.Delete(blockingFile);
        play.Restart();
        Assert.True(File.Exists(path));
    }

    [Fact]
    public void Object_with_a_new_ID_finds_the_data_saved_under_its_former_one()
    {
        const string formerID = "0e0ac8ab-fa4e-41f0-ab2a-ca8b6a5bd1f4";
        using var bay = new StageFixture(("\"_id\": \"bd10", $"\"_formerID\": \"{formerID}\", \"_id\": \"bd10"));
        MoveBucketToThePier(bay);
        bay.Play.Restart();
        File.Move(ObjectProxyData.GetFilePath(bay.BucketId), ObjectProxyData.GetFilePath(new(formerID)));

        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
        bay.Instance("Bucket").Transform.Position = new(3, 0, 0);
        bay.Proxy("Bucket").SaveData();
        bay.Proxy("Bucket").LoadData();
        bay.Play.Step(5);
        bay.Leave();
        bay.Play.Restart();
        bay.Enter(BayTags.Pier);
        Assert.Equal(new(3, 0, 0), bay.Instance("Bucket").Transform.Position);

        bay.Proxy("Bucket").DeleteData();
        Objects.DestroyNow(bay.Proxy("Bucket").Object);
        bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(98, 0, 0), bay.Instance("Bucket").Transform.Position);
    }

    [Fact]
    public void Loading_saved_data_again_moves_the_object_to_its_saved_position()
    {
        using var bay = new StageFixture(("""{"name": "Bucket", "position": [98, 0, 0], "components": [""", """{"name": "Bucket", "position": [98, 0, 0], "components": [{"type": "GameObjectTags", "_tags": ["Pier"]}, """),
            ("\"_assetReference\": \"Models/Thing\"}]}]}]}", "\"_assetReference\": \"Models/Thing\", \"_tags\": \"#Bucket\"}]}]}]}"));
        bay.Enter(BayTags.Dunes);
        bay.Instance("Bucket").Transform.Position = new(97, 0, 0);
        bay.Proxy("Bucket").SaveData();
        bay.Instance("Bucket").Transform.Place(new(95, 0, 3), Maths.FromEuler(0, 90, 0));
        bay.Proxy("Bucket").LoadData();
        bay.Play.Step(5);
        var bucket = bay.Instance("Bucket").Transform;
        Assert.Equal((new(97, 0, 0), Vector3.Zero), (bucket.Position, bucket.Euler));
        // While the instance of the bucket is shown, the tag contains the instance and not the proxy.
        Assert.DoesNotContain(bay.Proxy("Bucket").Object, BayTags.Pier);
        bay.Proxy("Bucket").Deactivate();
        Assert.Contains(bay.Proxy("Bucket").Object, BayTags.Pier);
    }

    [Theory, InlineData(0), InlineData(1), InlineData(2), InlineData(3), InlineData(4)]
    public void Leaving_a_stage_while_it_is_loading_loses_no_saved_data(int frames)
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        bay.Play.Restart();

        bay.Open(BayTags.Dunes);
        bay.Play.Step(frames);
        bay.Leave();
        bay.Play.Restart();

        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
        Assert.NotNull(bay.FindAdded());
    }

    [Fact]
    public void Objects_added_in_earlier_sessions_are_restored_together_with_new_ones()
    {
        using var bay = new StageFixture();
        bay.Enter();
        bay.AddBall(new(1, 0, 1));
        bay.Play.Step(5);
        bay.Leave();
        bay.Play.Restart();

        bay.Open();
        bay.AddBall(new(2, 0, 2));                           // while the saved data of the stage is still being read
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
        var added = bay.Stage.Object.AllInChildren<GameObjectProxy>().Single(proxy => proxy.Name == "Ball");
        Assert.Equal(new(2, 0, 2), added.Transform.Position);
    }

    [Fact]
    public void Stage_loads_despite_missing_assets_and_truncated_save_files()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Bench", "_assetReference": "Models/Thing",""", """{"type": "GameObjectProxy", "_id": "Bench","""));
        bay.Play.ExpectErrors();
        MoveBucketToThePier(bay);
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        bay.Play.Restart();
        File.WriteAllBytes(file, File.ReadAllBytes(file)[..40]);
        File.WriteAllBytes(StageDataSerializer.GetFilePath("Bay"), [0x81, 0xA7]);

        bay.Enter(BayTags.Dunes);
        Assert.True(bay.IsShown("Bucket"));                  // at its authored position
        Assert.True(File.Exists(file + ".unreadable"));
        bay.Instance("Bucket").Transform.Position = new(95, 0, 0);
        bay.Leave();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(95, 0, 0), bay.Instance("Bucket").Transform.Position);
        bay.Leave();
        bay.Enter(BayTags.Pier);
        Assert.True(bay.Proxy("Bench").HasFailed);
    }

    /// <summary>Simulates a server for downloaded bundles.</summary>
    private sealed class BundleServer : IBundleProvider, IBundleResource
    {
        public int RequestCount { get; private set; }
        public bool Responds { get; set; } = true;
        /// <summary>Null while the device is offline.</summary>
        public Bundle? Bundle { get; set; }

        public Bundle? GetAssetBundle() => Bundle;
        public void Release(Location location, object? resource) { }

        public void Provide(BundleFetch request)
        {
            RequestCount++;
            if (Responds) request.Complete(this, Bundle is not null);
        }
    }

    /// <summary>Enters a stage whose bench is in a bundle that has to be downloaded. The device is offline.</summary>
    private static StageFixture EnterOffline(BundleServer server)
    {
        const string key = "5d0a0b6f5c0e4f0c9d3c0f7be0c1a2d4";
        var bay = new StageFixture(("\"_id\": \"Bench\", \"_assetReference\": \"Models/Thing\"", $"\"_id\": \"Bench\", \"_assetReference\": \"{key}\""));
        bay.Write("Catalogue.json", $$"""{"{{key}}": {"bundle": "benches.bundle", "asset": "Thing", "provider": "Server"} }""");
        bay.Play.ExpectErrors();
        Engine.Content.RegisterProvider("Server", server);
        bay.Enter(BayTags.Pier);
        Assert.True(bay.Proxy("Bench").HasFailed);
        return bay;
    }

    [Fact]
    public void Object_appears_when_the_device_is_online_again()
    {
        var server = new BundleServer();
        using var bay = EnterOffline(server);
        var file = Path.Combine(Directory.CreateDirectory(App.PersistentFolder).FullName, "benches.bundle");
        Bundle.Write(file, Files.At("Models/Thing"));
        server.Bundle = Bundle.Load(file);
        bay.Play.StepUntil(() => bay.IsShown("Bench"), seconds: 12);
        Assert.False(bay.Proxy("Bench").HasFailed);
    }

    [Fact]
    public void Object_that_never_loads_is_seldom_requested_and_holds_up_nothing()
    {
        var server = new BundleServer();
        using var bay = EnterOffline(server);
        bay.Play.StepFor(3600, delta: 0.25f);
        Assert.InRange(server.RequestCount, 5, 20);
        Assert.Single(bay.Play.LogErrors);

        (server.Responds, int before) = (false, server.RequestCount);
        bay.Play.StepUntil(() => server.RequestCount > before, seconds: 400, delta: 0.25f);
        bay.Play.Step(5);
        // Loading screens wait for this.
        Assert.All(Objects.FindActive<ProxyCullingGroupProbe>(), static probe => Assert.True(probe.Status.IsLoaded));
    }

    [Theory, InlineData(1e30f), InlineData(float.NaN), InlineData(5e-20f), InlineData(-1)]
    public void Saved_data_with_an_impossible_scale_is_ignored(float size)
    {
        using var bay = new StageFixture();
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        var data = new ObjectProxyData { Position = new(95, 0, 0), Scale = new(1, size, 1) };
        File.WriteAllBytes(file, new MessagePackSerializer().ToBytes(data));
        bay.Enter(BayTags.Dunes);
        Assert.Equal((new(98, 0, 0), Vector3.One), (bay.Proxy("Bucket").Transform.Position, bay.Proxy("Bucket").Transform.LocalScale));
    }

    [Theory, InlineData(-1), InlineData(12), InlineData(0.05f)]
    public void Objects_with_unusual_scales_are_restored_after_a_restart(float scale)
    {
        using var bay = new StageFixture(("\"name\": \"Bucket\",", $"\"name\": \"Bucket\", \"scale\": [{scale}, 1, 1],"));
        MoveBucketToThePier(bay, scale);
        bay.Play.Restart();
        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
        Assert.Equal((scale, scale), (bay.Proxy("Bucket").Transform.LocalScale.X, bay.FindAdded()!.Transform.LocalScale.X));
    }

    [Fact]
    public void Object_with_an_authored_scale_of_zero_keeps_its_saved_scale()
    {
        using var bay = new StageFixture(("\"name\": \"Bucket\",", "\"name\": \"Bucket\", \"scale\": [0, 0, 0],"));
        bay.Enter(BayTags.Dunes);
        bay.Proxy("Bucket").Transform.LocalScale = Vector3.One;
        bay.Leave();
        bay.Play.Restart();
        bay.Enter(BayTags.Dunes);
        Assert.Equal(Vector3.One, bay.Proxy("Bucket").Transform.LocalScale);
    }

    /// <summary>
    /// Changes a single bit of the saved data: either in the name of the asset, or in <c>SerializeData</c>, which then
    /// becomes false.
    /// </summary>
    [Theory, InlineData("AssetGUID", 20), InlineData("SerializeData", 13)]
    public void Flipped_bit_in_a_save_file_does_not_remove_the_object(string field, int offset)
    {
        using var bay = new StageFixture();
        MoveBucketToThePier(bay);
        var file = ObjectProxyData.GetFilePath(bay.BucketId);
        bay.Play.Restart();
        var record = File.ReadAllBytes(file);
        record[record.AsSpan().IndexOf(Encoding.ASCII.GetBytes(field)) + offset] ^= 1;
        File.WriteAllBytes(file, record);

        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
        Assert.True(bay.Proxy("Bucket").IsStored);
    }

    [Fact]
    public void Saved_stage_without_a_list_of_objects_accepts_new_ones()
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

    /// <summary>Throws an exception when it is saved or unloaded.</summary>
    public sealed class StubbornProxy : GameObjectProxy
    {
        public override void SetSaveData() => throw new InvalidOperationException("hiccup");
        public override void UnloadAssets() => throw new InvalidOperationException("hiccup");
    }

    [Fact]
    public void Exception_while_loading_one_stage_object_does_not_affect_others()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Lighthouse", "_assetReference": "Models/Thing", "_data": {"SerializeData": false}}""",
            """{"type": "StubbornProxy", "_id": "Lighthouse", "_assetReference": "Models/Thing"}"""));
        bay.Play.ExpectErrors();
        MoveBucketToThePier(bay);
        bay.Enter(BayTags.Pier);
        AssertBucketIsAtThePier(bay);
        Assert.NotNull(bay.FindAdded());
    }

    /// <summary>Never finishes loading, but does not fail either.</summary>
    public sealed class EndlessProxy : ObjectProxy<ObjectProxyData>
    {
        public override bool IsLoaded => false;
    }

    [Fact]
    public void Stage_counts_as_loaded_after_a_timeout_if_an_object_never_loads()
    {
        using var bay = new StageFixture(("""{"type": "GameObjectProxy", "_id": "Bench",""", """{"type": "EndlessProxy", "_id": "Bench","""));
        bay.Play.ExpectErrors();
        bay.Open();
        bay.Play.StepUntil(() => bay.Stage.IsLoaded, seconds: 40, delta: 0.1f);
        Assert.Single(bay.Play.LogErrors);
    }

    [Fact]
    public void SceneProxy_without_an_ID_loads_its_scene()
    {
        using var bay = new StageFixture(("\"GameObjectProxy\", \"_id\": \"Tower\", \"_assetReference\": \"Models/Thing\", \"_data\": {\"SerializeData\": false}", "\"SceneProxy\", \"_assetReference\": \"Scenes/Tower\""));
        bay.Write("Scenes/Tower.scene.json", """{"objects": [{"name": "Stairs"}]}""");
        bay.Enter();                                         // must not log an error
        bay.Play.StepUntil(static () => Objects.Find("Stairs") is not null, seconds: 1);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void SceneProxy_hides_its_scene_although_one_object_destroys_others(bool isFirst)
    {
        const string others = """{"name": "Door"}, {"name": "Stairs"}""";
        const string bell = """{"name": "Bell", "components": [{"type": "Wrecker"}]}""";
        using var bay = new StageFixture(("\"GameObjectProxy\", \"_id\": \"Tower\", \"_assetReference\": \"Models/Thing\", \"_data\": {\"SerializeData\": false}", "\"SceneProxy\", \"_assetReference\": \"Scenes/Tower\""));
        var objects = isFirst ? $"{bell}, {others}" : $"{others}, {bell}";
        bay.Write("Scenes/Tower.scene.json", $$"""{"objects": [{{objects}}]}""");
        bay.Enter();
        var tower = (SceneProxy)bay.Proxy("Tower");
        tower.Activate();
        bay.Play.StepUntil(() => tower.IsActive, seconds: 1);
        tower.Deactivate();
        bay.Play.StepUntil(() => !tower.IsActive, seconds: 1);
        Assert.Equal(["Bell"], tower.SceneInstance!.Scene!.Roots.Select(static root => root.Name));
    }

    /// <summary>Destroys all other objects of its scene when it is hidden.</summary>
    public sealed class Wrecker : Component
    {
        protected override void OnDisabled()
        {
            foreach (var root in Object.Scene!.Roots.Where(root => root != Object).ToArray()) Objects.DestroyNow(root);
        }
    }

    /// <summary>A missing field makes objects of the stage disappear, and no other error shows the reason.</summary>
    [Theory]
    [InlineData("{}", "{}", null)]
    [InlineData(""", "_stage": "#Bay" """, "", "_stage")]
    [InlineData(""", "_proxies": ["#Bucket"]""", "", "_proxies")]
    [InlineData(""", "_proxyProbe": "#PropProbe" """, "", "_proxyProbe")]
    [InlineData(""" "_proxyGroup": "#Props", "_proxyProbe" """, """ "_proxyProbe" """, "_proxyGroup")]
    [InlineData(""", "_proxyGroup": "#Props"}]}""", "}]}", "_proxyGroup")]
    [InlineData(""" "_activeDistance": 10, "_loadedDistance": 20, "_proxyGroup": "#Props" """, """ "_proxyGroup": "#Props" """, "_activeDistance")]
    public void Missing_field_of_a_stage_is_logged(string original, string replacement, string? missingField)
    {
        using var bay = new StageFixture((original.TrimEnd(), replacement.TrimEnd()));
        bay.Play.Load("SmallBay", LoadMode.Additive);
        bay.View.OnViewLoaded(null);
        bay.Play.Step(3);
        var warnings = bay.Play.LogLines.Where(static line => line.Contains(" without ", StringComparison.Ordinal)).ToArray();
        if (missingField is null) Assert.Empty(warnings);
        else Assert.Contains($"\"{missingField}\"", Assert.Single(warnings), StringComparison.Ordinal);
    }

    [Theory, InlineData("\"_id\": \"Bench\", ", "add an \"_id\""), InlineData("\"Tower\", \"_assetReference\"", "the same")]
    public void Missing_and_duplicate_IDs_of_proxies_are_logged(string original, string message)
    {
        using var bay = new StageFixture((", \"_data\": {\"SerializeData\": false}", ""), (original, original.Contains("Bench") ? "" : "\"Bench\", \"_assetReference\""));
        bay.Play.ExpectErrors();
        bay.Enter();
        Assert.Contains(message, Assert.Single(bay.Play.LogErrors));
    }

    [Theory, InlineData("Bay", "Bay: the stage of \"SmallBay\" has the same name"), InlineData("bd10c8ab", "Bucket: an object in \"SmallBay\" has the same \"_id\"")]
    public void Names_and_IDs_that_a_copied_stage_shares_with_the_original_are_logged(string duplicate, string message)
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
        bay.Write("Scenes/Dunes.scene.json", duplicate == "Bay" ? copy.Replace("bd10c8ab", "0010c8ab") : copy.Replace("\"Bay\"", "\"Dunes\"").Replace("#Bay", "#Dunes"));
        bay.Play.Load("Dunes", LoadMode.Additive);
        bay.View.OnViewLoaded(null);
        Assert.StartsWith(message, Assert.Single(bay.Play.LogErrors));
    }

    [Fact]
    public void Stage_with_an_empty_object_group_finishes_loading()
    {
        using var bay = new StageFixture(("""["#Bucket"]""", "[]"));
        bay.Enter();
    }

    [Fact]
    public void Stage_is_hidden_and_then_destroyed_after_the_player_has_left()
    {
        using var bay = new StageFixture();
        bay.Enter();
        var stage = bay.Stage;
        bay.Leave();
        Assert.Null(CoreServices.Get<ITheatreService>()!.ActiveStage);
        Assert.Null(new TaggedGameObjectLocator().GetNearest(BayTags.Pier, Vector3.Zero));
        Assert.True(stage == null || !stage.Object.ActiveInHierarchy);
        bay.Play.StepUntil(() => stage == null, seconds: 1);
    }

    [Fact]
    public void Transition_loads_the_destination_behind_a_loading_screen()
    {
        using var bay = new StageFixture();
        var screens = new FakeLoadingScreens();
        CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        screens.Calls.Clear();
        bay.Stage.Transition(BayTags.Dunes, () => screens.Calls.Add(bay.IsShown("Lighthouse") ? "arrived" : "too early"), false);

        // A second transition is refused while the first one is running. The first one is not disturbed, and the
        // callback of the second one is never called.
        screens.IsBusy = true;
        Assert.Throws<InvalidOperationException>(() =>
            bay.Stage.Transition(BayTags.Pier, () => screens.Calls.Add("elsewhere"), false));
        bay.Play.StepUntil(() => screens.Calls.Count == 3, seconds: 1);
        Assert.Equal(["show", "arrived", "hide"], screens.Calls);
        screens.RaiseShown();
        bay.Play.Step(10);
        Assert.Equal(3, screens.Calls.Count);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Transition_callback_can_start_another_transition(bool hasScreens)
    {
        using var bay = new StageFixture();
        if (hasScreens) CoreServices.Set<ILoadingScreensService>(new FakeLoadingScreens());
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
    public void Transition_can_start_while_the_last_loading_screen_is_being_hidden(bool hasScreens)
    {
        using var bay = new StageFixture();
        var screens = new FakeLoadingScreens();
        if (hasScreens) CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        bool hasArrived = false, hasReturned = false;
        screens.LoadingScreenHidden += (_, _) =>
        {
            if (!hasReturned) Return();
        };
        bay.Stage.Transition(BayTags.Dunes, () => hasArrived = true, false);
        bay.Play.StepUntil(() => hasArrived, seconds: 2);
        if (!hasScreens) Return();
        bay.Play.StepUntil(() => hasReturned, seconds: 2);

        void Return() => bay.Stage.Transition(BayTags.Pier, () => hasReturned = true, false);
    }

    [Fact]
    public void Leaving_a_stage_during_a_transition_hides_the_loading_screen()
    {
        using var bay = new StageFixture();
        var screens = new FakeLoadingScreens();
        CoreServices.Set<ILoadingScreensService>(screens);
        bay.Enter();
        screens.Calls.Clear();
        bay.Stage.Transition(BayTags.Dunes, null, false);
        bay.Leave();
        bay.Play.Step(10);
        Assert.Equal(["show", "hide"], screens.Calls);
    }

    /// <summary>
    /// Changes the view with the flow, which closes and unloads one view while it loads the next one.
    /// </summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Objects_keep_their_positions_when_the_player_leaves_and_returns(bool isMapOpen)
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
            // A view below a popup is replaced without being asked to close.
            if (isMapOpen) FlowManager.Instance.TriggerAction("GO_TO_MAP");
            bay.Play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 2);
            FlowManager.Instance.TriggerAction("GO_TO_TOWN");
            bay.Play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 2);
            Assert.Null(CoreServices.Get<ITheatreService>()!.ActiveStage);
        }
    }

    [Fact]
    public void Idle_stage_allocates_nothing()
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

    private static void AssertBucketIsAtThePier(StageFixture bay)
    {
        Assert.True(bay.IsShown("Bucket"));
        Assert.Equal(new(3, 0, 4), bay.Instance("Bucket").Transform.Position);
        Assert.Equal(270, bay.Instance("Bucket").Transform.Euler.Y, 0.01);
    }

    private sealed class FakeLoadingScreens : ILoadingScreensService
    {
        public readonly List<string> Calls = [];
        public bool IsBusy;
        public bool IsScreenUp => false;

        public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
        public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;

        public void AddScreen(ILoadingScreenDescriptor descriptor) { }
        public void RemoveScreen(string id) { }
        public void ShowScreen(string id, bool fallbackDefault = true) => ShowScreen();

        public void ShowScreen()
        {
            if (IsBusy) throw new InvalidOperationException("Another loading screen is open.");
            Calls.Add("show");
            RaiseShown();
        }

        public void HideScreen()
        {
            Calls.Add("hide");
            LoadingScreenHidden?.Invoke(this, null);
        }

        public void RaiseShown() => LoadingScreenShown?.Invoke(this, null);
    }
}
