using Kestry.States;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>The state of a tray: shown, hidden, or sliding in or out.</summary>
public abstract class CarouselState(string name, KUICarousel carousel, StateMachine carouselStateMachine) : State(name)
{
    protected KUICarousel Carousel => carousel;

    public sealed override void Enter()
    {
        base.Enter();
        if (carousel != null) Begin();
    }

    protected abstract void Begin();
    protected void ChangeState(string state) => carouselStateMachine.SetState(state);
}

public sealed class ShownState(KUICarousel carousel, StateMachine machine)
    : CarouselState(nameof(ShownState), carousel, machine)
{
    protected override void Begin()
    {
        Carousel.SetTouchesActive(true);
        if (Carousel.Panel is { } panel) panel.Show(null, snap: true);
        else Carousel.CarouselRect.Object.SetActive(true);
    }
}

/// <summary>The tray slides in. It accepts no touches yet.</summary>
public sealed class ShowingState(KUICarousel carousel, StateMachine machine)
    : CarouselState(nameof(ShowingState), carousel, machine)
{
    protected override void Begin()
    {
        if (Carousel.Panel is { } panel) panel.Show(() => ChangeState(nameof(ShownState)), snap: false);
        else ChangeState(nameof(ShownState));
    }
}

public sealed class HiddenState(KUICarousel carousel, StateMachine machine)
    : CarouselState(nameof(HiddenState), carousel, machine)
{
    protected override void Begin()
    {
        Carousel.ItemManager.UnloadAllVisuals();
        Carousel.SetTouchesActive(false);
        if (Carousel.Panel is { } panel) panel.Hide(null, snap: true);
        else Carousel.CarouselRect.Object.SetActive(false);
    }
}

public sealed class HidingState(KUICarousel carousel, StateMachine machine)
    : CarouselState(nameof(HidingState), carousel, machine)
{
    protected override void Begin()
    {
        Carousel.SetTouchesActive(false);
        if (Carousel.Panel is { } panel) panel.Hide(() => ChangeState(nameof(HiddenState)), snap: false);
        else ChangeState(nameof(HiddenState));
    }
}
