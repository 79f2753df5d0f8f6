using Kestry.Saving;

namespace Kestry.AgeGates;

/// <summary>The player's age, as far as it is known.</summary>
public sealed class UserInfo
{
    private const string BirthYearKey = "BIRTHYEAR";

    /// <summary>
    /// The age from which a player counts as an adult. 0 if it is not set: this app never sets it, and age gates then
    /// use 18.
    /// </summary>
    public int AdulthoodAge { get; set; }
    /// <summary>0 if it is not known.</summary>
    public int BirthYear { get; set; }

    /// <summary>In years. 0 if the birth year is not known.</summary>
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

    /// <summary>The year in the player's time zone.</summary>
    internal static int CurrentYear => Clock.UtcNow.ToLocalTime().Year;
}
