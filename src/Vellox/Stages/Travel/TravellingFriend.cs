namespace Kestry.Vellox.Stages;

[Known]
public sealed class FriendPicture
{
    /// <summary>ID of the character.</summary>
    [Authored] public string Name { get; set; } = "";
    [Authored] public AssetReference? Picture { get; set; }
}

/// <summary>Shows the active character on the loading screen between two stages.</summary>
public sealed class TravellingFriend : Component
{
    [Authored] private Image? _image = null;
    /// <summary>One image for each character.</summary>
    /// <remarks>If there is none for the active character, the default image stays.</remarks>
    [Authored] private FriendPicture[] _friends = [];

    private Handle<Sprite>? _picture;

    protected override void OnWake()
    {
        var id = StageCharacterManager.LastSelectedCharacterId;
        if (Array.Find(_friends, friend => friend.Name == id)?.Picture is not { } played) return;
        _picture = Content.Load<Sprite>(played).WhenLoaded(sprite => _image!.Sprite = sprite);
    }

    protected override void OnDestroyed() => _picture?.Release();
}
