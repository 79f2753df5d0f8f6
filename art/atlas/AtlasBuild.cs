using Kestry.Sprites;
using Kestry.Sprites.Builder;

namespace Atlas;

/// <summary>The result for one resolution of an atlas.</summary>
/// <remarks>Until the pages are saved, the material of a sprite is the index of its page.</remarks>
public sealed record BuiltResolution(AtlasBuilderResolution Source, List<Texture> Pages, List<SpriteData> Sprites);

/// <summary>Packs images into the pages of an atlas, according to the settings of its builder.</summary>
public sealed class AtlasBuild(KestrySpriteAtlasBuilder builder, Func<string, Texture> readImage)
{
    private const int DefaultGap = 2;

    /// <summary>A part of an image that is packed as a whole.</summary>
    /// <remarks>Identical parts of several sprites share one piece.</remarks>
    private sealed class Piece(Texture image, Area area)
    {
        public Texture Image => image;
        public Area Area => area;
        public int Page { get; set; }
        public Area PageArea { get; set; }
    }

    private sealed record SlicedImage(
        KestrySpriteAtlasBuilderTextureInfo Info, Texture Image, List<(Area From, Piece Piece)> Parts);

    private KestrySpriteAtlasBuildSettings Settings => builder.Settings;
    private int Gap => Math.Max(DefaultGap, Settings.UsePvrtcExtraPadding ? Settings.PvrtcExtraPadding : 0);

    public List<BuiltResolution> Run()
    {
        var resolutions = builder.Resolutions.Where(resolution => resolution.IsEnabled).Order().ToArray();
        var result = new List<BuiltResolution>();
        foreach (var resolution in resolutions)
            result.Add(Build(resolution, resolution.Scale / resolutions[0].Scale));
        if (resolutions.SelectMany(static resolution => resolution.Atlases).FirstOrDefault() is { } first)
        {
            builder.FinalAtlasWidth = first.Width;
            builder.FinalAtlasHeight = first.Height;
            builder.FinalAtlasWastage = first.Wastage;
        }
        return result;
    }

    private BuiltResolution Build(AtlasBuilderResolution resolution, float scale)
    {
        var result = new BuiltResolution(resolution, [], []);
        var groups = Settings.UseSpriteGroups ? builder.TextureGroupInfoContainers : [builder.TextureInfoContainer];
        foreach (var group in groups)
        {
            var pieces = new List<Piece>();
            var slicedImages = group.TextureInfos.Select(info => Slice(info, resolution, scale, pieces)).ToArray();
            var pages = Pack(pieces, resolution);
            var textures = pages.Select(page => new Texture(page.Width, page.Height)).ToArray();
            foreach (var piece in pieces) Copy(piece, textures[piece.Page]);
            foreach (var slicedImage in slicedImages)
                result.Sprites.Add(CreateSprite(slicedImage, resolution.Scale, textures, result.Pages.Count));
            for (int i = 0; i < pages.Count; i++)
            {
                var page = pages[i];
                var ownPieces = pieces.Where(piece => piece.Page == i);
                int usedPixels = ownPieces.Sum(static piece => piece.Area.Width * piece.Area.Height);
                float wastage = 100 - 100f * usedPixels / (page.Width * page.Height);
                resolution.Atlases.Add(new(wastage, page.Width, page.Height));
                if (Settings.FixBilinearFiltering) Pixels.BleedColors(textures[i], Settings.BilinearFilteringPassCount);
                bool isReduced = Settings.AtlasCompression == KestrySpriteTextureCompression.Reduced16Bit;
                if (isReduced) Pixels.ReduceColors(textures[i], Settings.UseDithering);
            }
            result.Pages.AddRange(textures);
        }
        return result;
    }

    // ---- Slicing ----

