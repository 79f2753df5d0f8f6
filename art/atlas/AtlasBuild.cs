using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>The result for one resolution of an atlas. Until the pages are saved, the material of a sprite is the index of its page.</summary>
public sealed record BuiltResolution(AtlasBuilderResolution Source, List<Texture> Pages, List<SpriteData> Sprites);

/// <summary>Packs images into the pages of an atlas, according to the settings of its builder.</summary>
public sealed class AtlasBuild(KestrySpriteAtlasBuilder builder, Func<string, Texture> readImage)
{
    private const int DefaultGap = 2;

    /// <summary>A part of an image that is packed as a whole. Identical parts of several sprites share one piece.</summary>
    private sealed class Piece(Texture image, Area area)
    {
        public Texture Image => image;
        public Area Area => area;
        public int Page { get; set; }
        public Area PageArea { get; set; }
    }

    private sealed record SlicedImage(KestrySpriteAtlasBuilderTextureInfo Info, Texture Image, List<(Area From, Piece Piece)> Parts);

    private KestrySpriteAtlasBuildSettings Settings => builder.Settings;
    private int Gap => Math.Max(DefaultGap, Settings.UsePvrtcExtraPadding ? Settings.PvrtcExtraPadding : 0);

    public List<BuiltResolution> Run()
    {
        var resolutions = builder.Resolutions.Where(resolution => resolution.IsEnabled).Order().ToArray();
        List<BuiltResolution> result = [.. resolutions.Select(resolution => Build(resolution, resolution.Scale / resolutions[0].Scale))];
        if (resolutions.SelectMany(static resolution => resolution.Atlases).FirstOrDefault() is { } first)
            (builder.FinalAtlasWidth, builder.FinalAtlasHeight, builder.FinalAtlasWastage) = (first.Width, first.Height, first.Wastage);
        return result;
    }

    private BuiltResolution Build(AtlasBuilderResolution resolution, float scale)
    {
        var result = new BuiltResolution(resolution, [], []);
        foreach (var group in Settings.UseSpriteGroups ? builder.TextureGroupInfoContainers : [builder.TextureInfoContainer])
        {
            var pieces = new List<Piece>();
            var slicedImages = group.TextureInfos.Select(info => Slice(info, resolution, scale, pieces)).ToArray();
            var pages = Pack(pieces, resolution);
            var textures = pages.Select(page => new Texture(page.Width, page.Height)).ToArray();
            foreach (var piece in pieces) Copy(piece, textures[piece.Page]);
            result.Sprites.AddRange(slicedImages.Select(slicedImage => CreateSprite(slicedImage, resolution.Scale, textures, result.Pages.Count)));
            for (int i = 0; i < pages.Count; i++)
            {
                int usedPixels = pieces.Where(piece => piece.Page == i).Sum(piece => piece.Area.Width * piece.Area.Height);
                resolution.Atlases.Add(new(100 - 100f * usedPixels / (pages[i].Width * pages[i].Height), pages[i].Width, pages[i].Height));
                if (Settings.FixBilinearFiltering) Pixels.BleedColors(textures[i], Settings.BilinearFilteringPassCount);
                if (Settings.AtlasCompression == KestrySpriteTextureCompression.Reduced16Bit) Pixels.ReduceColors(textures[i], Settings.UseDithering);
            }
            result.Pages.AddRange(textures);
        }
        return result;
    }

    // ---- Slicing ----

    private SlicedImage Slice(KestrySpriteAtlasBuilderTextureInfo info, AtlasBuilderResolution resolution, float scale, List<Piece> pieces)
    {
        var image = readImage(info.TexturePath);
        if (Settings.UseDiscardColor) Pixels.Discard(image, Settings.DiscardColor, Settings.DiscardColorTolerance);
        image = Pixels.Scaled(image, scale);
        var visibleArea = new Area(0, 0, image.Width, image.Height);
        if (Settings.DiscardPaddedTransparency) visibleArea = Pixels.VisibleArea(image, visibleArea);
        var slicedImage = new SlicedImage(info, image, []);
        int size = Settings.UseDicing ? resolution.DicingSize : Math.Max(visibleArea.Width, visibleArea.Height);
        for (int y = visibleArea.Y; y < visibleArea.Top; y += size)
            for (int x = visibleArea.X; x < visibleArea.Right; x += size)
            {
                var area = new Area(x, y, Math.Min(size, visibleArea.Right - x), Math.Min(size, visibleArea.Top - y));
                if (Settings.UseDicing && slicedImage.Parts.Count > 0 && Pixels.IsTransparent(image, area)) continue;
                var identical = Settings.DetectIdentical
                    ? pieces.Find(piece => Pixels.AreSimilar(piece.Image, piece.Area, image, area, Settings.ColorTolerance, Settings.AlphaTolerance)) : null;
                if (identical is null) pieces.Add(identical = new(image, area));
                slicedImage.Parts.Add((area, identical));
            }
        return slicedImage;
    }

    // ---- Packing ----

