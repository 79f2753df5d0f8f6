using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>Spawns a ring of shimmers.</summary>
/// <remarks>
/// Find the component by its tag, set the count, position and radius, and call <see cref="Spawn"/>. Later changes of
/// these values affect only the next ring.
/// </remarks>
public sealed class ShimmerCircle : TokenFormationBehaviour
{
    private const string ShimmerTag = "Shimmer";

    [Authored] private List<ParticleSystem?> _particleSystems = [];
    /// <summary>Has no effect, because <see cref="ShimmerSpawnBehaviour"/> ignores the delay.</summary>
    [Authored] private float _maxSpawnDelay = 0.5f, _minSpawnDelay = 0;
    [Authored] private Tag? _shimmerCircleSpawnerTag = null;

    private readonly NavMeshPositionProvider _positionProvider = new(new(0, 0.2f, 0));

    /// <summary>If true, the shimmers fly into the bar by themselves after a while.</summary>
    public bool IsAutoCollectEnabled { get; set; }
    /// <summary>Metres.</summary>
    public float Radius { get; set; }

    protected override void OnEnabled() => _shimmerCircleSpawnerTag?.Add(this);
    protected override void OnDisabled() => _shimmerCircleSpawnerTag?.Remove(this);

    public override void Spawn(Transform? parent) => new Ring(this).Spawn(parent);

    private void LayOut(Ring ring, IList<IToken> tokens)
    {
        if (IsMissing(this)) return;
        OnAllTokensReceived(tokens);
        Transform.Position = ring.Position;
        foreach (var particles in _particleSystems)
            if (particles != null) particles.Play();
        var from = GetReachablePosition(ring.Position);
        for (int i = 0; i < tokens.Count; i++)
        {
            if (tokens[i] is not Shimmer shimmer || shimmer == null) continue;
            var to = GetReachablePosition(GetCirclePointXZ(ring.Position, ring.Radius, 360f * i / tokens.Count));
            shimmer.Spawn(from, to, Dice.Range(_minSpawnDelay, _maxSpawnDelay));
            if (ring.IsAutoCollectEnabled) PendingShimmer.RemoveWhenCollected(shimmer);
            if (shimmer.Get<TokenAutoCollector>() is { } collector) collector.Enabled = ring.IsAutoCollectEnabled;
        }
    }

    private Vector3 GetReachablePosition(Vector3 position)
    {
        _positionProvider.Process(ref position, null);
        return position;
    }

    /// <param name="angle">Degrees.</param>
    public static Vector3 GetCirclePointXZ(Vector3 center, float radius, float angle)
    {
        var (sin, cos) = MathF.SinCos(angle * Maths.ToRadians);
        return center + new Vector3(sin, 0, cos) * radius;
    }

    private sealed class Ring : TokenFormation
    {
        private readonly ShimmerCircle _circle;

        public Ring(ShimmerCircle circle)
        {
            _circle = circle;
            Count = circle.Count;
            Position = circle.Position;
            Radius = circle.Radius;
            IsAutoCollectEnabled = circle.IsAutoCollectEnabled;
        }

        public float Radius { get; }
        public bool IsAutoCollectEnabled { get; }

        public override void Spawn(Transform? parent)
        {
            if (CoreServices.Get<ITokensService>() is not { } tokens) return;
            if (IsAutoCollectEnabled) PendingShimmer.Add(Count);
            for (int i = 0; i < Count; i++)
                tokens.GetTokenAsync(
                    ShimmerTag, Position, Quaternion.Identity, parent, OnTokenReceived, false, OnTokenFailed);
        }

        protected override void OnAllTokensReceived(IList<IToken> tokens) => _circle.LayOut(this, tokens);
    }
}
