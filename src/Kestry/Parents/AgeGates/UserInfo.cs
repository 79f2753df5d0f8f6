using Kestry.Saving;

namespace Kestry.AgeGates;

/// <summary>How old the player is, as far as somebody has said it.</summary>
public sealed class UserInfo
{
    private const string BirthYearKey = "BIRTHYEAR";

    /// <summary>From which age somebody counts as grown up; 0 where nobody has set it.</summary>
    public int AdulthoodAge { get; set; }
    /// <summary>0 when it is not known.</summary>
    public int BirthYear { get; set; }

    /// <summary>0 when it is not known: nobody is 2,000 years old.</summary>
    public int Age => BirthYear == 0 ? 0 : GetAgeInYears(BirthYear);
    public bool IsUnderage => AdulthoodAge < 1 || Age < 1 || Age < AdulthoodAge;

    public void Load(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        BirthYear = manager.Load(BirthYearKey, 0);
    }

    public void Save(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        manager.Save(BirthYearKey, BirthYear, allowICloud: true);
    }

    public static int GetAgeInYears(int birthYear)
    {
        if (birthYear < 0) throw new ArgumentOutOfRangeException(nameof(birthYear), "birthYear cannot be negative.");
        return Math.Max(0, CurrentYear - birthYear);
    }

    /// <summary>Where the player lives.</summary>
    internal static int CurrentYear => Clock.UtcNow.ToLocalTime().Year;
}