    private SlicedImage Slice(
        KestrySpriteAtlasBuilderTextureInfo info, AtlasBuilderResolution resolution, float scale, List<Piece> pieces)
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
                var identical = Settings.DetectIdentical ? FindIdentical(pieces, image, area) : null;
                if (identical is null) pieces.Add(identical = new(image, area));
                slicedImage.Parts.Add((area, identical));
            }
        return slicedImage;
    }

    private Piece? FindIdentical(List<Piece> pieces, Texture image, Area area)
    {
        float color = Settings.ColorTolerance, alpha = Settings.AlphaTolerance;
        return pieces.Find(piece => Pixels.AreSimilar(piece.Image, piece.Area, image, area, color, alpha));
    }

    // ---- Packing ----

    private List<Page> Pack(List<Piece> pieces, AtlasBuilderResolution resolution)
    {
        List<Page>? best = null;
        var pageAreas = new (int, Area)[pieces.Count];
        foreach (var algorithm in Enum.GetValues<KestrySpritePackingAlgorithm>())
        {
            if (!Settings.PackAlgorithms.HasFlag(algorithm)) continue;
            var pages = Pack(pieces, resolution, algorithm);
            if (best is not null && Size(pages) >= Size(best)) continue;
            best = pages;
            for (int i = 0; i < pageAreas.Length; i++) pageAreas[i] = (pieces[i].Page, pieces[i].PageArea);
        }
        for (int i = 0; i < pageAreas.Length; i++) (pieces[i].Page, pieces[i].PageArea) = pageAreas[i];
        return best ?? throw new InvalidDataException("The settings contain no packing algorithm.");

        static long Size(List<Page> pages) => pages.Sum(page => (long)page.Width * page.Height);
    }

    private List<Page> Pack(
        List<Piece> pieces, AtlasBuilderResolution resolution, KestrySpritePackingAlgorithm algorithm)
    {
        var pages = new List<Page>();
        var remaining = pieces
            .OrderByDescending(static piece => Math.Max(piece.Area.Width, piece.Area.Height))
            .ThenByDescending(static piece => piece.Area.Width * piece.Area.Height)
            .ToList();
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
                {
                    if (page.Place(piece.Area.Width, piece.Area.Height, algorithm) is { } pageArea)
                    {
                        piece.Page = pages.Count;
                        piece.PageArea = pageArea;
                    }
                    else rejected.Add(piece);
                }
            }
            while (rejected.Count > 0 && (width < resolution.MaxAtlasSize || height < resolution.MaxAtlasSize));
            if (rejected.Count == remaining.Count)
            {
                var area = rejected[0].Area;
                throw new InvalidDataException($"An image of {area.Width} x {area.Height} pixels does not fit on a page of {resolution.MaxAtlasSize} pixels. Use dicing, or allow larger pages.");
            }
            if (rejected.Count > 0 && !Settings.CanCreateMultipleAtlases)
                throw new InvalidDataException($"The images for {resolution} do not fit on one page of {resolution.MaxAtlasSize} pixels. Allow larger pages, or several of them.");
            pages.Add(page);
            remaining = rejected;
        }
        return pages;
    }

    /// <summary>Copies a piece to its page, together with the pixels around it.</summary>
    /// <remarks>Without these pixels, seams would be visible between the pieces of an image.</remarks>
    private static void Copy(Piece piece, Texture page)
    {
        var (image, area, pageArea) = (piece.Image, piece.Area, piece.PageArea);
        for (int y = Math.Max(-1, -area.Y); y < Math.Min(area.Height + 1, image.Height - area.Y); y++)
            for (int x = Math.Max(-1, -area.X); x < Math.Min(area.Width + 1, image.Width - area.X); x++)
            {
                int from = (area.Y + y) * image.Width + area.X + x;
                int to = (pageArea.Y + y) * page.Width + pageArea.X + x;
                page.Pixels[to] = image.Pixels[from];
            }
    }

    // ---- Sprites ----

    private SpriteData CreateSprite(SlicedImage slicedImage, float resolutionScale, Texture[] pages, int firstPage)
    {
        // A sprite has only one material, so all its parts must be on the same page.
        int page = slicedImage.Parts[0].Piece.Page;
        if (slicedImage.Parts.Exists(part => part.Piece.Page != page))
            throw new InvalidDataException($"The parts of \"{slicedImage.Info.Name}\" do not fit on a single page. Allow larger pages.");
        var anchor = AnchorOf(slicedImage.Info) * new Vector2(slicedImage.Image.Width, slicedImage.Image.Height);
        int longSide = Math.Max(slicedImage.Image.Width, slicedImage.Image.Height);
        float unitsPerPixel = (Settings.NormalizeVertices ? 1f / longSide : 1 / resolutionScale) * Settings.ScaleFactor;
        bool overlaps = Settings.OverlapVertices && slicedImage.Info.OverlapVertices && slicedImage.Parts.Count > 1;
        float overlap = overlaps ? 0.5f : 0;
        var pageSize = new Vector2(pages[page].Width, pages[page].Height);
        var (vertices, uvs, indices) = (new List<Vector3>(), new List<Vector2>(), new List<int>());
        foreach (var (from, piece) in slicedImage.Parts)
        {
            foreach (int corner in (ReadOnlySpan<int>)[0, 3, 1, 2, 3, 0]) indices.Add(vertices.Count + corner);
            foreach (var (right, up) in (ReadOnlySpan<(int, int)>)[(0, 0), (1, 0), (0, 1), (1, 1)])
            {
                var offset = new Vector2(right * 2 - 1, up * 2 - 1) * overlap;
                vertices.Add(new((CornerOf(from, right, up) + offset - anchor) * unitsPerPixel, 0));
                uvs.Add((CornerOf(piece.PageArea, right, up) + offset) / pageSize);
            }
        }
        return new()
        {
            Name = slicedImage.Info.Name,
            Vertices = [.. vertices],
            Uvs = [.. uvs],
            Indices = [.. indices],
            Material = $"{firstPage + page}",
            Anchor = slicedImage.Info.Anchor
        };

        static Vector2 CornerOf(Area area, int right, int up) =>
            new(area.X + right * area.Width, area.Y + up * area.Height);
    }

    private static Vector2 AnchorOf(KestrySpriteAtlasBuilderTextureInfo info)
    {
        if (info.Anchor == KestrySpriteAnchor.Custom) return new(info.CustomAnchorX, info.CustomAnchorY);
        return new((int)info.Anchor % 3 / 2f, 1 - (int)info.Anchor / 3 / 2f);
    }
}