    private List<Page> Pack(List<Piece> pieces, AtlasBuilderResolution resolution)
    {
        List<Page>? best = null;
        var pageAreas = new (int, Area)[pieces.Count];
        foreach (var algorithm in Enum.GetValues<KestrySpritePackingAlgorithm>())
            if (Settings.PackAlgorithms.HasFlag(algorithm) && Pack(pieces, resolution, algorithm) is var pages && (best is null || Size(pages) < Size(best)))
            {
                best = pages;
                for (int i = 0; i < pageAreas.Length; i++) pageAreas[i] = (pieces[i].Page, pieces[i].PageArea);
            }
        for (int i = 0; i < pageAreas.Length; i++) (pieces[i].Page, pieces[i].PageArea) = pageAreas[i];
        return best ?? throw new InvalidDataException("The settings contain no packing algorithm.");

        static long Size(List<Page> pages) => pages.Sum(page => (long)page.Width * page.Height);
    }

    private List<Page> Pack(List<Piece> pieces, AtlasBuilderResolution resolution, KestrySpritePackingAlgorithm algorithm)
    {
        var pages = new List<Page>();
        var remaining = pieces.OrderByDescending(piece => Math.Max(piece.Area.Width, piece.Area.Height)).ThenByDescending(piece => piece.Area.Width * piece.Area.Height).ToList();
        while (remaining.Count > 0)
        {
            Page page;
            List<Piece> rejected;
            int width = 32, height = 32;
            do
            {
                if (width > height) height *= 2;
                else width *= 2;
                (width, height) = (Math.Min(width, resolution.MaxAtlasSize), Math.Min(height, resolution.MaxAtlasSize));
                page = new(width, height, Gap);
                rejected = [];
                foreach (var piece in remaining)
                    if (page.Place(piece.Area.Width, piece.Area.Height, algorithm) is { } pageArea) (piece.Page, piece.PageArea) = (pages.Count, pageArea);
                    else rejected.Add(piece);
            }
            while (rejected.Count > 0 && (width < resolution.MaxAtlasSize || height < resolution.MaxAtlasSize));
            if (rejected.Count == remaining.Count) throw new InvalidDataException($"An image of {rejected[0].Area.Width} x {rejected[0].Area.Height} pixels does not fit on a page of {resolution.MaxAtlasSize} pixels. Use dicing, or allow larger pages.");
            if (rejected.Count > 0 && !Settings.CanCreateMultipleAtlases) throw new InvalidDataException($"The images for {resolution} do not fit on one page of {resolution.MaxAtlasSize} pixels. Allow larger pages, or several of them.");
            pages.Add(page);
            remaining = rejected;
        }
        return pages;
    }

    /// <summary>Copies a piece to its page, together with the pixels around it, so that no seams are visible between the pieces of an image.</summary>
    private static void Copy(Piece piece, Texture page)
    {
        var (image, area, pageArea) = (piece.Image, piece.Area, piece.PageArea);
        for (int y = Math.Max(-1, -area.Y); y < Math.Min(area.Height + 1, image.Height - area.Y); y++)
            for (int x = Math.Max(-1, -area.X); x < Math.Min(area.Width + 1, image.Width - area.X); x++)
                page.Pixels[(pageArea.Y + y) * page.Width + pageArea.X + x] = image.Pixels[(area.Y + y) * image.Width + area.X + x];
    }

    // ---- Sprites ----

    private SpriteData CreateSprite(SlicedImage slicedImage, float resolutionScale, Texture[] pages, int firstPage)
    {
        // A sprite has only one material, so all its parts must be on the same page.
        int page = slicedImage.Parts[0].Piece.Page;
        if (slicedImage.Parts.Exists(part => part.Piece.Page != page)) throw new InvalidDataException($"The parts of \"{slicedImage.Info.Name}\" do not fit on a single page. Allow larger pages.");
        var anchor = AnchorOf(slicedImage.Info) * new Vector2(slicedImage.Image.Width, slicedImage.Image.Height);
        float unitsPerPixel = (Settings.NormalizeVertices ? 1f / Math.Max(slicedImage.Image.Width, slicedImage.Image.Height) : 1 / resolutionScale) * Settings.ScaleFactor;
        float overlap = Settings.OverlapVertices && slicedImage.Info.OverlapVertices && slicedImage.Parts.Count > 1 ? 0.5f : 0;
        var (vertices, uvs, indices) = (new List<Vector3>(), new List<Vector2>(), new List<int>());
        foreach (var (from, piece) in slicedImage.Parts)
        {
            foreach (int corner in (ReadOnlySpan<int>)[0, 3, 1, 2, 3, 0]) indices.Add(vertices.Count + corner);
            foreach (var (right, up) in (ReadOnlySpan<(int, int)>)[(0, 0), (1, 0), (0, 1), (1, 1)])
            {
                var offset = new Vector2(right * 2 - 1, up * 2 - 1) * overlap;
                vertices.Add(new((new Vector2(from.X + right * from.Width, from.Y + up * from.Height) + offset - anchor) * unitsPerPixel, 0));
                uvs.Add((new Vector2(piece.PageArea.X + right * piece.PageArea.Width, piece.PageArea.Y + up * piece.PageArea.Height) + offset) / new Vector2(pages[page].Width, pages[page].Height));
            }
        }
        return new() { Name = slicedImage.Info.Name, Vertices = [.. vertices], Uvs = [.. uvs], Indices = [.. indices], Material = $"{firstPage + page}", Anchor = slicedImage.Info.Anchor };
    }

    private static Vector2 AnchorOf(KestrySpriteAtlasBuilderTextureInfo info) => info.Anchor == KestrySpriteAnchor.Custom
        ? new(info.CustomAnchorX, info.CustomAnchorY) : new((int)info.Anchor % 3 / 2f, 1 - (int)info.Anchor / 3 / 2f);
}
