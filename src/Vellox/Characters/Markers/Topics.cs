namespace Kestry.Vellox.Markers;

/// <summary>Each time it is shown it is about something else.</summary>
public sealed class Topics : Component
{
    [Authored] private Sprite[] _pictures = [];

    protected override void OnEnabled()
    {
        if (_pictures.Length > 0 && Get<SpriteRenderer>() is { } shown) shown.Sprite = Dice.Pick(_pictures);
    }
}
