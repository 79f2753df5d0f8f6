using Kestry.Configurations;
using Kestry.Proxies;
using Kestry.Proxies.Configurations;
using Kestry.Saving;

namespace Kestry.Tests.Stages;

public class ProxyResetTests
{
    [Fact]
    public void Reset_request_deletes_the_saved_state_of_listed_objects_once()
    {
        using var play = new Play();
        var id = SerializableGuid.NewGuid();
        var file = ObjectProxyData.GetFilePath(id);
        var named = ObjectProxyData.GetFilePath(SerializableGuid.FromContent("Beach/RedBucket"));
        var other = Path.Combine(App.PersistentFolder, "diary.object");
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        foreach (var path in (string[])[file, named, other]) File.WriteAllText(path, "x");

        Reset($$"""{"Requests": [{"ID": "spring", "ProxyGuids": ["../diary", null, "{{id}}", "Beach/RedBucket"]}, {"ID": "summer"}]}""");
        Assert.False(File.Exists(file) || File.Exists(named));
        Assert.True(File.Exists(other));
        Assert.Equal(";spring;summer", SaveManager.Instance.Load("ProxyResetProcessedRequestIds", ""));

        File.WriteAllText(file, "x");
        Reset($$"""{"Requests": [{"ID": "spring", "ProxyGuids": ["{{id}}"]}, {"ID": "autumn"}]}""");
        Assert.True(File.Exists(file));
        Assert.Equal(";spring;summer;autumn", SaveManager.Instance.Load("ProxyResetProcessedRequestIds", ""));
    }

    [Fact]
    public void Resetting_saved_objects_waits_for_the_next_launch_while_a_stage_is_loaded()
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        bay.Instance("Bucket").Transform.Position = new(97, 0, 0);
        for (int launch = 0; launch < 2; launch++)
        {
            Reset($$"""{"Requests": [{"ID": "spring", "ProxyGuids": ["{{bay.BucketId}}"]}]}""");
            if (launch == 0) bay.Play.Restart();
        }
        bay.Enter(BayTags.Dunes);
        Assert.Equal(new(98, 0, 0), bay.Instance("Bucket").Transform.Position);
    }

    private static void Reset(string json)
    {
        var resets = DynamicConfiguration.Create<ProxyResetConfiguration>();
        resets.Updated += _ => resets.Apply();
        resets.LoadFromJsonString(json);
        Scribe.Finish();
    }
}
