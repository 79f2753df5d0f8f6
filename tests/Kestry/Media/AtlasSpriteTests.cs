using Kestry.Pausing;
using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Kestry.Tests;

public sealed class AtlasSpriteTests
{
    /// <summary>An atlas of so many pictures called "0", "1", ... in three resolutions; a material that is missing can't be shown.</summary>
    private static ContentFolder Atlas(int pictures, string missing = "")
    {
        var content = new ContentFolder();
        foreach (var scale in (string[])["2", "1", "0.5"])
            if (scale != missing) content.Write($"test/Atlas/Page{scale}.asset.json", """{"type": "Material", "shaderName": "KestrySprite/UnlitBlendColor"}""");
        string Sprites(string scale) => string.Join(", ", Enumerable.Range(0, pictures).Select(i =>
            $$"""{"Name": "{{i}}", "Vertices": [[0, 0, 0], [0, 1, 0], [1, 0, 0], [1, {{i}}, 0]], "Uvs": [[0, 0], [0, 1], [1, 0], [1, 1]], "Material": "Atlas/Page{{scale}}"}"""));
        string names = string.Join(", ", Enumerable.Range(0, pictures).Select(i => $"\"{i}\""));
        content.Write("test/Atlas/Icons.template.json", $$"""
            {"name": "Icons", "components": [{"type": "KestrySpriteAtlasData", "_atlasName": "Icons", "_createdVersion": "1", "_sprites": [{{names}}], "_resolutions": [
                {{string.Join(", ", ((string[])["2", "1", "0.5"]).Select(scale => $$"""{"_scale": {{scale}}, "_spriteDataList": {"_keys": [{{names}}], "_values": [{{Sprites(scale)}}]} }"""))}}]}]}
            """);
        return content;
    }

    private static T Show<T>() where T : KestrySprite, new()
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
    public void A_sprite_takes_the_resolution_that_suits_the_screen(float dpi, string missing, string page)
    {
        using var play = new Play();
        using var content = Atlas(2, missing);
        Display.Main.Dpi = dpi;
        var sprite = Show<KestrySprite>();
        sprite.SwitchSprite("1");
        Assert.Equal(page, sprite.MeshRenderer!.SharedMaterial!.Name);
        Assert.Equal("1", sprite.CurrentSprite);
        sprite.SwitchSprite("unknown");
        Assert.Equal("0", sprite.CurrentSprite);
    }

    [Theory]
    [InlineData(KestrySpriteAnimationWrapMode.Once, false, "01233", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Once, true, "0210", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Loop, false, "01230123", false)]
    [InlineData(KestrySpriteAnimationWrapMode.PingPongOnce, false, "01232100", true)]
    [InlineData(KestrySpriteAnimationWrapMode.Single, false, "00", true)]
    public void A_clip_shows_its_pictures_in_the_order_of_its_kind(KestrySpriteAnimationWrapMode mode, bool isReversed, string pictures, bool ends)
    {
        using var play = new Play();
        using var content = Atlas(4);
        var sprite = Show<KestryAnimatedSprite>();
        var data = sprite.Object.Add<KestrySpriteAnimationData>();
        var clip = new KestrySpriteAnimationClip { FPS = 10, CurrentWrapMode = mode };
        for (int i = 0; i < 4; i++) clip.ClipFrames.Add(new(sprite.AtlasData!, i));
        data.AnimationClips.Add(clip);
        sprite.AnimationData = data;
        int ended = 0;
        sprite.AnimationComplete += (_, _) => ended++;
        play.Step();

        sprite.Play(0, isReversed);
        var seen = sprite.CurrentSprite;
        for (int i = 1; i < pictures.Length; i++)
        {
            if (i == 2)
            {
                PauseManager.Instance.Pause();
                play.Step(3, 0.1001f);
                PauseManager.Instance.Resume();
            }
            play.Step(1, 0.1001f);
            seen += sprite.CurrentSprite;
        }
        Assert.Equal(pictures, seen);
        Assert.Equal(ends ? 1 : 0, ended);
    }

    [Fact]
    public void A_clip_that_is_not_there_ends_at_once()
    {
        using var play = new Play();
        using var content = Atlas(1);
        var sprite = Show<KestryAnimatedSprite>();
        int ended = 0;
        sprite.AnimationComplete += (_, id) => ended = id;
        sprite.Play("Nothing");
        Assert.Equal(-1, ended);
    }

    [Fact]
    public void Names_with_numbers_are_sorted_as_people_count()
    {
        var textures = new KestrySpriteAtlasBuilderTextureListContainer();
        foreach (var name in (string[])["b2.png", "a10.png", "a9.png", "a.png"]) textures.Add(name);
        textures.SortByName();
        Assert.Equal(["a", "a9", "a10", "b2"], textures.TextureInfos.Select(info => info.Name));
    }
}
