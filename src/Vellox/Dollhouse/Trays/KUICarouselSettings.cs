using Kestry.Cameras;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>The content and layout of a tray.</summary>
public sealed class KUICarouselSettings : SettingsAsset
{
    [Authored] private string _id = "";

    /// <summary>Rotations of the tiles. If there are more tiles than rotations, the rotations repeat.</summary>
    [Authored] private TileSettings[] _itemTileVariations = [];
    /// <summary>Index of the rotation that the first tile gets.</summary>
    [Authored] private int _startItemTileVariationIndex = 0;
    /// <summary>Layouts for certain aspect ratios of the screen.</summary>
    [Authored] private AspectRatioKUICarouselSettings[] _aspectRatioCarouselSettings = [];

    /// <summary>ID under which <see cref="ICarouselService"/> finds the tray.</summary>
    public new string Id => _id;
    [Authored] public bool StartHidden { get; set; } = true;
    /// <summary>ID of the collection with the items that the player has earned.</summary>
    [Authored] public string CollectionId { get; set; } = "";
    /// <summary>ID of the pack with all items that can be earned for this tray.</summary>
    [Authored] public string PackId { get; set; } = "";
    /// <summary>Also shows the items that have not been earned yet, as gift-wrapped tiles.</summary>
    [Authored] public bool ShowUnearnedItems { get; set; }
    [Authored] public KUICarouselItem? ItemTemplate { get; set; }

    /// <summary>Loads icons only for tiles that are visible, or will be soon.</summary>
    [Authored] public bool DynamicLoading { get; set; }
    /// <summary>Icons are loaded at this distance from the visible part of the tray, in units.</summary>
    [Authored] public float LoadingThreshold { get; set; } = 100;
    /// <summary>Icons are unloaded at this distance from the visible part of the tray, in units.</summary>
    [Authored] public float UnloadingThreshold { get; set; } = 200;

    /// <summary>Not used by this app. The same applies to the next three settings.</summary>
    [Authored] public bool IsVertical { get; set; }
    [Authored] public bool IsTopOrRightAligned { get; set; }
    [Authored] public Vector2 ItemSize { get; set; } = new(100);
    [Authored] public float ItemSpacing { get; set; } = 50;

    public bool HasRotationAngles => _itemTileVariations.Length > 0;
    public bool HasCustomSettings => _aspectRatioCarouselSettings.Length > 0;

    protected override void OnFieldsRestored()
    {
        UnloadingThreshold = Math.Max(LoadingThreshold, UnloadingThreshold);
        int lastVariation = Math.Max(0, _itemTileVariations.Length - 1);
        _startItemTileVariationIndex = Math.Clamp(_startItemTileVariationIndex, 0, lastVariation);
    }

    public Vector3 GetRotationAngle(int index)
    {
        if (!HasRotationAngles) return Vector3.Zero;
        int variation = (index + _startItemTileVariationIndex) % _itemTileVariations.Length;
        return _itemTileVariations[variation].RotationAngle;
    }

    /// <summary>Returns the layout for the aspect ratio of this screen, or null to use the default layout.</summary>
    public AspectRatioKUICarouselSettings? GetAspectRatioCarouselSettings()
    {
        var ratio = AspectRatioKUICarouselSettings.GetAspectRatio();
        if (ratio == AspectRatios.None) return null;
        return Array.Find(_aspectRatioCarouselSettings, settings => settings.Ratio == ratio);
    }
}

/// <summary>The rotation of a tile. Tiles look like felt and paper, which never lie quite straight.</summary>
[Known]
public sealed class TileSettings
{
    /// <summary>Degrees.</summary>
    [Authored] public Vector3 RotationAngle { get; private set; }
}

public enum AspectRatios { Ratio_4_to_3 = 0, Ratio_16_to_9 = 1, Ratio_19_5_to_9 = 2, None = 3 }

/// <summary>The size and spacing of the tiles in a tray, for screens with a certain aspect ratio.</summary>
[Known]
public sealed class AspectRatioKUICarouselSettings
{
    private static readonly (AspectRatios Ratio, float Width)[] s_aspectRatios =
    [
        (AspectRatios.Ratio_4_to_3, 4 / 3f),
        (AspectRatios.Ratio_16_to_9, 16 / 9f),
        (AspectRatios.Ratio_19_5_to_9, 19.5f / 9)
    ];

    [Authored] public AspectRatios Ratio { get; private set; }
    [Authored] public float TileSpacing { get; private set; }
    /// <summary>Size of a whole tile. The next two settings are the position and the size of the icon in it.</summary>
    [Authored] public Vector2 BaseVisualSize { get; private set; }
    [Authored] public Vector3 ItemImagePosition { get; private set; }
    [Authored] public Vector2 ItemVisualSize { get; private set; }

    /// <summary>
    /// Returns the value that is closest to the aspect ratio of the screen, or <see cref="AspectRatios.None"/> if there
    /// is no UI camera yet.
    /// </summary>
    public static AspectRatios GetAspectRatio()
    {
        if (CameraManager.IsInstanceNull) return AspectRatios.None;
        if (CameraManager.Instance.GUICamera is not { } camera) return AspectRatios.None;
        return s_aspectRatios.MinBy(known => Math.Abs(known.Width - camera.Aspect)).Ratio;
    }
}
