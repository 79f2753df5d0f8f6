using Kestry.Core;
using Kestry.Sprites;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Vellox.Progression;

/// <summary>Shows the icon of the feature that the items of a gift belong to. The items fly into this icon.</summary>
public sealed class GiftCollectionCharacterUI : Component, IUIElement
{
    public const string ElementID = "GiftCollectionCharacterUI";
    /// <summary>
    /// A track is the feature that the items of a gift are for: here, the flight show, which uses moves, and the
    /// player's room.
    /// </summary>
    public const string MoveTrack = "Move", RoomTrack = "CLLR";

    private const float PunchDuration = 0.6f;
    private const int PunchVibrato = 8;

#pragma warning disable IDE1006 // content files use this name
    [Authored] private KestrySprite? _CharacterImage = null;
#pragma warning restore IDE1006
    [Authored] private UIPanel? _panel = null;

    // These events are never raised. Only ShimmerPrize shows and hides this element, and it does not need them.
    event Action<IHideable>? IHideable.Hidden { add { } remove { } }
    event Action<IShowable>? IShowable.Shown { add { } remove { } }

    public string ID => ElementID;
    public Transform PanelAnchor => _panel != null ? _panel.Transform : Transform;
    public Vector3 HiddenPositionDiff => _panel != null ? _panel.HiddenPositionDiff : default;

    protected override void OnWake() => CoreServices.Get<IUIService>()?.Add(this);
    protected override void OnDestroyed() => CoreServices.Get<IUIService>()?.Remove(this);

    public void Show()
    {
        if (_panel != null) _panel.Show();
    }

    public void Hide()
    {
        if (_panel != null) _panel.Hide();
    }

    /// <param name="type">An icon type from the configuration "ItemPayoffTrayIcons".</param>
    public void SetIconType(string type)
    {
        if (_CharacterImage != null) _CharacterImage.CurrentSprite = GetIconIdFromType(type);
    }

    public static string GetIconIdFromType(string type) => type switch
    {
        RoomTrack => "CL_EditMode_Icon",
        MoveTrack => "FlightShow_Icon",
        "Lantern" => "LanternMaker_Icon",
        "Stylist" => "ManeStylist_Icon",
        _ => ""
    };

    /// <summary>Animates the icon briefly when the items have arrived.</summary>
    public Tween? PunchSprite()
    {
        if (_CharacterImage == null) return null;
        return _CharacterImage.Transform.PunchScale(new(-1.3f), PunchDuration, PunchVibrato, 1);
    }
}
