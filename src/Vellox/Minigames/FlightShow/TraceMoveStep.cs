using Kestry.Core;
using Kestry.Splines.Extensions;
using Kestry.Tracing;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// The player draws an aerobatic figure, such as a loop, before the time is up. Afterwards the character flies the
/// figure.
/// </summary>
/// <remarks>
/// The clock stands still while the player is drawing, so slow players can finish, too. The character flies the figure
/// even if the drawing was not finished.
/// </remarks>
public sealed class TraceMoveStep : FlightShowMinigameStep
{
    private const int PointsToTrace = 200;
    private const float DrawingPause = 1.5f;                // seconds without drawing after which the clock goes on

    private TimerMeter? _stepTimerMeter;
    private Panel? _timerMeterPanel;
    private TracingHandler? _tracingHandler;
    private Narration? _narration;
    private Canvas? _canvas;
    private Image? _splineImage;
    private LineRenderer? _lineRenderer;
    private LineRendererTracingVisual? _tracingVisual;

    public AssetReference? ActivityTimerPrefabReference { get; set; }
    public AssetReference? TraceSplinePrefabReference { get; set; }
    public AssetReference? AmazingScorePrefabReference { get; set; }
    public AssetReference? GreatScorePrefabReference { get; set; }
    public AssetReference? OopsScorePrefabReference { get; set; }
    /// <summary>Played when the player leaves the figure, or draws beside it.</summary>
    public AudioClip? RefusedSFX { get; set; }

    public override bool IsLoaded =>
        Character is not null
        && QuitHandler is not null
        && _stepTimerMeter is not null
        && _tracingHandler is not null
        && _splineImage is { OverrideSprite: not null };

    // ---- Loading ----

    public override void Load()
    {
        Create(ActivityTimerPrefabReference, instance =>
        {
            _stepTimerMeter = instance.Need<TimerMeter>();
            _timerMeterPanel = instance.InChildren<Panel>(inactive: true);
        });
        Create(TraceSplinePrefabReference, OnTracingCanvasLoaded);
        LoadCharacter();
        LoadQuitHandler();
        base.Load();
    }

    private void OnTracingCanvasLoaded(SceneObject instance)
    {
        _tracingHandler = instance.Need<TracingHandler>();
        _narration = instance.Need<Narration>();
        _tracingHandler.Advanced += _ =>
        {
            _narration!.ReportProgress();
            _stepTimerMeter?.HoldMeterTimer(DrawingPause);
        };
        _tracingHandler.Refused += _ => CoreServices.Get<IAudioService>()?.PlaySFX(RefusedSFX, isStageSFX: false);
        _canvas = instance.InChildren<Canvas>(inactive: true)!;
        _canvas.Camera = RootTransform!.Object.InChildren<Camera>(inactive: true);
        _splineImage = _canvas.Object.InChildren<Image>(inactive: true)!;
        _lineRenderer = instance.InChildren<LineRenderer>(inactive: true)!;
        _tracingVisual = new(_lineRenderer);
        WhenLoaded(Data!.MoveDefinitions[0].Sprite is { } reference ? Content.Load<Sprite>(reference) : null, sprite =>
        {
            _splineImage.OverrideSprite = sprite;
            _splineImage.SetNativeSize();
        });
    }

    // ---- Drawing ----

    public override void StartStep()
    {
        base.StartStep();
        QuitHandler!.Pause += _ => _stepTimerMeter?.PauseMeterTimer();
        QuitHandler.Resume += _ => _stepTimerMeter?.ResumeMeterTimer();
        QuitHandler.Show();
        _stepTimerMeter!.Completed += OnStepTimerCompleted;
        _stepTimerMeter.StartMeterTimer(Config!.TraceDuration);
        _timerMeterPanel?.Show();
        _tracingHandler!.Completed += OnTraceCompleted;
        var points = Data!.MoveDefinitions[0].MoveSplineDefinition.Spline?.Rasterize(PointsToTrace);
        if (points is null) Abort($"the figure \"{Data.MoveDefinitions[0].ID}\" has no spline");
        else
        {
            var positions = points.Select(static point => point.Position);
            _tracingHandler.PrepareForTracing(positions, _tracingVisual!, _canvas!.Camera!);
            _tracingHandler.DemonstratePath();
            // The bead at the end of the line.
            Onlooker?.Goal = _tracingHandler.Object.InChildren<SpriteRenderer>(inactive: true)?.Transform;
        }
    }

