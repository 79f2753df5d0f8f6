using Kestry.Cameras;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>What lies in a tray, and how.</summary>
public sealed class KUICarouselSettings : SettingsAsset
{
    [Authored] private string _id = "";

    /// <summary>By which the carousel service finds the tray.</summary>
    public new string Id => _id;
    [Authored] public bool StartHidden { get; set; } = true;
    /// <summary>What the child has of it lies here.</summary>
    [Authored] public string CollectionId { get; set; } = "";
    /// <summary>All that can be earned for it.</summary>
    [Authored] public string PackId { get; set; } = "";
    /// <summary>What is still to be earned lies there, too, wrapped.</summary>
    [Authored] public bool ShowUnearnedItems { get; set; }
    [Authored] public KUICarouselItem? ItemTemplate { get; set; }

    /// <summary>Only cards that are seen, or soon will be, hold a picture.</summary>
    [Authored] public bool DynamicLoading { get; set; }
    /// <summary>Units beyond the edge of the tray.</summary>
    [Authored] public float LoadingThreshold { get; set; } = 100;
    [Authored] public float UnloadingThreshold { get; set; } = 200;

    /// <summary>For whoever lays a tray out.</summary>
    [Authored] public bool IsVertical { get; set; }
    [Authored] public bool IsTopOrRightAligned { get; set; }
    [Authored] public Vector2 ItemSize { get; set; } = new(100);
    [Authored] public float ItemSpacing { get; set; } = 50;

    /// <summary>One card after the other.</summary>
    [Authored] private TileSettings[] _itemTileVariations = [];
    [Authored] private int _startItemTileVariationIndex = 0;
    /// <summary>For screens of some shapes.</summary>
    [Authored] private AspectRatioKUICarouselSettings[] _aspectRatioCarouselSettings = [];

    public bool HasRotationAngles => _itemTileVariations.Length > 0;
    public bool HasCustomSettings => _aspectRatioCarouselSettings.Length > 0;

    protected override void OnFieldsRestored()
    {
        UnloadingThreshold = Math.Max(LoadingThreshold, UnloadingThreshold);
        _startItemTileVariationIndex = Math.Clamp(_startItemTileVariationIndex, 0, Math.Max(0, _itemTileVariations.Length - 1));
    }

    /// <param name="index">Of the card in its tray.</param>
    public Vector3 GetRotationAngle(int index) => HasRotationAngles ? _itemTileVariations[(index + _startItemTileVariationIndex) % _itemTileVariations.Length].RotationAngle : Vector3.Zero;

    /// <summary>Null: as it was laid out.</summary>
    public AspectRatioKUICarouselSettings? GetAspectRatioCarouselSettings() =>
        AspectRatioKUICarouselSettings.GetAspectRatio() is var ratio && ratio == AspectRatios.None ? null : Array.Find(_aspectRatioCarouselSettings, settings => settings.Ratio == ratio);
}

/// <summary>Cards of felt and paper never lie quite straight.</summary>
[Known]
public sealed class TileSettings
{
    /// <summary>Degrees.</summary>
    [Authored] public Vector3 RotationAngle { get; private set; }
}

public enum AspectRatios { Ratio_4_to_3 = 0, Ratio_16_to_9 = 1, Ratio_19_5_to_9 = 2, None = 3 }

/// <summary>How large cards are on a screen of one shape.</summary>
[Known]
public sealed class AspectRatioKUICarouselSettings
{
    private static readonly (AspectRatios Ratio, float Width)[] _aspectRatios = [(AspectRatios.Ratio_4_to_3, 4 / 3f), (AspectRatios.Ratio_16_to_9, 16 / 9f), (AspectRatios.Ratio_19_5_to_9, 19.5f / 9)];

    [Authored] public AspectRatios Ratio { get; private set; }
    [Authored] public float TileSpacing { get; private set; }
    [Authored] public Vector2 BaseVisualSize { get; private set; }
    [Authored] public Vector3 ItemImagePosition { get; private set; }
    [Authored] public Vector2 ItemVisualSize { get; private set; }

    /// <summary>The nearest to the shape of the screen.</summary>
    public static AspectRatios GetAspectRatio() =>
        CameraManager.IsInstanceNull || CameraManager.Instance.GUICamera is not { } camera ? AspectRatios.None : _aspectRatios.MinBy(known => Math.Abs(known.Width - camera.Aspect)).Ratio;
}
