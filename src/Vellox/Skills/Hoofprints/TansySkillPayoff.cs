using Kestry.Vellox.Activities;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Skills;

/// <summary>The vase is mended in a big picture; then there is shimmer.</summary>
public sealed class TansySkillPayoff : ActivityPayoff
{
    public const float PostVaseShimmerPayoffTime = 1;

    private readonly TansySkillPayoffVisuals _visuals;
    private readonly Action<Action<Texture?>>? _textureGrabMethod;
    private bool _isUnderWay;

    /// <param name="textureSource">Says how the vase looks, as soon as that is known. Without one it looks as it is.</param>
    public TansySkillPayoff(IActivityMission owner, TansySkillPayoffVisuals visuals, Action<Action<Texture?>>? textureSource, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
        : base(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius)
    {
        (_visuals, _textureGrabMethod) = (visuals, textureSource);
        _visuals.SequenceCompleted += OnVisualsFinished;
        ShimmerCircleTimer.Duration = PostVaseShimmerPayoffTime;
    }

    public void Activate()
    {
        _isUnderWay = true;
        if (_textureGrabMethod is null) _visuals.Object.SetActive(true);
        else _textureGrabMethod(texture =>
        {
            if (!_isUnderWay || _visuals == null) return;
            _visuals.SetVaseTexture(texture);
            _visuals.Object.SetActive(true);
        });
    }

    /// <summary>At once, also before there was anything to see.</summary>
    public void CompleteVisuals()
    {
        if (_visuals != null) _visuals.Complete();
        if (_isUnderWay) OnVisualsFinished();
    }

    /// <summary>As well, and there is no time for a ring of shimmer either.</summary>
    public override void CompleteImmediately()
    {
        CompleteVisuals();
        base.CompleteImmediately();
    }

    private void OnVisualsFinished()
    {
        _isUnderWay = false;
        if (_visuals != null) _visuals.Object.SetActive(false);
        MissionEndPayoff();
    }

    protected override void ActivityCompleteTelemetry() => Count(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS, TelemetryService.TOTAL_NB_CHARACTER_SKILLS_COMPLETE);

    public override void Dispose()
    {
        base.Dispose();
        _isUnderWay = false;
        _visuals.SequenceCompleted -= OnVisualsFinished;
    }
}
