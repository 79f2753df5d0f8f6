using Kestry.Platforms;

namespace Kestry.Vellox.Tests.Saves;

public sealed class FullDiskTests
{
    [Fact]
    public void Parents_are_told_once_if_the_disk_is_full_at_the_start()
    {
        using var play = new Play().ExpectErrors();
        App.UserFolder = "/sys/Trotlings";                   // a file system without free space
        play.Begin();
        play.StepUntil(static () => Objects.FindFirst<DialogPanel>() is not null);
        Assert.Contains("enough space", Message);
        play.Tap("OK");
        play.AwaitView("VideoPlayer");                       // the game starts nevertheless
        FillDisk();
        play.StepFor(5);
        Assert.Null(Objects.FindFirst<DialogPanel>());
    }

    [Fact]
    public void Parents_are_told_once_if_the_disk_fills_up_during_the_game()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        Assert.Null(Objects.FindFirst<DialogPanel>());
        FillDisk();
        play.StepUntil(static () => Objects.FindFirst<DialogPanel>() is not null);
        Assert.Contains("enough space", Message);
        play.Step(2);
        play.Tap("OK");
        play.StepFor(5);
        Assert.Null(Objects.FindFirst<DialogPanel>());
    }

    private static string Message => string.Join('\n',
        Objects.FindFirst<DialogPanel>()!.Object.AllInChildren<Text>().Select(static text => text.Value));

    private static void FillDisk() => Scribe.Write(
        Path.Combine(App.PersistentFolder, "Toys"), [1], static (_, _) => throw new IOException("disk full", 28));
}
