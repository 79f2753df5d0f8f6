using Kestry.UI;

namespace Kestry.KestryNetwork;

/// <summary>Aspect ratios of screens. The templates for each aspect ratio are in a folder with the same name.</summary>
public enum ePlayerAspect { None = 0, _4x3 = 1, _2x1 = 2, _16x9 = 3, _3x4 = 4, _1x2 = 5, _9x16 = 6 }

/// <summary>The aspect ratio of this screen. Used to choose templates, and for telemetry.</summary>
public static class KestryNetworkHardwareSettings
{
    // Keys are aspect ratios in hundredths.
    private static readonly Dictionary<int, string> s_names = new()
    {
        [211] = "19:9",
        [200] = "2:1",
        [177] = "16:9",
        [172] = "160:93",
        [160] = "16:10",
        [133] = "4:3",
        [56] = "75:133"
    };

    public static bool IsPortrait() => ScreenUtility.Aspect < 1;

    public static ePlayerAspect PlayerAspect
    {
        get
        {
            bool isPortrait = IsPortrait();
            return LandscapeAspect switch
            {
                >= 2 => isPortrait ? ePlayerAspect._1x2 : ePlayerAspect._2x1,
                >= 1.77f => isPortrait ? ePlayerAspect._9x16 : ePlayerAspect._16x9,
                _ => isPortrait ? ePlayerAspect._3x4 : ePlayerAspect._4x3
            };
        }
    }

    public static string GetAspectRatio() => s_names.GetValueOrDefault((int)(LandscapeAspect * 100), "Others");

    public static float LandscapeAspect => Math.Max(ScreenUtility.Aspect, 1 / ScreenUtility.Aspect);
}
