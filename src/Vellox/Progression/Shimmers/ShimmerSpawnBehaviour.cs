using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>Leaps out of something and comes to lie on the ground.</summary>
public sealed class ShimmerSpawnBehaviour : TokenSpawnBehaviour
{
    /// <summary>Metres above the straight line.</summary>
    [Authored] private float _bounceHeight = 1.8f, _bounceHeightVariation = 0.2f;
    /// <summary>From 0 to 1, over the whole leap.</summary>
    [Authored] private Curve _bounceHeightCurve = new();
    /// <summary>Seconds.</summary>
    [Authored] private float _maxDuration = 1.2f, _minDuration = 0.5f;
    /// <summary>So that it does not lie in the ground.</summary>
    [Authored] private Vector3 _navMeshOffset = new(0, 0.2f, 0);

    protected override void OnDisabled()
    {
        Tweens.Kill(Object);
        SetCollector(false);
    }

    public override void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay)
    {
        SetCollector(true);
        Tweens.Kill(Object);
        Vector3 from = initialPosition + _navMeshOffset, to = finalPosition + _navMeshOffset;
        Transform.Position = from;
        Object.SetActive(true);
        float height = Dice.Range(_bounceHeight - _bounceHeightVariation, _bounceHeight + _bounceHeightVariation);
        Tweens.Value(0, 1, Dice.Range(_minDuration, _maxDuration), t => Transform.Position = Maths.Lerp(from, to, t) + new Vector3(0, _bounceHeightCurve.At(t) * height, 0))
            .Ease(Ease.Linear).Id(Object).Target(this).OnComplete(OnCompleted);
    }

    private void SetCollector(bool isEnabled)
    {
        if (Get<TokenAutoCollector>() is { } collector) collector.Enabled = isEnabled;
    }
}
