using System.Globalization;
using Kestry.Hardware;

namespace Kestry.Platforms;

/// <summary>
/// The phone that the program believes to run on. It answers as a desk can; a test gives other answers.
/// </summary>
public sealed class Phone
{
    static Phone() => Statics.Resetting += static () => Current = new();

    public static Phone Current { get; private set; } = new();

    public string Release { get; set; } = "13.0";
    /// <summary>10203 for version 1.2.3; negative when there is none.</summary>
    public int VersionCode { get; set; } = App.Version.Split('.').Aggregate(0, static (code, part) => code * 100 + int.Parse(part, CultureInfo.InvariantCulture));
    /// <summary>The programs on it that it knows of; null when it will not tell.</summary>
    public IReadOnlyList<string>? InstalledPackages { get; set; } = [App.Identifier];
    /// <summary>Its language, such as "pt-BR"; empty when it has none.</summary>
    public string LocaleId { get; set; } = CultureInfo.CurrentUICulture.Name;
    /// <summary>Of the shop's wares: each price has one. There is no shop.</summary>
    public IReadOnlyList<string?> ProductCurrencies { get; set; } = [];
    /// <summary>What the shop knows of the installation, as JSON; null when it cannot be asked.</summary>
    public string? InstallReferrer { get; set; }
    /// <summary>Has the shop ask for a rating in its own way. Null when it has none.</summary>
    public Action? RatingRequest { get; set; }
    /// <summary>What the user does not let the program use.</summary>
    public HashSet<PermissionMediaType> Refused { get; } = [];
    /// <summary>Lets the user pick a picture, and hands it in as Base64 text of a PNG or JPEG file. A desk has no gallery.</summary>
    public Action<Action<string>>? PhotoPicker { get; set; }
    /// <summary>How large a picked picture may be.</summary>
    public PhotoGalleryImageQuality PhotoQuality { get; set; }
}
