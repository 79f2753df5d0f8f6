using Desktop.Drawing;

namespace Desktop.Tests;

public sealed class DynamicResolutionTests
{
    private const float OnTime = 1 / 60f, Late = 1 / 30f;

    private readonly DynamicResolution _resolution = new();
    private int _changes;

    /// <summary>Adds frames of which a part is late, evenly distributed.</summary>
    private void Run(float seconds, float latePart, float late = Late, float planned = OnTime)
    {
        Run(seconds, frame => IsLate(frame) ? late : planned, planned);

        bool IsLate(int frame) => (int)((frame + 1) * latePart) > (int)(frame * latePart);
    }

    private void Run(float seconds, Func<int, float> getFrameTime, float planned = OnTime)
    {
        float time = 0;
        for (int frame = 0; time < seconds; frame++)
        {
            float scale = _resolution.Scale, frameTime = getFrameTime(frame);
            _resolution.AddFrame(frameTime, planned);
            time += frameTime;
            if (_resolution.Scale != scale) _changes++;
        }
    }

    [Theory]
    [InlineData(OnTime, OnTime, 0, 1)]
    [InlineData(OnTime, Late, 0.4f, 1)]                     // only sometimes late
    [InlineData(OnTime, Late, 1, 0.55f)]
    [InlineData(OnTime, 0.5f, 1, 0.55f)]
    [InlineData(OnTime, 0.02f, 1, 1)]                       // 50 frames per second are enough
    [InlineData(Late, Late, 1, 1)]                          // a display with 30 Hz
    public void Resolution_is_reduced_only_while_most_frames_are_late(
        float planned, float frameTime, float latePart, float scale)
    {
        Run(60, latePart, frameTime, planned);
        Assert.Equal(scale, _resolution.Scale);
    }

    [Theory]
    [InlineData(0, 1)]
    [InlineData(0.2f, 0.55f)]                               // a higher resolution would make more frames late
    public void Resolution_recovers_when_frames_are_on_time(float latePart, float scale)
    {
        Run(30, latePart: 1);
        Run(600, latePart);
        Assert.Equal(scale, _resolution.Scale);
    }

    [Theory]
    [InlineData(0.9f), InlineData(0.8f), InlineData(0.58f)]
    public void Resolution_stays_stable_when_the_next_higher_one_is_too_slow(float maxScale)
    {
        Run(3600, _ => _resolution.Scale > maxScale ? Late : OnTime);
        Assert.InRange(_changes, 1, 14);                     // up to four reductions, and five attempts
        Assert.InRange(_resolution.Scale, 0.55f, maxScale);
    }

    /// <summary>
    /// The player walks through a village again and again, where the resolution has to be lowered by two steps.
    /// </summary>
    [Fact]
    public void Resolution_stays_stable_if_a_view_is_much_too_slow_for_some_seconds()
    {
        for (int i = 0; i < 60; i++)
        {
            Run(30, latePart: 0);
            Run(8, _ => _resolution.Scale > 0.7f ? Late : OnTime);
        }
        Assert.InRange(_changes, 1, 25);
    }

    /// <summary>For example, another program needs the GPU for a moment.</summary>
    [Fact]
    public void Resolution_soon_recovers_from_a_disturbance_although_earlier_attempts_have_failed()
    {
        Run(3600, _ => _resolution.Scale > 0.9f ? Late : OnTime);
        Run(15, latePart: 1);
        Assert.Equal(0.55f, _resolution.Scale);
        Run(60, _ => _resolution.Scale > 0.9f ? Late : OnTime);
        Assert.Equal(0.85f, _resolution.Scale);
    }

    [Fact]
    public void Slow_frames_right_after_loading_a_stage_do_not_lower_the_resolution()
    {
        for (int stage = 0; stage < 10; stage++)
        {
            _resolution.BeginStage();
            Run(3, latePart: 1, late: 0.09f);
            Run(10, latePart: 0);
        }
        Assert.Equal((1, 0), (_resolution.Scale, _changes));
    }

    /// <summary>For example, some laptops limit the frame rate to 30 while they run on battery.</summary>
    [Fact]
    public void Full_resolution_returns_if_a_lower_one_does_not_make_frames_faster()
    {
        Run(120, latePart: 1);
        Assert.Equal(1, _resolution.Scale);
        _changes = 0;
        Run(3600, latePart: 1);
        Assert.Equal(0, _changes);
        Run(60, _ => 0.08f * _resolution.Scale);             // a stage that is too slow for the GPU
        Assert.Equal(0.55f, _resolution.Scale);
    }

    [Fact]
    public void Low_resolution_stays_if_it_makes_frames_faster_but_not_fast_enough()
    {
        Run(600, _ => 0.2f * _resolution.Scale);
        Assert.Equal(0.55f, _resolution.Scale);
    }
}
