using System.Diagnostics;
using System.Globalization;
using Kestry.Saving;

namespace Kestry.Tests;

/// <summary>
/// A process that saves continuously until it is killed: "dotnet Kestry.Tests.dll FOLDER". Before each save, it prints
/// the number of shimmers that are already on disk.
/// </summary>
internal static class ContinuousSaveProcess
{
    /// <summary>Large enough that a test can catch a file while it is being written.</summary>
    public const int DiaryLength = 1_000_000;

    public static Process Start(string folder) => ChildProcess.Start(typeof(ContinuousSaveProcess), folder);

    private static void Main(string[] args)
    {
        ChildProcess.EndWithTest();
        CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
        App.UserFolder = args[0];
        var saves = SaveManager.Instance;
        saves.AddEncryptedKey("Shimmers");
        saves.AddEncryptedKey("SecretDiary");
        int shimmers = Math.Min(saves.Load("Shimmers", 0), saves.Load("Steps", 0));
        var diary = new string('x', DiaryLength);
        while (true)
        {
            Console.Out.WriteLine(shimmers++);
            saves.Save("Shimmers", shimmers);
            saves.Save("SecretDiary", diary);
            saves.Save("Steps", shimmers);
            saves.Save("Diary", diary + shimmers);
            saves.Save();
            Preferences.Save();
            Scribe.Finish();
        }
    }
}
