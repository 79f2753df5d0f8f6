using System.Globalization;
using Kestry.Hardware;

namespace Kestry.Platforms;

/// <summary>The Android device that the framework runs on.</summary>
/// <remarks>On a desktop computer, its properties have substitute values, which tests can change.</remarks>
public sealed class Phone
{
    static Phone() => Statics.Resetting += static () => Current = new();

    public static Phone Current { get; private set; } = new();

    /// <summary>The version of Android.</summary>
    public string Release { get; set; } = "13.0";
    /// <summary>The version of the app as a single number, such as 10203 for version 1.2.3.</summary>
    /// <remarks>Negative if the app has no version code.</remarks>
    public int VersionCode { get; set; } = VersionCodeOf(App.Version);
    /// <summary>The package names of all installed apps. Null if the device does not report them.</summary>
    public IReadOnlyList<string>? InstalledPackages { get; set; } = [App.Identifier];
    /// <summary>The language and region of the device, such as "pt-BR". Empty if unknown.</summary>
    public string LocaleId { get; set; } = CultureInfo.CurrentUICulture.Name;
    /// <summary>The currency code of each product in the app store.</summary>
    /// <remarks>Empty on a desktop computer, which has no app store.</remarks>
    public IReadOnlyList<string?> ProductCurrencies { get; set; } = [];
    /// <summary>The app store's record of how this app was installed, as JSON.</summary>
    /// <remarks>Null if the store is not available.</remarks>
    public string? InstallReferrer { get; set; }
    /// <summary>Opens the rating dialog of the app store. Null if there is none.</summary>
    public Action? RatingRequest { get; set; }
    public HashSet<PermissionMediaType> DeniedPermissions { get; } = [];
    /// <summary>
    /// Lets the user pick a photo, and passes it to the callback as Base64 text of a PNG or JPEG file. This property is
    /// null on a desktop computer, which has no gallery.
    /// </summary>
    public Action<Action<string>>? PhotoPicker { get; set; }
    /// <summary>The maximum size that the app has requested for picked photos.</summary>
    public PhotoGalleryImageQuality PhotoQuality { get; set; }

    private static int VersionCodeOf(string version)
    {
        var parts = version.Split('.').Select(static part => int.Parse(part, CultureInfo.InvariantCulture));
        return parts.Aggregate(0, static (code, part) => code * 100 + part);
    }
}
