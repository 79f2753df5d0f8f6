using Kestry.UI;

namespace Pairs;

/// <summary>A card that shows its back until the player taps it.</summary>
public sealed class Card : KUIButtonEffect
{
    [Authored] private KUIImage? _face = null;

    public event Action<Card>? Tapped;

    /// <summary>Identifies the picture. Each picture is on two cards.</summary>
    public char Picture { get; private set; }

    public bool IsUp
    {
        get => _face!.Object.ActiveSelf;
        set => _face!.Object.SetActive(value);
    }

    public void Lay(char picture, Sprite sprite, bool isUp)
    {
        (Picture, _face!.Sprite) = (picture, sprite);
        IsUp = isUp;
    }

    protected override void OnButtonReleased(IKUIButton button) => Guard.Raise(Tapped, this);
}
