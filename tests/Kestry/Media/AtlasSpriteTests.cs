using Kestry.Assets;
using Kestry.Pausing;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Kestry.Tests;

public sealed class AtlasSpriteTests
{
    /// <summary>Creates an atlas of sprites with the names "0", "1" and so on, in three resolutions.</summary>
    /// <param name="missing">
    /// The scale of one resolution, such as "0.5". The material of this resolution is missing, so its sprites can't be
    /// displayed.
    /// </param>
    private static TestContent Atlas(int count, string missing = "")
    {
        var content = new TestContent();
        foreach (var scale in (string[])["2", "1", "0.5"])
            if (scale != missing) content.Write($"test/Atlas/Page{scale}.asset.json", """{"type": "Material", "shaderName": "KestrySprite/UnlitBlendColor"}""");
        string Sprites(string scale) => string.Join(", ", Enumerable.Range(0, count).Select(i =>
            $$"""{"Name": "{{i}}", "Vertices": [[0, 0, 0], [0, 1, 0], [1, 0, 0], [1, {{i}}, 0]], "Uvs": [[0, 0], [0, 1], [1, 0], [1, 1]], "Material": "Atlas/Page{{scale}}"}"""));
        string names = string.Join(", ", Enumerable.Range(0, count).Select(i => $"\"{i}\""));
        content.Write("test/Atlas/Icons.template.json", $$"""
            {"name": "Icons", "components": [{"type": "KestrySpriteAtlasData", "_atlasName": "Icons", "_createdVersion": "1", "_sprites": [{{names}}], "_resolutions": [
                {{string.Join(", ", ((string[])["2", "1", "0.5"]).Select(scale => $$"""{"_scale": {{scale}}, "_spriteDataList": {"_keys": [{{names}}], "_values": [{{Sprites(scale)}}]} }"""))}}]}]}
            """);
        return content;
    }

    private static T CreateSprite<T>() where T : KestrySprite, new()
    {
        var o = Objects.New("Icon");
        o.Add<MeshFilter>();
        o.Add<MeshRenderer>();
        var sprite = o.Add<T>();
        sprite.AtlasData = Resources.Load<KestrySpriteAtlasData>("Atlas/Icons")!;
        return sprite;
    }

    [Theory]
    [InlineData(264, "", "Page2"), InlineData(200, "", "Page1"), InlineData(50, "", "Page0.5"), InlineData(264, "2", "Page1")]
    public void Sprite_uses_the_resolution_that_fits_the_display(float dpi, string missing, string page)
    {
        using var play = new Play();
        using var content = Atlas(2, missing);
        Display.Main.Dpi = dpi;
        var sprite = CreateSprite<KestrySprite>();
        sprite.SwitchSprite("1");
        Assert.Equal(page, sprite.MeshRenderer!.SharedMaterial!.Name);
        Assert.Equal("1", sprite.CurrentSprite);
        sprite.SwitchSprite("unknown");
        Assert.Equal("0", sprite.CurrentSprite);
        Assert.Contains(play.LogLines, static line => line.Contains("\"unknown\"", StringComparison.Ordinal));
    }

    [Theory]
    [InlineData(KestrySpriteAnimationWrapMode.Once, false, "01233", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Once, true, "0210", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Loop, false, "01230123", false)]
    [InlineData(KestrySpriteAnimationWrapMode.PingPongOnce, false, "01232100", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Single, false, "00", true)]
    public void Sprite_animation_shows_its_frames_in_the_order_of_its_wrap_mode(
        KestrySpriteAnimationWrapMode mode, bool isReversed, string frames, bool ends)
    {
        using var play = new Play();
        using var content = Atlas(4);
        var sprite = CreateSprite<KestryAnimatedSprite>();
        var data = sprite.Object.Add<KestrySpriteAnimationData>();
        var clip = new KestrySpriteAnimationClip { FPS = 10, CurrentWrapMode = mode };
        for (int i = 0; i < 4; i++) clip.ClipFrames.Add(new(sprite.AtlasData!, i));
        data.AnimationClips.Add(clip);
        sprite.AnimationData = data;
        int ended = 0;
        sprite.AnimationComplete += (_, _) => ended++;
        play.Step();

        sprite.Play(0, isReversed);
        var shown = sprite.CurrentSprite;
        for (int i = 1; i < frames.Length; i++)
        {
            if (i == 2)
            {
                PauseManager.Instance.Pause();
                play.Step(3, 0.1001f);
                PauseManager.Instance.Resume();
            }
            play.Step(1, 0.1001f);
            shown += sprite.CurrentSprite;
        }
        Assert.Equal(frames, shown);
        Assert.Equal(ends ? 1 : 0, ended);
    }

