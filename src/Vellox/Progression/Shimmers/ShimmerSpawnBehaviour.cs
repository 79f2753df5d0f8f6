using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>Lets a shimmer jump out of an object and land on the ground.</summary>
public sealed class ShimmerSpawnBehaviour : TokenSpawnBehaviour
{
    /// <summary>Metres above the straight line between the start and the landing position.</summary>
    [Authored] private float _bounceHeight = 1.8f, _bounceHeightVariation = 0.2f;
    /// <summary>Height from 0 to 1, over the duration of the jump.</summary>
    [Authored] private Curve _bounceHeightCurve = new();
    /// <summary>Seconds.</summary>
    [Authored] private float _maxDuration = 1.2f, _minDuration = 0.5f;
    /// <summary>Keeps the shimmer from sinking into the ground.</summary>
    [Authored] private Vector3 _navMeshOffset = new(0, 0.2f, 0);

    protected override void OnDisabled()
    {
        Tweens.Kill(Object);
        SetCollector(false);
    }

    /// <param name="delay">Ignored. The shimmer always jumps immediately.</param>
    public override void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay)
    {
        SetCollector(true);
        Tweens.Kill(Object);
        Vector3 from = initialPosition + _navMeshOffset, to = finalPosition + _navMeshOffset;
        Transform.Position = from;
        Object.SetActive(true);
        float height = Dice.Range(_bounceHeight - _bounceHeightVariation, _bounceHeight + _bounceHeightVariation);
        Tweens.Value(0, 1, Dice.Range(_minDuration, _maxDuration), Move)
            .Ease(Ease.Linear).Id(Object).Target(this).OnComplete(OnCompleted);

        void Move(float progress)
        {
            var bounce = new Vector3(0, _bounceHeightCurve.At(progress) * height, 0);
            Transform.Position = Maths.Lerp(from, to, progress) + bounce;
        }
    }

    private void SetCollector(bool isEnabled)
    {
        if (Get<TokenAutoCollector>() is { } collector) collector.Enabled = isEnabled;
    }
}
