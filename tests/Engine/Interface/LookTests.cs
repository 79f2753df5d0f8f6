namespace Engine.Tests;

public sealed class LookTests
{
    [Fact]
    public void Trial()
    {
        using var play = new Play();
        play.Load("Widgets");
        var canvas = Objects.Find("Widgets")!.Get<Canvas>()!;
        var tray = Objects.Find("Basket")!.Transform;
        string[] icons = ["Sofa", "Lamp", "Plant", "Gift", "Cupcake"];
        for (int i = 0; i < icons.Length; i++)
        {
            var card = Objects.New(icons[i], tray, layoutRectangle: true).Add<Image>();
            card.Sprite = Resources.Load<Sprite>(i == 2 ? "Sprites/Interface/CardChosen" : "Sprites/Interface/Card");
            (card.Rect.AnchoredPosition, card.Rect.SizeDelta) = (new(-212 + i * 106, i == 2 ? 8 : 0), new(84, 84));
            var icon = Objects.New("Icon", card.Transform, layoutRectangle: true).Add<Image>();
            (icon.Sprite, icon.Rect.SizeDelta) = (Resources.Load<Sprite>("Sprites/Interface/Icons/" + icons[i]), new(72, 72));
        }
        var content = Objects.Find("Story")!.Get<ScrollRect>()!.Content!;
        foreach (var line in (string[])["The lanterns are all out! Will you help me light them?", "提灯が全部、消えてる！ 手伝ってくれる？", "โคมไฟดับหมดแล้ว ช่วยจุดไฟหน่อยได้ไหม", "लालटेन बुझ गई हैं, क्या तुम मदद करोगे?", "Les lanternes sont éteintes ! Tu m'aides à les rallumer ?", "灯笼全都灭了！你能帮我点亮吗？"])
        {
            var text = Objects.New("Line", content, layoutRectangle: true).Add<Text>();
            (text.Value, text.Size, text.Color, text.Alignment) = (line, 23, new Color(0.22f, 0.2f, 0.29f), Alignment.UpperLeft);
        }
        play.Step(30);
        Sheet.Save("/tmp/widgets.png", canvas);
        Log.Info(string.Join(", ", canvas.SharedMaterials.Select(m => m.MainTexture?.Name)));
        File.WriteAllText("/tmp/materials.txt", string.Join(", ", canvas.SharedMaterials.Select(m => m.MainTexture?.Name)));
    }
}
