using Kestry.Vellox.Activities;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Skills;

/// <summary>
/// The reward for a hoofprint trail: an animation in which the vase is repaired, followed by shimmer.
/// </summary>
public sealed class TansySkillPayoff : ActivityPayoff
{
    /// <summary>Seconds between the end of the animation and the appearance of the shimmer.</summary>
    public const float PostVaseShimmerPayoffTime = 1;

    private readonly TansySkillPayoffVisuals _visuals;
    private readonly Action<Action<Texture?>>? _textureGrabMethod;
    private bool _isPlaying;

    /// <param name="textureSource">
    /// Loads a new texture for the vase, and passes it to the given callback. If this parameter is null, the vase keeps
    /// the texture that it already has.
    /// </param>
    public TansySkillPayoff(
        IActivityMission owner,
        TansySkillPayoffVisuals visuals,
        Action<Action<Texture?>>? textureSource,
        int shimmerDropCount,
        float shimmerMinRadius,
        float shimmerMaxRadius)
        : base(owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius)
    {
        (_visuals, _textureGrabMethod) = (visuals, textureSource);
        _visuals.SequenceCompleted += OnVisualsFinished;
        ShimmerCircleTimer.Duration = PostVaseShimmerPayoffTime;
    }

    public void Activate()
    {
        _isPlaying = true;
        if (_textureGrabMethod is null) _visuals.Object.SetActive(true);
        else _textureGrabMethod(texture =>
        {
            if (!_isPlaying || _visuals == null) return;
            _visuals.SetVaseTexture(texture);
            _visuals.Object.SetActive(true);
        });
    }

    /// <summary>
    /// Ends the animation of the repaired vase immediately, even if the animation is not visible yet.
    /// </summary>
    public void CompleteVisuals()
    {
        if (_visuals != null) _visuals.Complete();
        if (_isPlaying) OnVisualsFinished();
    }

    /// <summary>Ends the animation, and grants the shimmer directly, without showing it in the stage.</summary>
    public override void CompleteImmediately()
    {
        CompleteVisuals();
        base.CompleteImmediately();
    }

    private void OnVisualsFinished()
    {
        _isPlaying = false;
        if (_visuals != null) _visuals.Object.SetActive(false);
        MissionEndPayoff();
    }

    protected override void ActivityCompleteTelemetry() =>
        Count(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS, TelemetryService.TOTAL_NB_CHARACTER_SKILLS_COMPLETE);

    public override void Dispose()
    {
        base.Dispose();
        _isPlaying = false;
        _visuals.SequenceCompleted -= OnVisualsFinished;
    }
}
