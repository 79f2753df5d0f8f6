using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>One resolution of an atlas as it was built. A sprite's material is the number of its page.</summary>
public sealed record BuiltResolution(AtlasBuilderResolution Source, List<Texture> Pages, List<SpriteData> Sprites);

/// <summary>Puts pictures onto pages, in the way that the builder's settings ask for.</summary>
public sealed class AtlasBuild(KestrySpriteAtlasBuilder builder, Func<string, Texture> read)
{
    private const int UsualGap = 2;

    /// <summary>What comes onto a page in one piece. Several sprites may show it.</summary>
    private sealed class Piece(Texture picture, Area area)
    {
        public Texture Picture => picture;
        public Area Area => area;
        public int Page { get; set; }
        public Area Place { get; set; }
    }

    private sealed record Cut(KestrySpriteAtlasBuilderTextureInfo Info, Texture Picture, List<(Area From, Piece Piece)> Parts);

    private KestrySpriteAtlasBuildSettings Settings => builder.Settings;
    private int Gap => Math.Max(UsualGap, Settings.UsePvrtcExtraPadding ? Settings.PvrtcExtraPadding : 0);

    public List<BuiltResolution> Run()
    {
        var resolutions = builder.Resolutions.Where(resolution => resolution.IsEnabled).Order().ToArray();
        List<BuiltResolution> built = [.. resolutions.Select(resolution => Build(resolution, resolution.Scale / resolutions[0].Scale))];
        if (resolutions.SelectMany(static resolution => resolution.Atlases).FirstOrDefault() is { } first)
            (builder.FinalAtlasWidth, builder.FinalAtlasHeight, builder.FinalAtlasWastage) = (first.Width, first.Height, first.Wastage);
        return built;
    }

    private BuiltResolution Build(AtlasBuilderResolution resolution, float shrink)
    {
        var built = new BuiltResolution(resolution, [], []);
        foreach (var group in Settings.UseSpriteGroups ? builder.TextureGroupInfoContainers : [builder.TextureInfoContainer])
        {
            var pieces = new List<Piece>();
            var cuts = group.TextureInfos.Select(info => CutUp(info, resolution, shrink, pieces)).ToArray();
            var pages = Pack(pieces, resolution);
            var pictures = pages.Select(page => new Texture(page.Width, page.Height)).ToArray();
            foreach (var piece in pieces) Copy(piece, pictures[piece.Page]);
            built.Sprites.AddRange(cuts.Select(cut => Describe(cut, resolution.Scale, pictures, built.Pages.Count)));
            for (int i = 0; i < pages.Count; i++)
            {
                int used = pieces.Where(piece => piece.Page == i).Sum(piece => piece.Area.Width * piece.Area.Height);
                resolution.Atlases.Add(new(100 - 100f * used / (pages[i].Width * pages[i].Height), pages[i].Width, pages[i].Height));
                if (Settings.FixBilinearFiltering) Pixels.RunOn(pictures[i], Settings.BilinearFilteringPassCount);
                if (Settings.AtlasCompression == KestrySpriteTextureCompression.Reduced16Bit) Pixels.Reduce(pictures[i], Settings.UseDithering);
            }
            built.Pages.AddRange(pictures);
        }
        return built;
    }

    // ---- Cut ----

    private Cut CutUp(KestrySpriteAtlasBuilderTextureInfo info, AtlasBuilderResolution resolution, float shrink, List<Piece> pieces)
    {
        var picture = read(info.TexturePath);
        if (Settings.UseDiscardColor) Pixels.Discard(picture, Settings.DiscardColor, Settings.DiscardColorTolerance);
        picture = Pixels.Scaled(picture, shrink);
        var whole = new Area(0, 0, picture.Width, picture.Height);
        if (Settings.DiscardPaddedTransparency) whole = Pixels.Seen(picture, whole);
        var cut = new Cut(info, picture, []);
        int size = Settings.UseDicing ? resolution.DicingSize : Math.Max(whole.Width, whole.Height);
        for (int y = whole.Y; y < whole.Top; y += size)
            for (int x = whole.X; x < whole.Right; x += size)
            {
                var area = new Area(x, y, Math.Min(size, whole.Right - x), Math.Min(size, whole.Top - y));
                if (Settings.UseDicing && cut.Parts.Count > 0 && Pixels.IsClear(picture, area)) continue;
                var same = Settings.DetectIdentical
                    ? pieces.Find(piece => Pixels.AreAlike(piece.Picture, piece.Area, picture, area, Settings.ColorTolerance, Settings.AlphaTolerance)) : null;
                if (same is null) pieces.Add(same = new(picture, area));
                cut.Parts.Add((area, same));
            }
        return cut;
    }

    // ---- Pack ----

