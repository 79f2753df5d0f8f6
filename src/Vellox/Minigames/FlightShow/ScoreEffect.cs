using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Shows the score for an aerobatic figure that the player has drawn. The timeline of the effect also animates the
/// image of the figure and the drawn line.
/// </summary>
public sealed class ScoreEffect : Component
{
    private const string LineRendererTrackName = "LineRendererTrack", ImageTrackName = "ImageTrack";

    [Authored] private KUIText? _scoreValueText = null;
    [Authored] private Director? _timeline = null;
    /// <summary>Sound of the audience when the score appears.</summary>
    [Authored] private AudioClip? _cheer = null;

    public event Action<ScoreEffect>? Completed;

    public void SetScoreValue(float score)
    {
        if (_scoreValueText != null) _scoreValueText.Value = $"+{score}";
    }

    public void BindImage(SceneObject image) => Bind(ImageTrackName, image);
    public void BindLineRenderer(SceneObject line) => Bind(LineRendererTrackName, line);

    private void Bind(string trackName, SceneObject target)
    {
        if (_timeline == null) return;
        var track = _timeline.Outputs.FirstOrDefault(output => output.Stream == trackName);
        if (track.Source is { } source) _timeline.Bind(source, target);
    }

    public void PlayEffect()
    {
        CoreServices.Get<IAudioService>()?.PlaySFX(_cheer, isStageSFX: false);
        if (_timeline == null)
        {
            Log.Error($"{Name} has no timeline, so the score is not shown", this);
            Guard.Raise(Completed, this);
            return;
        }
        _timeline.Stopped -= OnEffectOver;
        _timeline.Stopped += OnEffectOver;
        _timeline.Play();
    }

    protected override void OnDestroyed()
    {
        if (_timeline is not null) _timeline.Stopped -= OnEffectOver;
        Completed = null;
    }

    private void OnEffectOver(Director director)
    {
        director.Stopped -= OnEffectOver;
        Guard.Raise(Completed, this);
    }
}
