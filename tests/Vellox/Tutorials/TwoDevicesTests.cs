using Kestry.Core;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.Vellox.Ftux;

namespace Kestry.Vellox.Tests;

/// <summary>A player whose other device has something to tell.</summary>
public sealed class TwoDevicesTests : IDisposable
{
    private const string TownSeen = "FtuxCompleted", RoomSeen = "FtuxDollhouseCompleted";

    private readonly Play play = new();
    private readonly Cloud cloud = new();

    public TwoDevicesTests() => CoreServices.Set<ICloudSaving>(cloud);

    public void Dispose() => play.Dispose();

    [Fact]
    public void A_lesson_that_was_had_there_does_not_come_here()
    {
        using var lessons = new FtuxService();
        cloud.Bring(TownSeen, RoomSeen);
        Assert.True(lessons.IsAdventureFtuxCompleted && lessons.IsDollhouseFtuxCompleted);
    }

    [Fact]
    public void Whoever_is_being_led_is_led_to_the_end_and_takes_nothing_from_the_other_device()
    {
        using var lessons = new FtuxService();
        lessons.AdventureFtuxCompleted += static _ => { };
        cloud.Bring(TownSeen);
        Assert.False(lessons.IsAdventureFtuxCompleted);
        lessons.SetAdventureFtuxCompleted(true);
        Assert.False(SaveManager.Instance.ContainsKey(RoomSeen));       // it would be sent as news
    }

    private sealed class Cloud : ICloudSaving
    {
        public event Action? ReadComplete;

        public void Bring(params string[] lessons)
        {
            foreach (var lesson in lessons) SaveManager.Instance.Save(lesson, true);
            ReadComplete?.Invoke();
        }

        public void Save(string key, int value, bool isEncrypted) { }
        public void Save(string key, float value, bool isEncrypted) { }
        public void Save(string key, string value, bool isEncrypted) { }
        public void ValidateUser(Action<bool> onComplete) => onComplete(true);
    }
}
