using System.Text.RegularExpressions;

namespace Kestry.Sprites.Builder;

/// <summary>An image that is packed into an atlas.</summary>
public sealed class KestrySpriteAtlasBuilderTextureInfo
{
    [Authored] private string _texturePath = "";
    [Authored] private string _name = "";
    [Authored] private KestrySpriteAnchor _anchor = KestrySpriteAnchor.MiddleCenter;
    [Authored] private float _customAnchorX;
    [Authored] private float _customAnchorY;
    [Authored] private bool _overlapVertices;
    [Authored] private bool _isEmpty;

    public KestrySpriteAtlasBuilderTextureInfo() { }
    public KestrySpriteAtlasBuilderTextureInfo(string path) => TexturePath = path;

    public string Name { get => _name; set => _name = value; }
    public KestrySpriteAnchor Anchor { get => _anchor; set => _anchor = value; }
    /// <summary>From 0 (left) to 1 (right). Only used with <see cref="KestrySpriteAnchor.Custom"/>.</summary>
    public float CustomAnchorX { get => _customAnchorX; set => _customAnchorX = value; }
    /// <summary>From 0 (bottom) to 1 (top). Only used with <see cref="KestrySpriteAnchor.Custom"/>.</summary>
    public float CustomAnchorY { get => _customAnchorY; set => _customAnchorY = value; }
    /// <summary>
    /// Only has an effect if <see cref="KestrySpriteAtlasBuildSettings.OverlapVertices"/> is also set.
    /// </summary>
    public bool OverlapVertices { get => _overlapVertices; set => _overlapVertices = value; }
    /// <summary>Has no effect.</summary>
    public bool IsEmpty { get => _isEmpty; set => _isEmpty = value; }

    public string TexturePath
    {
        get => _texturePath;
        set
        {
            _texturePath = value;
            var extension = Path.GetExtension(value);
            _name = extension.Length == 0 ? Path.GetFileName(value) : Path.GetFileName(value).Replace(extension, "");
        }
    }
}

/// <summary>The images of an atlas. Sorting by name puts "icon9" before "icon10".</summary>
public sealed partial class KestrySpriteAtlasBuilderTextureListContainer
{
    [Authored] public List<KestrySpriteAtlasBuilderTextureInfo> TextureInfos = [];

    [GeneratedRegex(@"\d+|\D+")]
    private static partial Regex s_regex { get; }

    public KestrySpriteAtlasBuilderTextureInfo this[int index]
    {
        get => TextureInfos[index];
        set => TextureInfos[index] = value;
    }

    public int Count => TextureInfos.Count;

    public bool Contains(string path) => TextureInfos.Exists(info => info.TexturePath == path);
    public void Add(string path) => TextureInfos.Add(new(path));
    public void AddTextureInfo(KestrySpriteAtlasBuilderTextureInfo info) => TextureInfos.Add(info);
    public void Clear() => TextureInfos.Clear();
    public void RemoveRange(int index, int count) => TextureInfos.RemoveRange(index, count);
    public void RemoveAt(int index) => TextureInfos.RemoveAt(index);
    public int FindIndex(Predicate<KestrySpriteAtlasBuilderTextureInfo> predicate) => TextureInfos.FindIndex(predicate);

    public void Remove(Predicate<KestrySpriteAtlasBuilderTextureInfo> predicate)
    {
        if (FindIndex(predicate) is >= 0 and var index) RemoveAt(index);
    }

    public void SortByName() => TextureInfos.Sort(CompareTextureName);

    public void SetOverlapForAll(bool overlap)
    {
        foreach (var info in TextureInfos) info.OverlapVertices = overlap;
    }

    public static int CompareTextureName(
        KestrySpriteAtlasBuilderTextureInfo? texture1, KestrySpriteAtlasBuilderTextureInfo? texture2)
    {
        bool first = !string.IsNullOrEmpty(texture1?.Name), second = !string.IsNullOrEmpty(texture2?.Name);
        return first && second ? NaturalSort(texture1!.Name, texture2!.Name) : first.CompareTo(second);
    }

    public static int NaturalSort(string string1, string string2)
    {
        MatchCollection runs1 = s_regex.Matches(string1), runs2 = s_regex.Matches(string2);
        int longest = runs1.Concat(runs2).Select(run => run.Length).DefaultIfEmpty().Max();
        string natural1 = GetNaturalString(runs1, longest), natural2 = GetNaturalString(runs2, longest);
        return string.Compare(natural1, natural2, StringComparison.CurrentCulture);
    }

    /// <param name="length">The number of digits to which each number is padded.</param>
    public static string GetNaturalString(MatchCollection matches, int length)
    {
        return string.Concat(matches.Select(match => Pad(match.Value)));

        string Pad(string run) => int.TryParse(run, out int number) ? number.ToString("D" + length) : run;
    }
}
