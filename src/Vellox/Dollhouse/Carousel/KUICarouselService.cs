namespace Kestry.Vellox.UI.Carousel;

/// <summary>A scrolling tray from which the player takes items, such as furniture.</summary>
public interface ICarousel
{
    string Id { get; }
    /// <param name="snap">True to show the tray immediately, without a slide animation.</param>
    void Show(bool snap);
    void Hide(bool snap);
}

/// <summary>Gives access to all loaded trays.</summary>
public interface ICarouselService
{
    /// <summary>Returns the tray with this ID, or null.</summary>
    /// <remarks>If there are several, the one that was registered first.</remarks>
    ICarousel? GetCarousel(string id);
    void HideAllCarousels(bool snap);
    void RegisterCarousel(ICarousel carousel);
    void UnregisterCarousel(ICarousel carousel);
}

public sealed class KUICarouselService : ICarouselService
{
    private readonly List<ICarousel> _carousels = [];

    public ICarousel? GetCarousel(string id) => _carousels.Find(carousel => carousel.Id == id);

    public void HideAllCarousels(bool snap)
    {
        foreach (var carousel in _carousels.ToArray())
            if (!EngineObject.IsMissing(carousel)) carousel.Hide(snap);
    }

    public void RegisterCarousel(ICarousel carousel)
    {
        if (!_carousels.Contains(carousel)) _carousels.Add(carousel);
    }

    public void UnregisterCarousel(ICarousel carousel) => _carousels.Remove(carousel);
}
