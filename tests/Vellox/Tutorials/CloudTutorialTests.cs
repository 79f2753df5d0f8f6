using Kestry.Core;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.Vellox.Ftux;

namespace Kestry.Vellox.Tests;

/// <summary>Tests how the progress in the tutorials is shared between two devices of a player.</summary>
public sealed class CloudTutorialTests : IDisposable
{
    private const string FirstVisitKey = "FtuxCompleted", RoomTutorialKey = "FtuxDollhouseCompleted";

    private readonly Play _play = new();
    private readonly Cloud _cloud = new();

    public CloudTutorialTests() => CoreServices.Set<ICloudSaving>(_cloud);

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Tutorials_completed_on_another_device_are_complete_here_too()
    {
        using var tutorials = new FtuxService();
        _cloud.Receive(FirstVisitKey, RoomTutorialKey);
        Assert.True(tutorials.IsAdventureFtuxCompleted && tutorials.IsDollhouseFtuxCompleted);
    }

    [Fact]
    public void Cloud_progress_does_not_complete_a_running_tutorial()
    {
        using var tutorials = new FtuxService();
        tutorials.AdventureFtuxCompleted += static _ => { };
        _cloud.Receive(FirstVisitKey);
        Assert.False(tutorials.IsAdventureFtuxCompleted);
        tutorials.SetAdventureFtuxCompleted(true);
        // The room tutorial is not complete, so nothing is saved for it: a saved value would be uploaded to the cloud.
        Assert.False(SaveManager.Instance.ContainsKey(RoomTutorialKey));
    }

    private sealed class Cloud : ICloudSaving
    {
        public event Action? ReadComplete;

        public void Receive(params string[] keys)
        {
            foreach (var key in keys) SaveManager.Instance.Save(key, true);
            ReadComplete?.Invoke();
        }

        public void Save(string key, int value, bool isEncrypted) { }
        public void Save(string key, float value, bool isEncrypted) { }
        public void Save(string key, string value, bool isEncrypted) { }
        public void ValidateUser(Action<bool> onComplete) => onComplete(true);
    }
}
