namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>Loads one lost thing and its picture.</summary>
public sealed class TreasureHuntDataLoader
{
    private readonly Handle<SceneObject> _itemHandle;
    private readonly Handle<Texture>? _itemIconHandle;
    private bool _isItemLoaded, _isIconLoaded;

    /// <summary>Also when something is missing.</summary>
    public event Action<TreasureHuntDataLoader>? AssetsLoaded;

    public TreasureHuntDataLoader(TreasureHuntItemData data, Transform? parent)
    {
        IntroVoiceover = data.ItemIntroVoiceOver == null ? "" : data.ItemIntroVoiceOver.ResourceName;
        _isIconLoaded = data.ItemIconTexture is not { KeyIsValid: true };
        if (!_isIconLoaded)
        {
            _itemIconHandle = Content.Load<Texture>(data.ItemIconTexture!);
            _itemIconHandle.Completed += OnIconLoaded;
        }
        _itemHandle = data.ItemReference!.Instantiate(parent);
        _itemHandle.WhenDone<TreasureItemController>(OnItemLoaded);
    }

    public string IntroVoiceover { get; }
    public TreasureItemController? Item { get; private set; }
    public Texture? Icon { get; private set; }

    private void OnItemLoaded(TreasureItemController? item)
    {
        Item = item;
        if (item != null) item.Transform.LocalPosition = new(0, -10, 0);            // out of sight
        _isItemLoaded = true;
        CheckAssetsLoaded();
    }

    private void OnIconLoaded(Handle<Texture> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        Icon = handle.Result;
        _isIconLoaded = true;
        CheckAssetsLoaded();
    }

    private void CheckAssetsLoaded()
    {
        if (_isItemLoaded && _isIconLoaded) AssetsLoaded?.Invoke(this);
    }

    public void Cleanup()
    {
        _itemHandle.Release();
        _itemIconHandle?.Release();
    }
}
