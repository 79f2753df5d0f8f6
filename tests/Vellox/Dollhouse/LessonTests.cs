using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;
using static Kestry.Vellox.Ftux.IFtuxDollhouseService;

namespace Kestry.Vellox.Tests;

/// <summary>While somebody teaches the child to furnish, the room offers one thing at a time.</summary>
public sealed class LessonTests : IDisposable
{
    private sealed class Lesson : IFtuxDollhouseService
    {
        public List<string> Told { get; } = [];
        public event Action? FtuxComplete;
        public bool IsFtuxCompleted => ActiveFtuxStep == FtuxStep.Complete;
        public FtuxStep ActiveFtuxStep { get; set; }

        public void Initialize() => ActiveFtuxStep = FtuxStep.Welcome;
        public void DefineTrayPositions(Transform trayCenterTransform, Transform trayDragTransform, Transform editButtonTransform, Transform textureTabTransform) => Told.Add(editButtonTransform.Name);
        public void OnDragStarted() => Told.Add("drag");
        public void AddSpawnedFurniture(EditModePropProxy proxy) => Told.Add(proxy.Name);
        public void OnTextureTabOpened() => Told.Add("tab");
        public void OnTexturePainted() => Told.Add("painted");

        public void End()
        {
            ActiveFtuxStep = FtuxStep.Complete;
            FtuxComplete?.Invoke();
        }
    }

    private readonly Play _play = new();
    private readonly Lesson _lesson = new();

    public LessonTests()
    {
        _play.Start();
        CoreServices.Set<IFtuxDollhouseService>(_lesson);
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.Travel("CrystalLumenhall");
        _play.StepFor(1);
    }

    public void Dispose() => _play.Dispose();

    private static bool IsIn(string panel) => Objects.Find(panel)!.Get<KUIPanel>()!.IsShown;
    private static ItemCollection Furniture => CoreServices.Get<IInventoryService>()!.GetCollection("Furniture");
    private static KUICarousel Tray(string collection) => (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel(collection)!;

    private void Pull(string collection, Vector3 to)
    {
        var tile = Tray(collection).Items.First(static item => !item.IsUnearned);
        Tray(collection).CarouselRect.SnapToItem((LayoutRect)tile.Transform, ButtonPosition.Middle);
        _play.Step();
        var from = Play.PointOf(tile.Object);
        _play.Hand.Drag(from, from + new Vector2(0, 60));
        _play.StepFor(0.5f);
        _play.Hand.Move(Camera.Main!.WorldToScreen(to).XY());
        _play.StepFor(0.7f);
        Assert.False(IsIn("Chest"));
        _play.Hand.Lift();
        _play.StepFor(1);
    }

    private void Try(string button)
    {
        _play.Tap(button);
        _play.StepFor(5);
    }

    [Fact]
    public void The_room_opens_step_by_step()
    {
        Assert.Equal((FtuxStep.Welcome, false), (_lesson.ActiveFtuxStep, IsIn("EditBar")));
        Try("EditButton");
        Assert.False(IsIn("EditBar"));

        _lesson.ActiveFtuxStep = FtuxStep.FurnitureTab;
        Try("EditButton");
        Assert.True(IsIn("EditBar"));
        int had = Furniture.Sum(static item => item.Quantity);
        Pull("Furniture", new(0, 0, 3));
        Assert.Equal(had, Furniture.Sum(static item => item.Quantity));

        _lesson.ActiveFtuxStep = FtuxStep.FurnitureDrag;
        Pull("Furniture", new(0, 0, 3));
        Assert.Equal(had - 1, Furniture.Sum(static item => item.Quantity));
        foreach (var button in (string[])["Paints", "Friends", "CloseButton"]) Try(button);
        Assert.Equal((true, true), (IsIn("EditBar"), Tray("Furniture").IsShown));

        _lesson.ActiveFtuxStep = FtuxStep.TextureTab;
        foreach (var button in (string[])["Friends", "Paints"]) Try(button);
        Assert.True(Tray("Texture").IsShown);
        _lesson.ActiveFtuxStep = FtuxStep.TextureDrag;
        Pull("Texture", new(2.5f, 0, 3));
        Assert.Equal(["EditButton", "drag", "tab", "drag", "painted"], _lesson.Told.Where(static told => !told.StartsWith("Proxy")));

        _lesson.End();
        _play.StepFor(1);
        Assert.Equal((true, true, true), (Tray("Character").IsShown, IsIn("EditBar"), CoreServices.Get<IDollhousePropService>()!.CanSaveData));
        Try("CloseButton");
        Assert.False(IsIn("EditBar"));
    }

    [Fact]
    public void Whoever_leaves_in_the_middle_loses_nothing()
    {
        _lesson.ActiveFtuxStep = FtuxStep.FurnitureTab;
        Try("EditButton");
        int had = Furniture.Sum(static item => item.Quantity);
        _lesson.ActiveFtuxStep = FtuxStep.FurnitureDrag;
        Pull("Furniture", new(0, 0, 3));
        _play.Tap("WayHome");
        _play.Arrive("SaltmereBay");
        Assert.Equal(had, Furniture.Sum(static item => item.Quantity));
    }
}
