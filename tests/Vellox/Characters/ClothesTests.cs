namespace Kestry.Vellox.Tests;

public sealed class ClothesTests
{
    /// <summary>There, a neckerchief looks like a tongue from the side.</summary>
    [Theory, InlineData("mare", "kerchief"), InlineData("mare", "scarf"), InlineData("stallion", "kerchief"), InlineData("stallion", "scarf")]
    public void Cloth_around_the_neck_does_not_hang_from_the_muzzle(string body, string cloth)
    {
        using var play = new Play();
        var skeleton = Resources.Load<SceneObject>($"Models/Crowd/{body}")!.Transform;
        float neck = skeleton.Find("root/hips/chest/neck")!.Position.Z;
        float mouth = skeleton.Find("root/hips/chest/neck/head/at.mouth")!.Position.Z;
        var model = Resources.Load<SceneObject>($"Models/Crowd/{body}-{cloth}")!;
        float front = model.InChildren<SkinnedRenderer>(inactive: true)!.DrawnMesh!.Bounds.Max.Z;
        Assert.InRange((front - neck) / (mouth - neck), 0, 0.6f);
    }
}
