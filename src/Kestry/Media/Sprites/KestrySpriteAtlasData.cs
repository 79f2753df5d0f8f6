namespace Kestry.Sprites;

/// <summary>
/// A sprite atlas. It contains the sprites in several resolutions, from the largest to the smallest. The smallest is
/// the default.
/// </summary>
public class KestrySpriteAtlasData : Component, IFromBundle
{
    public const int InvalidResolutionIndex = -1;

    [Authored] private List<AtlasDataResolution> _resolutions = [];
    [Authored] private List<string> _sprites = [];
    [Authored] private string _atlasName = "";
    [Authored] private string _createdVersion = "";
    [Authored] private string _generatedVersion = "";
    [Authored] private List<LegacySpriteData> _spriteDataList = [];
    private int _currentResolutionIndex = InvalidResolutionIndex;

    public string AtlasName => _atlasName;
    public int SpriteCount => _sprites.Count;
    /// <summary>The asset bundle from which the atlas and its materials were loaded, if any.</summary>
    [Authored] public Bundle? SourceBundle { get; set; }
    public string CreatedVersion => _createdVersion;
    public string GeneratedVersion => _generatedVersion;
    public List<AtlasDataResolution> Resolutions => _resolutions;
    public List<string> Sprites => _sprites;
    public List<LegacySpriteData> LegacySpriteDataList => _spriteDataList;
    public List<SpriteData> SpriteDataList => GetCurrentResolutionSpriteDatas();

    public SpriteData GetSpriteDataByIndex(int index) =>
        _resolutions.Count == 0 ? new() : GetSpriteDataByIndex(_resolutions[^1], index);
    public SpriteData GetSpriteDataByIndex(AtlasDataResolution resolution, int index) =>
        resolution.SpriteDataList[_sprites[index]];

    public virtual SpriteData GetCurrentResolutionSpriteDataByIndex(int index)
    {
        if (_resolutions.Count == 0) return new();
        if (_currentResolutionIndex == InvalidResolutionIndex) _currentResolutionIndex = GetCurrentResolutionIndex();
        return GetSpriteDataByIndex(_resolutions[_currentResolutionIndex], index);
    }

    public virtual List<SpriteData> GetCurrentResolutionSpriteDatas() =>
        _resolutions.Count == 0 ? [] : _resolutions[GetCurrentResolutionIndex()].SpriteDataList.Values;

    public virtual int GetCurrentResolutionIndex()
    {
        int index = _resolutions.Count - 1;
        while (index > 0 && _resolutions[index - 1].Scale <= KestrySprite.ScreenScale) index--;
        return index;
    }
}
