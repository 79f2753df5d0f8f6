using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>Asks the player to tap the shirt with a certain image.</summary>
/// <remarks>Used for exit gates, which are shown before the player leaves the app.</remarks>
public class ExitGateChallenge : AgeGateChallenge
{
    public enum ChallengeGraphic { Apple, Cloud, Flower, Heart, House, Leaf, Airplane, Star, Sun }

    private const int MaxFailures = 2;
    private const float DimmedAlpha = 0.3f;
    private const string NoAttempt = "NoAttempt";

    private readonly AgeGateViewUi? _ui;
    private readonly List<ExitGateShirtGraphic> _challengeGraphics = [];

    public ExitGateChallenge(AgeGateViewUi? ui, IReadOnlyList<string>? configuredImages)
        : this("ExitGate", ui, configuredImages)
    {
        if (ui == null) return;
        ui.ShowShirts();
        ui.ReducePanelHeight();
        SetupButtons(ui);
        Reset();
    }

    protected ExitGateChallenge(string gateType, AgeGateViewUi? ui, IReadOnlyList<string>? configuredImages)
        : base(gateType) =>
        (_ui, ConfiguredExitGateImages) = (ui, configuredImages ?? []);

    protected List<KUIButton> ChallengeButtons { get; } = [];
    public IReadOnlyList<string> ConfiguredExitGateImages { get; }
    public string Answer { get; private set; } = "";

    /// <summary>Always 2 wrong answers. Setting it has no effect.</summary>
    public override int MaxRetryCount { get => MaxFailures; set { } }
    public override bool IsGuessable => true;

    protected void SetupButtons(AgeGateViewUi ui)
    {
        ChallengeButtons.Clear();
        ChallengeButtons.AddRange(ui.ShownButtons);
    }

    public override void Reset()
    {
        if (ChallengeButtons.Count == 0) return;
        _challengeGraphics.Clear();
        var shown = PickImages(ChallengeButtons.Count);
        // The first image is the right answer. Move it to a random button.
        int target = Dice.Range(0, shown.Length);
        (shown[0], shown[target]) = (shown[target], shown[0]);
        Answer = shown[target].ToString();
        SetQuestion(shown[target]);

        var textures = new List<string>();
        for (int i = 0; i < shown.Length; i++)
        {
            var button = ChallengeButtons[i];
            if (button.Text != null) button.Text.Value = shown[i].ToString();
            if (button.Object.InChildren<ExitGateShirtGraphic>() is not { } graphic) continue;
            if (Resources.Load<Texture>($"Sprites/ExitGate/{shown[i]}") is not { } texture) continue;
            graphic.SetSprite(texture);
            _challengeGraphics.Add(graphic);
            textures.Add(texture.Name);
        }
        AddToTelemetry(string.Join(',', textures));
    }

    /// <summary>Picks a different image for each answer button. The first image is the right answer.</summary>
    private ChallengeGraphic[] PickImages(int count)
    {
        var all = Enum.GetValues<ChallengeGraphic>().ToList();
        var names = ConfiguredExitGateImages;
        var configured = all.FindAll(image => names.Contains(image.ToString(), StringComparer.OrdinalIgnoreCase));
        all.RemoveAll(configured.Contains);
        var picked = new ChallengeGraphic[Math.Min(count, all.Count + configured.Count)];
        for (int i = 0; i < picked.Length; i++)
        {
            // Use the configured images first, and other images for the remaining buttons.
            var source = configured.Count > 0 ? configured : all;
            picked[i] = Dice.Pick(source);
            source.Remove(picked[i]);
        }
        return picked;
    }

    protected virtual void SetQuestion(ChallengeGraphic image) => Title = GetPlainQuestion(image);
    protected static string GetPlainQuestion(ChallengeGraphic image) =>
        AgeGateUtilities.GetLocalizedText($"AGEGATE_TSHIRT_{image}");

    private void AddToTelemetry(string images)
    {
        if (AttemptsCount > 1) return;
        bool isFirst = AttemptsCount == 0;
        if (isFirst)
        {
            AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempt1CorrectAnswer, Answer);
            AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempt1Images, images);
        }
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempt2CorrectAnswer, isFirst ? NoAttempt : Answer);
        AgeGateTelemetry.AddProperty(AgeGateTelemetry.Keys.Attempt2Images, isFirst ? NoAttempt : images);
    }

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length > 0) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input)
    {
        if (input != Answer && _ui != null) _ui.DoFailFeedback();
        // Also after the right answer: while the result is shown, taps are ignored.
        Dim();
        return input == Answer;
    }

    public override void Dim()
    {
        foreach (var graphic in _challengeGraphics) graphic.SetAlpha(DimmedAlpha);
    }
}

/// <summary>
/// The question that is asked before another app opens. It contains the name of that app, and is shown with its image
/// if there is one.
/// </summary>
/// <remarks>Telemetry and the configuration call this type of question "ExitShapeImage".</remarks>
public sealed class ExitGateImageChallenge : ExitGateChallenge
{
    private readonly ExitGateTitleText? _title;
    private readonly AppImage _app;

    public ExitGateImageChallenge(
        AgeGateViewUi? ui,
        IReadOnlyList<string>? configuredImages,
        Dictionary<string, object?>? challengeParameters)
        : base("ExitShapeImage", ui, configuredImages)
    {
        _app = AppImage.From(challengeParameters);
        MessageDisplayDelayDuration = _app.MessageDelay ?? DefaultDelay;
        if (ui == null) return;
        _title = ui.ExitGateTitle;
        ui.ShowShirtsBesideImage(_app);
        SetupButtons(ui);
        Reset();
    }

    public static void SetShowESRBLogoInExitGate(AgeGateViewUi? ui, bool visible)
    {
        if (ui != null) ui.ShowExitGateESRBLogo = visible;
    }

    protected override void SetQuestion(ChallengeGraphic image) => SetLocalizedChallengeGraphicQuestion(image);

    public void SetLocalizedChallengeGraphicQuestion(ChallengeGraphic image)
    {
        if (_title == null) return;
        // For example "To download [name of the app], tap the shirt with the apple."
        if (_app.AppName.Length > 0)
            _title.SetText(
                AgeGateUtilities.GetLocalizedText("EXIT_GATE_TO_DOWNLOAD"),
                _app.AppName,
                AgeGateUtilities.GetLocalizedText("EXIT_GATE_TAP_THE_BLURB"),
                AgeGateUtilities.GetLocalizedText("EXIT_GATE_WITH")
                    + AgeGateUtilities.GetLocalizedText($"EXIT_GATE_{image}"));
        else _title.SetText("", "", "", GetPlainQuestion(image));
        _title.Object.SetActive(true);
    }
}