    [Theory]
    [InlineData(KestrySpriteAnimationWrapMode.Loop), InlineData(KestrySpriteAnimationWrapMode.Once), InlineData(KestrySpriteAnimationWrapMode.PingPong)]
    [InlineData(KestrySpriteAnimationWrapMode.PingPongOnce), InlineData(KestrySpriteAnimationWrapMode.Single)]
    public void Frame_event_handler_can_stop_the_clip_or_play_another_one(KestrySpriteAnimationWrapMode mode)
    {
        using var play = new Play();
        using var content = Atlas(4);
        var sprite = CreateSprite<KestryAnimatedSprite>();
        var data = sprite.Object.Add<KestrySpriteAnimationData>();
        foreach (var each in (KestrySpriteAnimationWrapMode[])[mode, KestrySpriteAnimationWrapMode.PingPongOnce])
        {
            data.AnimationClips.Add(new() { FPS = 10, CurrentWrapMode = each });
            for (int i = 0; i < 4; i++)
                data.AnimationClips[^1].ClipFrames.Add(new(sprite.AtlasData!, i) { TriggerEvent = true });
        }
        sprite.AnimationData = data;
        for (int next = -1; next <= 1; next += 2)
            for (int at = 0; at < 4; at++)
                foreach (bool isReversed in (bool[])[false, true])
                {
                    var events = new List<string>();
                    void OnFrame(
                        KestryAnimatedSprite _,
                        KestrySpriteAnimationClip clip,
                        KestrySpriteAnimationFrame frame,
                        int number)
                    {
                        events.Add($"{number}");
                        if (number != at || events.Contains("|")) return;
                        events.Add("|");
                        if (next < 0) sprite.Stop();
                        else sprite.Play(next);
                    }
                    void OnEnd(KestryAnimatedSprite _, int clip) => events.Add($"end of {clip}");
                    sprite.AnimationEvent += OnFrame;
                    sprite.AnimationComplete += OnEnd;
                    sprite.Play(0, isReversed);
                    play.Step(15, 0.1001f);
                    sprite.AnimationEvent -= OnFrame;
                    sprite.AnimationComplete -= OnEnd;
                    if (!events.Contains("|")) continue;     // the frame "at" was not shown: Single shows only one
                    Assert.Equal(next < 0 ? "" : "0 1 2 3 0 1 2 3 0 1 2 3 0 end of 1", string.Join(" ", events.SkipWhile(static what => what != "|").Skip(1)));
                }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Sprite_deactivated_during_a_pause_continues_afterwards_unless_it_was_stopped(bool isStopped)
    {
        using var play = new Play();
        using var content = Atlas(2);
        var sprite = CreateSprite<KestryAnimatedSprite>();
        var data = sprite.Object.Add<KestrySpriteAnimationData>();
        data.AnimationClips.Add(new() { ClipFrames = { new(sprite.AtlasData!, 0), new(sprite.AtlasData!, 1) } });
        sprite.AnimationData = data;
        sprite.Play(0);
        PauseManager.Instance.Pause();
        if (isStopped) sprite.Stop();
        sprite.Object.SetActive(false);
        PauseManager.Instance.Resume();
        sprite.Object.SetActive(true);
        Assert.Equal(!isStopped, sprite.IsPlaying);
    }

    [Fact]
    public void Playing_a_missing_clip_reports_its_end_immediately()
    {
        using var play = new Play();
        using var content = Atlas(1);
        var sprite = CreateSprite<KestryAnimatedSprite>();
        int ended = 0;
        sprite.AnimationComplete += (_, id) => ended = id;
        sprite.Play("Nothing");
        Assert.Equal(-1, ended);
    }

    [Fact]
    public void Sprite_creates_its_renderer_and_its_mesh_is_destroyed_with_it()
    {
        using var play = new Play();
        using var content = Atlas(2);
        content.Write("test/Sign.scene.json", """{"objects": [{"name": "Sign", "components": [{"type": "KestrySprite", "_atlasData": "Atlas/Icons", "_spriteId": 1, "_color": "FF0000"}]}]}""");
        play.Load("Sign");
        var sprite = Objects.FindFirst<KestrySprite>()!;
        Assert.Equal("1", sprite.CurrentSprite);
        Assert.Equal("Page1", sprite.MeshRenderer!.SharedMaterial!.Name);
        Assert.Equal(new Color32(255, 0, 0, 255), sprite.MeshRenderer.DrawnMesh!.Colors[0]);
        sprite.Alpha = 0;
        Assert.Equal(new Color32(255, 0, 0, 0), sprite.MeshRenderer.DrawnMesh!.Colors[3]);
        // The material is packaged with the app: there is nothing to release.
        sprite.Unload(resourceUnload: true);
        sprite.AtlasData = Resources.Load<KestrySpriteAtlasData>("Atlas/Icons");
        var mesh = sprite.SpriteMesh!;
        Objects.DestroyNow(sprite.Object);
        Assert.True(EngineObject.IsMissing(mesh));
    }

    [Fact]
    public void Custom_material_is_kept_and_gets_the_texture_of_the_atlas()
    {
        using var play = new Play();
        using var content = Atlas(2);
        content.Write("test/Atlas/Page1.asset.json", """{"type": "Material", "shaderName": "KestrySprite/UnlitBlendColor", "texture": "Atlas/Page"}""");
        File.WriteAllBytes(Path.Combine(content.Path, "test/Atlas/Page.png"), new Texture(4, 4).EncodePng());
        Files.Root = content.Path;
        var sprite = CreateSprite<KestrySprite>();
        var grey = new Material(Shader.Grayscale) { Name = "Grey" };
        sprite.MeshRenderer!.SharedMaterial = grey;
        sprite.CheckForOriginalMaterial();
        sprite.SwitchSprite("1");
        var material = sprite.MeshRenderer.SharedMaterial!;
        Assert.Equal((Shader.Grayscale, "Page"), (material.Shader, material.MainTexture!.Name));
        Assert.Null(grey.MainTexture);                      // unchanged, because other objects may use this material
        sprite.Rebuild();
        Assert.Equal("Page1", sprite.MeshRenderer.SharedMaterial!.Name);
    }

    [Fact]
    public void Sprite_animation_allocates_nothing_and_an_empty_clip_ends()
    {
        using var play = new Play();
        using var content = Atlas(4);
        var sprite = CreateSprite<KestryAnimatedSprite>();
        var data = sprite.Object.Add<KestrySpriteAnimationData>();
        data.AnimationClips.Add(new() { FPS = 60 });
        data.AnimationClips.Add(new());
        for (int i = 0; i < 4; i++) data.AnimationClips[0].ClipFrames.Add(new(sprite.AtlasData!, i));
        sprite.AnimationData = data;
        sprite.Play(0);
        play.Step(20);
        var seen = sprite.CurrentSprite;
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(3)));
        Assert.NotEqual(seen, sprite.CurrentSprite);
        int ended = 0;
        sprite.AnimationComplete += (_, _) => ended++;
        sprite.Play(1);
        seen = sprite.CurrentSprite;
        play.Step(3);
        Assert.Equal((1, seen), (ended, sprite.CurrentSprite));
    }

    [Theory]
    [InlineData(132, "Page1", true), InlineData(132, "Page1", false), InlineData(50, "Page0.5", true), InlineData(50, "Page0.5", false)]
    public void Sprites_from_a_bundle_find_their_materials_in_it(float dpi, string page, bool byHandle)
    {
        using var play = new Play();
        Display.Main.Dpi = dpi;
        var content = Atlas(2);
        content.Write("test/Sign.template.json", """{"name": "Sign", "components": [{"type": "KestrySprite", "_atlasData": "#", "_currentSprite": "1"}, ATLAS]}"""
            .Replace("ATLAS", File.ReadAllText(Path.Combine(content.Path, "test/Atlas/Icons.template.json")).Split("\"components\": [", 2)[1].TrimEnd()[..^2]));
        var file = Path.Combine(Directory.CreateDirectory(App.PersistentFolder).FullName, "signs");
        Bundle.Write(file, Files.At("Sign").Concat(Files.Below("Atlas")));
        content.Dispose();
        using var empty = new TestContent();

        var handle = new BundleResources(file).GetHandle<SceneObject>("Sign")!;
        if (byHandle) handle.Load();
        play.StepUntil(() => handle.IsLoaded == byHandle);
        var sign = byHandle ? handle.Instantiate()! : Objects.Copy(Bundle.Load(file)!.Load<SceneObject>("Sign")!);
        var sprite = sign.Need<KestrySprite>();
        Assert.Equal(
            ("1", page, "Atlas/" + page),
            (sprite.CurrentSprite, sprite.MeshRenderer!.SharedMaterial?.Name, sprite.CurrentSpriteData!.Material));
        Assert.Equal(2, Bundle.Loaded.Single().LoadAtlasData("Icons")!.SpriteCount);
        handle.Dispose();
    }

    [Fact]
    public void Animation_curves_can_select_the_image_and_visibility_of_a_sprite()
    {
        using var play = new Play();
        using var content = Atlas(5);
        var sprite = CreateSprite<KestryAnimationCurveSprite>();
        (sprite.IsAnimatingSpriteId, sprite.IsAnimatingRenderer, sprite.IsAnimatingAlpha) = (true, true, true);
        (float, string, float)[] cases = [(2.5f, "2", 0.5f), (3.5f, "4", 0.49f), (2.6f, "3", 1)];
        foreach (var (number, picture, visible) in cases)
        {
            sprite.AnimationSpriteId = number;
            sprite.IsRendererEnabled = visible;
            play.Step();
            Assert.Equal((picture, visible >= 0.5f), (sprite.CurrentSprite, sprite.MeshRenderer!.Enabled));
        }
        sprite.IsAnimatingSpriteId = false;
        sprite.AnimationSpriteId = 2.9f;
        Assert.Equal("2", sprite.CurrentSprite);
    }

    [Fact]
    public void Texture_names_are_sorted_by_the_value_of_their_numbers()
    {
        var textures = new KestrySpriteAtlasBuilderTextureListContainer();
        foreach (var name in (string[])["b2.png", "a10.png", "a9.png", "a.png"]) textures.Add(name);
        textures.SortByName();
        Assert.Equal(["a", "a9", "a10", "b2"], textures.TextureInfos.Select(info => info.Name));
    }
}
