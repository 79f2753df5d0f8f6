using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>The shirt with a certain picture is to be tapped.</summary>
public class ExitGateChallenge : AgeGateChallenge
{
    public enum ChallengeGraphic { Apple, Cloud, Flower, Heart, House, Leaf, Airplane, Star, Sun }

    private const int TwoTaps = 2;
    private const float DimmedAlpha = 0.3f;
    private const string NoAttempt = "NoAttempt";

    private readonly AgeGateViewUi? _ui;
    private readonly List<ExitGateShirtGraphic> _challengeGraphics = [];

    protected List<KUIButton> ChallengeButtons { get; } = [];
    public IReadOnlyList<string> ConfiguredExitGateImages { get; }
    public string Answer { get; private set; } = "";

    /// <summary>Whatever the request says.</summary>
    public override int MaxRetryCount { get => TwoTaps; set { } }

    public ExitGateChallenge(AgeGateViewUi? ui, IReadOnlyList<string>? configuredImages) : this("ExitGate", ui, configuredImages)
    {
        if (ui == null) return;
        ui.ShowShirts();
        ui.Lower();
        SetupButtons(ui);
        Reset();
    }

    protected ExitGateChallenge(string gateType, AgeGateViewUi? ui, IReadOnlyList<string>? configuredImages) : base(gateType) => (_ui, ConfiguredExitGateImages) = (ui, configuredImages ?? []);

    protected void SetupButtons(AgeGateViewUi ui)
    {
        ChallengeButtons.Clear();
        ChallengeButtons.AddRange(ui.ShownButtons);
    }

    public override void Reset()
    {
        if (ChallengeButtons.Count == 0) return;
        _challengeGraphics.Clear();
        var shown = DrawPictures(ChallengeButtons.Count);
        int target = Dice.Range(0, shown.Length);
        (shown[0], shown[target]) = (shown[target], shown[0]);
        Answer = shown[target].ToString();
        SetQuestion(shown[target]);

        var textures = new List<string>();
        for (int i = 0; i < shown.Length; i++)
        {
            var button = ChallengeButtons[i];
            if (button.Text != null) button.Text.Value = shown[i].ToString();
            if (button.Object.InChildren<ExitGateShirtGraphic>() is not { } graphic || Resources.Load<Texture>($"Sprites/ExitGate/{shown[i]}") is not { } texture) continue;
            graphic.SetSprite(texture);
            _challengeGraphics.Add(graphic);
            textures.Add(texture.Name);
        }
        Report(string.Join(',', textures));
    }

    /// <summary>
    /// The first one is asked for, and is one of those that were wished for. Where they are fewer than the shirts, others fill up: two shirts with
    /// the same picture would both be right.
    /// </summary>
    private ChallengeGraphic[] DrawPictures(int count)
    {
        var all = Enum.GetValues<ChallengeGraphic>().ToList();
        var wished = all.Where(picture => ConfiguredExitGateImages.Contains(picture.ToString(), StringComparer.OrdinalIgnoreCase)).ToList();
        all.RemoveAll(wished.Contains);
        var drawn = new ChallengeGraphic[Math.Min(count, all.Count + wished.Count)];
        for (int i = 0; i < drawn.Length; i++)
        {
            var from = wished.Count > 0 ? wished : all;
            drawn[i] = Dice.Pick(from);
            from.Remove(drawn[i]);
        }
        return drawn;
    }

    protected virtual void SetQuestion(ChallengeGraphic picture) => Title = GetPlainQuestion(picture);
    protected static string GetPlainQuestion(ChallengeGraphic picture) => AgeGateUtilities.GetLocalizedText($"AGEGATE_TSHIRT_{picture}");

    private void Report(string images)
    {
        if (AttemptsCount > 1) return;
        bool isFirst = AttemptsCount == 0;
        if (isFirst) Tell(AgeGateTelemetry.Keys.Attempt1CorrectAnswer, AgeGateTelemetry.Keys.Attempt1Images, Answer, images);
        Tell(AgeGateTelemetry.Keys.Attempt2CorrectAnswer, AgeGateTelemetry.Keys.Attempt2Images, isFirst ? NoAttempt : Answer, isFirst ? NoAttempt : images);

        static void Tell(string answerKey, string imagesKey, string answer, string images)
        {
            AgeGateTelemetry.AddProperty(answerKey, answer);
            AgeGateTelemetry.AddProperty(imagesKey, images);
        }
    }

    public override void Attempt(string value, Action<AgeGateChallengeResponse>? callback)
    {
        if (Answer.Length > 0 && value.Length > 0) base.Attempt(value, callback);
    }

    public override bool IsValidResponse(string input)
    {
        if (input != Answer && _ui != null) _ui.DoFailFeedback();
        foreach (var graphic in _challengeGraphics) graphic.SetAlpha(DimmedAlpha);
        return input == Answer;
    }
}

/// <summary>The same beside a picture of the app that the way leads to. Its name is part of the question.</summary>
public sealed class ExitGateImageChallenge : ExitGateChallenge
{
    private readonly ExitGateTitleText? _title;
    private readonly AppImage _app;

    public ExitGateImageChallenge(AgeGateViewUi? ui, IReadOnlyList<string>? configuredImages, Dictionary<string, object?>? challengeParameters) : base("ExitShapeImage", ui, configuredImages)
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

    protected override void SetQuestion(ChallengeGraphic picture) => SetLocalizedChallengeGraphicQuestion(picture);

    public void SetLocalizedChallengeGraphicQuestion(ChallengeGraphic picture)
    {
        if (_title == null) return;
        if (_app.AppName.Length > 0)
            _title.SetText(
                AgeGateUtilities.GetLocalizedText("EXIT_GATE_TO_DOWNLOAD"), _app.AppName, AgeGateUtilities.GetLocalizedText("EXIT_GATE_TAP_THE_BLURB"),
                AgeGateUtilities.GetLocalizedText("EXIT_GATE_WITH") + AgeGateUtilities.GetLocalizedText($"EXIT_GATE_{picture}"));
        else _title.SetText("", "", "", GetPlainQuestion(picture));
        _title.Object.SetActive(true);
    }
}