    private List<Page> Pack(List<Piece> pieces, AtlasBuilderResolution resolution)
    {
        List<Page>? best = null;
        var places = new (int, Area)[pieces.Count];
        foreach (var rule in Enum.GetValues<KestrySpritePackingAlgorithm>())
            if (Settings.PackAlgorithms.HasFlag(rule) && Pack(pieces, resolution, rule) is var pages && (best is null || Size(pages) < Size(best)))
            {
                best = pages;
                for (int i = 0; i < places.Length; i++) places[i] = (pieces[i].Page, pieces[i].Place);
            }
        for (int i = 0; i < places.Length; i++) (pieces[i].Page, pieces[i].Place) = places[i];
        return best ?? throw new InvalidDataException("the settings name no way to pack");

        static long Size(List<Page> pages) => pages.Sum(page => (long)page.Width * page.Height);
    }

    private List<Page> Pack(List<Piece> pieces, AtlasBuilderResolution resolution, KestrySpritePackingAlgorithm rule)
    {
        var pages = new List<Page>();
        var left = pieces.OrderByDescending(piece => Math.Max(piece.Area.Width, piece.Area.Height)).ThenByDescending(piece => piece.Area.Width * piece.Area.Height).ToList();
        while (left.Count > 0)
        {
            Page page;
            List<Piece> rest;
            int width = 32, height = 32;
            do
            {
                if (width > height) height *= 2;
                else width *= 2;
                (width, height) = (Math.Min(width, resolution.MaxAtlasSize), Math.Min(height, resolution.MaxAtlasSize));
                page = new(width, height, Gap);
                rest = [];
                foreach (var piece in left)
                    if (page.Place(piece.Area.Width, piece.Area.Height, rule) is { } place) (piece.Page, piece.Place) = (pages.Count, place);
                    else rest.Add(piece);
            }
            while (rest.Count > 0 && (width < resolution.MaxAtlasSize || height < resolution.MaxAtlasSize));
            if (rest.Count == left.Count) throw new InvalidDataException($"a picture of {rest[0].Area.Width} x {rest[0].Area.Height} fits on no page of {resolution.MaxAtlasSize}; cut it up, or allow larger pages");
            if (rest.Count > 0 && !Settings.CanCreateMultipleAtlases) throw new InvalidDataException($"the pictures {resolution} do not fit on one page of {resolution.MaxAtlasSize}");
            pages.Add(page);
            left = rest;
        }
        return pages;
    }

    /// <summary>With the pixels right around it, so that parts of a picture that was cut up join without a seam.</summary>
    private static void Copy(Piece piece, Texture page)
    {
        var (from, area, place) = (piece.Picture, piece.Area, piece.Place);
        for (int y = Math.Max(-1, -area.Y); y < Math.Min(area.Height + 1, from.Height - area.Y); y++)
            for (int x = Math.Max(-1, -area.X); x < Math.Min(area.Width + 1, from.Width - area.X); x++)
                page.Pixels[(place.Y + y) * page.Width + place.X + x] = from.Pixels[(area.Y + y) * from.Width + area.X + x];
    }

    // ---- Describe ----

    private SpriteData Describe(Cut cut, float scale, Texture[] pages, int firstPage)
    {
        // A sprite has one material, so all its parts must lie on one page.
        int page = cut.Parts[0].Piece.Page;
        if (cut.Parts.Exists(part => part.Piece.Page != page)) throw new InvalidDataException($"the parts of \"{cut.Info.Name}\" fit on no single page; allow larger ones");
        var anchor = AnchorOf(cut.Info) * new Vector2(cut.Picture.Width, cut.Picture.Height);
        float unit = (Settings.NormalizeVertices ? 1f / Math.Max(cut.Picture.Width, cut.Picture.Height) : 1 / scale) * Settings.ScaleFactor;
        float over = Settings.OverlapVertices && cut.Info.OverlapVertices && cut.Parts.Count > 1 ? 0.5f : 0;
        var (vertices, uvs, indices) = (new List<Vector3>(), new List<Vector2>(), new List<int>());
        foreach (var (from, piece) in cut.Parts)
        {
            foreach (int corner in (ReadOnlySpan<int>)[0, 3, 1, 2, 3, 0]) indices.Add(vertices.Count + corner);
            foreach (var (right, up) in (ReadOnlySpan<(int, int)>)[(0, 0), (1, 0), (0, 1), (1, 1)])
            {
                var beyond = new Vector2(right * 2 - 1, up * 2 - 1) * over;
                vertices.Add(new((new Vector2(from.X + right * from.Width, from.Y + up * from.Height) + beyond - anchor) * unit, 0));
                uvs.Add((new Vector2(piece.Place.X + right * piece.Place.Width, piece.Place.Y + up * piece.Place.Height) + beyond) / new Vector2(pages[page].Width, pages[page].Height));
            }
        }
        return new() { Name = cut.Info.Name, Vertices = [.. vertices], Uvs = [.. uvs], Indices = [.. indices], Material = $"{firstPage + page}", Anchor = cut.Info.Anchor };
    }

    private static Vector2 AnchorOf(KestrySpriteAtlasBuilderTextureInfo info) => info.Anchor == KestrySpriteAnchor.Custom
        ? new(info.CustomAnchorX, info.CustomAnchorY) : new((int)info.Anchor % 3 / 2f, 1 - (int)info.Anchor / 3 / 2f);
}
