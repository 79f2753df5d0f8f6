namespace Kestry.Vellox.Stages;

[Known]
public sealed class FriendPicture
{
    /// <summary>The friend's id.</summary>
    [Authored] public string Name { get; set; } = "";
    [Authored] public AssetReference? Picture { get; set; }
}

/// <summary>On the way to the next place the child sees the friend who is played.</summary>
public sealed class TravellingFriend : Component
{
    [Authored] private Image? _image = null;
    /// <summary>Who is not among them, or nobody, leaves the image as it is.</summary>
    [Authored] private FriendPicture[] _friends = [];

    private Handle<Sprite>? _picture;

    protected override void OnWake()
    {
        if (Array.Find(_friends, static friend => friend.Name == StageCharacterManager.LastSelectedCharacterId)?.Picture is not { } played) return;
        _picture = Content.Load<Sprite>(played).WhenLoaded(sprite => _image!.Sprite = sprite);
    }

    protected override void OnDestroyed() => _picture?.Release();
}
