using System.Diagnostics;
using System.Globalization;
using Kestry.Saving;

namespace Kestry.Tests;

/// <summary>
/// The tests are a program, too: "dotnet Kestry.Tests.dll FOLDER" saves again and again, and says each time what is safe, until somebody ends it.
/// </summary>
internal static class ContinuousSaveProcess
{
    /// <summary>Long enough for a file to be seen half written.</summary>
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
