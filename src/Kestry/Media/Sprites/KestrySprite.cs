namespace Kestry.Sprites;

/// <summary>Shows a picture in the world by its name, on the renderer beside it.</summary>
public class KestrySprite : Component
{
    [Authored] private string _currentSprite = "";

    public string CurrentSprite
    {
        get => _currentSprite;
        set
        {
            _currentSprite = value;
            if (Get<SpriteRenderer>() is { } renderer && value.Length > 0) renderer.Sprite = Resources.Load<Sprite>(value);
        }
    }

    protected override void OnWake() => CurrentSprite = _currentSprite;

    public virtual void SwitchSprite(string name) => CurrentSprite = name;
}
