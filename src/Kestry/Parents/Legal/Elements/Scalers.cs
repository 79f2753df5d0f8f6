using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;

namespace Kestry.Legal;

/// <summary>Increases the height of the object's rectangle if the screen is in portrait orientation.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AspectRatioHeightScaler : Component
{
    protected override void OnWake()
    {
        if (Transform is LayoutRect rect && OrientationSpecificScaler.IsEqualToScreenOrientation(Orientation.Portrait))
            rect.SizeDelta = new(0, rect.SizeDelta.Y / ScreenUtility.Aspect);
    }
}

/// <summary>Sets the height of the object's rectangle to a fraction of another rectangle's height.</summary>
public sealed class RelativeHeightScaler : Component
{
    [Authored] private LayoutRect? _container = null;
    [Authored] private float _share = 1;

    protected override void OnRectChanged()
    {
        if (_container != null && Transform is LayoutRect rect)
            rect.SizeDelta = rect.SizeDelta with { Y = _container.SizeDelta.Y * _share };
    }
}

/// <summary>Makes the rectangle as high as its parent.</summary>
public sealed class UIScaleToParent : Component
{
    protected override void OnRectChanged()
    {
        if (Transform is LayoutRect { ParentRect: { } parent } rect)
            rect.SizeDelta = rect.SizeDelta with { Y = parent.SizeDelta.Y };
    }
}

/// <summary>Draws a line under a text, slightly longer than the text itself.</summary>
public sealed class UnderlineResizer : Component
{
    private const float Overhang = 1.15f;

    [Authored] private KUIText? _text = null;
    [Authored] private LineRenderer? _underline = null;

    protected override void OnRectChanged()
    {
        if (_text == null || _underline == null) return;
        float half = MathF.Min(_text.Rect.Size.X, _text.SizesAlong(0).Preferred * Overhang) / 2;
        _underline.SetPoints([new(-half, 5, -1), new(half, 5, -1)]);
    }
}

public enum TextOrientationOptions { Landscape, Portrait }

/// <summary>Font sizes for one language and screen orientation.</summary>
[Known]
public sealed class TextOverrideData
{
    [Authored] public int FontSize, MinTextSize, MaxTextSize;
    [Authored] public TextOrientationOptions Orientation;
    [Authored] public string LocaleId = "";
}

/// <summary>Sets the font sizes for the current language, such as smaller ones for languages with long words.</summary>
public sealed class AdjustTextBasedOnLocale : Component
{
    [Authored] private KUIText? _text = null;
    [Authored] private TextOverrideData[] _overrides = [];

    protected override void OnWake()
    {
        if (_text == null || CoreServices.Get<ILocalizationService>()?.Locale is not { } locale) return;
        bool isPortrait = OrientationSpecificScaler.IsEqualToScreenOrientation(Orientation.Portrait);
        var orientation = isPortrait ? TextOrientationOptions.Portrait : TextOrientationOptions.Landscape;
        var found = _overrides.FirstOrDefault(data => data.LocaleId == locale.ID && data.Orientation == orientation);
        if (found is null) return;
        _text.Size = found.FontSize;
        _text.MinSize = found.MinTextSize;
        _text.MaxSize = found.MaxTextSize;
    }
}
