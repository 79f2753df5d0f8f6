using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>Asks the player to tap one of several shapes, by its form and colour.</summary>
public class ShapeChallenge : AgeGateChallenge, IAnswerableChallenge
{
    public enum Shapes { Triangle, Square, Circle, Heart }
    public enum Colours { Black, Grey, White }

    private static readonly Shapes[] s_shapes = [Shapes.Triangle, Shapes.Square, Shapes.Circle, Shapes.Heart];
    private static readonly Colours[] s_colours = [Colours.White, Colours.Grey, Colours.Black];

    public ShapeChallenge(AgeGateViewUi? ui) : this()
    {
        if (ui == null) return;
        ui.ShowShapes();
        ui.ReducePanelHeight();
        SetupButtons(ui);
        Reset();
    }

    protected ShapeChallenge() : base("Shape") { }

    protected List<KUIButton> ShapeButtons { get; } = [];
    public string Answer { get; private set; } = "";
    public override bool IsGuessable => true;

    /// <summary>Localization key of the question. {0} stands for the answer.</summary>
    protected virtual string TitleKey => "AGEGATE_SHAPE_{0}";

    protected void SetupButtons(AgeGateViewUi ui)
    {
        ShapeButtons.Clear();
        ShapeButtons.AddRange(ui.ShownButtons);
    }

    public override void Reset()
    {
        if (ShapeButtons.Count == 0) return;
        var shapes = new List<Shapes>(s_shapes);
        var colours = new List<Colours>(s_colours);
        int target = Dice.Range(0, ShapeButtons.Count);
        var (colour, shape) = (Dice.Pick(colours), Dice.Pick(shapes));
        for (int i = 0; i < ShapeButtons.Count; i++)
        {
            var name = $"{colour}{shape}";
            if (i == target)
            {
                Answer = name;
                Title = AgeGateUtilities.GetLocalizedText(string.Format(null, TitleKey, name));
            }
            Show(ShapeButtons[i], name, shape, colour);
            shapes.Remove(shape);
            colours.Remove(colour);
            // All shapes have been used: the remaining buttons repeat the last shape and its colour.
            if (shapes.Count == 0) continue;
            colour = colours.Count > 0 ? Dice.Pick(colours) : Dice.Pick(s_colours);
            shape = Dice.Pick(shapes);
        }
    }

    private static void Show(KUIButton button, string name, Shapes shape, Colours colour)
    {
        if (button.Text != null) button.Text.Value = name;
        if (button.TargetGraphic is not KUIImage image) return;
        image.Sprite = Resources.Load<Sprite>($"Sprites/{shape}");
        button.Object.InChildren<ShapeSeam>()?.SetShape(shape);
        image.Color = colour switch
        {
            Colours.Black => Color.Black,
            Colours.Grey => new Color32(153, 153, 153, 255),
            _ => Color.White
        };
    }

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length > 0) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input) => input == Answer;
}

/// <summary>A shape challenge that also shows an image of the app that the gate leads to.</summary>
public sealed class ShapeImageChallenge : ShapeChallenge
{
    public ShapeImageChallenge(AgeGateViewUi? ui, Dictionary<string, object?>? challengeParameters)
    {
        TopTitle = AgeGateUtilities.GetLocalizedText("AGEGATE_SHAPE_TITLE");
        MiddleTitle = AgeGateUtilities.GetLocalizedText("AGEGATE_SHAPE_TITLE_2");
        var app = AppImage.From(challengeParameters);
        MessageDisplayDelayDuration = app.MessageDelay ?? DefaultDelay;
        if (ui == null) return;
        ui.ShowShapesOverImage(app);
        SetupButtons(ui);
        Reset();
    }

    protected override string TitleKey => "AGEGATE_SHAPE_{0}_2";
}

/// <summary>Describes the other app to which an age gate leads.</summary>
/// <remarks>The values are from the parameters that were passed to the gate.</remarks>
/// <param name="Mask">Hides the parts of the image where the mask is transparent.</param>
/// <param name="MessageDelay">
/// Seconds for which the result of an answer is shown. Null for the default of the age gate.
/// </param>
public readonly record struct AppImage(Texture? Image, Texture? Mask, string AppName, float? MessageDelay)
{
    /// <summary>Parameters of the wrong type are ignored.</summary>
    public static AppImage From(Dictionary<string, object?>? parameters) => new(
        parameters?.GetValueOrDefault(AgeGateChallengeParameters.Image) as Texture,
        parameters?.GetValueOrDefault(AgeGateChallengeParameters.Mask) as Texture,
        parameters?.GetValueOrDefault(AgeGateChallengeParameters.AppName) as string ?? "",
        parameters?.GetValueOrDefault(AgeGateChallengeParameters.MessageDelay) as float?);
}