    private void OnTraceCompleted(TracingHandler handler) => OnTracingOver();
    private void OnStepTimerCompleted(TimerMeter meter) => OnTracingOver();

    private void OnTracingOver()
    {
        _stepTimerMeter!.Completed -= OnStepTimerCompleted;
        _tracingHandler!.Completed -= OnTraceCompleted;
        QuitHandler!.Hide();
        _timerMeterPanel?.Hide();
        _stepTimerMeter.StopMeterTimer();
        _tracingHandler.StopTouchHandling();
        _narration!.Finish();
        if (_tracingHandler.IsTracingCompleted) Onlooker?.Rejoice();
        float score = GetScore();
        Data!.AddTraceScore(score);
        var effect = GetScorePrefabReference(score);
        CreateAtTemplatePosition(effect, instance => PlayScoreEffect(instance.Need<ScoreEffect>(), score));
        _canvas!.Object.InChildren<Director>()?.Play();
    }

    // ---- Score ----

    public float GetScore()
    {
        if (!_tracingHandler!.IsTracingCompleted) return Config!.OopsScoreValue;
        return _tracingHandler.FailureCount == 0 ? Config!.AmazingScoreValue : Config!.GreatScoreValue;
    }

    public AssetReference? GetScorePrefabReference(float traceScore) =>
        Config!.Choose(traceScore, AmazingScorePrefabReference, GreatScorePrefabReference, OopsScorePrefabReference);

    private void PlayScoreEffect(ScoreEffect effect, float score)
    {
        effect.SetScoreValue(score);
        effect.Completed += _ => EndStep();
        effect.BindImage(_splineImage!.Object);
        effect.BindLineRenderer(_lineRenderer!.Object);
        effect.PlayEffect();
    }

    protected override void Release()
    {
        _tracingVisual?.Dispose();
        _stepTimerMeter = null;
        _timerMeterPanel = null;
        _tracingHandler = null;
        _narration = null;
        _canvas = null;
        _splineImage = null;
        _lineRenderer = null;
        _tracingVisual = null;
        base.Release();
    }
}

public sealed class TraceMoveStepAsset : MinigameStepAsset
{
    [Authored] private AssetReference? _characterPrefabReference = null;
    [Authored] private Vector3 _characterStartPosition = default;
    [Authored] private AssetReference? _activityTimerPrefabReference = null;
    [Authored] private AssetReference? _quitHandlerPrefabReference = null;
    [Authored] private AssetReference? _traceSplinePrefabReference = null;
    [Authored] private AssetReference? _amazingScorePrefabReference = null;
    [Authored] private AssetReference? _greatScorePrefabReference = null;
    [Authored] private AssetReference? _oopsScorePrefabReference = null;
    [Authored] private AudioClip? _refusedSFX = null;

    public override IMinigameStep Instantiate() => new TraceMoveStep
    {
        CharacterPrefabReference = _characterPrefabReference,
        CharacterStartPosition = _characterStartPosition,
        QuitHandlerPrefabReference = _quitHandlerPrefabReference,
        ActivityTimerPrefabReference = _activityTimerPrefabReference,
        TraceSplinePrefabReference = _traceSplinePrefabReference,
        AmazingScorePrefabReference = _amazingScorePrefabReference,
        GreatScorePrefabReference = _greatScorePrefabReference,
        OopsScorePrefabReference = _oopsScorePrefabReference,
        RefusedSFX = _refusedSFX
    };
}
