namespace Kestry.Vellox.Skills;

/// <summary>
/// Changes the appearance of a hoofprint: it is dim at first, lights up for a moment when highlighted, and stays lit
/// when it is complete.
/// </summary>
public sealed class TansySkillCheckpointEffect : PathCheckpointEffect
{
    /// <summary>Degrees per second.</summary>
    [Authored] private float _haloRotationSpeed = 0;
    [Authored] private Color _inactiveColor = Color.White, _activeColor = Color.White;
    [Authored] private SceneObject? _highlightedHalo = null, _completedHalo = null;
    [Authored] private ParticleSystem? _activeParticleSystem = null;

    private PathCheckpoint? _pulsing;
    private float _pulseRemaining;

    protected override void Update()
    {
        Rotate(_highlightedHalo);
        Rotate(_completedHalo);
        if (_pulsing is not null && (_pulseRemaining -= Clock.Delta) <= 0) ResetToInactive(_pulsing);
    }

    private void Rotate(SceneObject? halo)
    {
        if (_haloRotationSpeed != 0 && halo is { ActiveSelf: true })
            halo.Transform.Rotate(Vector3.UnitZ, _haloRotationSpeed * Clock.Delta);
    }

    public override void OnHighlighted(PathCheckpoint checkpoint, float duration)
    {
        Show(checkpoint, isLit: true, isComplete: false);
        (_pulsing, _pulseRemaining) = (checkpoint, duration);
    }

    public override void OnSetComplete(PathCheckpoint checkpoint) => Show(checkpoint, isLit: true, isComplete: true);
    public override void OnReset(PathCheckpoint checkpoint) => ResetToInactive(checkpoint);

    private void ResetToInactive(PathCheckpoint checkpoint) => Show(checkpoint, isLit: false, isComplete: false);

    private void Show(PathCheckpoint checkpoint, bool isLit, bool isComplete)
    {
        _pulsing = null;
        _highlightedHalo?.SetActive(!isComplete);
        _completedHalo?.SetActive(isComplete);
        _activeParticleSystem?.Object.SetActive(isLit);
        SetRendererColor(checkpoint.Renderer, isLit ? _activeColor : _inactiveColor);
    }

    public static void SetRendererColor(Renderer? renderer, Color color)
    {
        ArgumentNullException.ThrowIfNull(renderer);
        foreach (var material in renderer.Materials) material.Color = color;
    }
}
