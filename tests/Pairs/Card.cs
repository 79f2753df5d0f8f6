using Kestry.UI;

namespace Pairs;

/// <summary>Lies on its face until somebody taps it.</summary>
public sealed class Card : KUIButtonEffect
{
    [Authored] private KUIImage? _face = null;

    public event Action<Card>? Tapped;

    /// <summary>Two cards have the same.</summary>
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
