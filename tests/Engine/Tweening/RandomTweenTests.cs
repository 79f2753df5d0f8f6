namespace Engine.Tests;

/// <summary>Runs random tweens on one object, many of them at the same time.</summary>
internal sealed class RandomTweens
{
    private const float MaxSeconds = 1.2f;
    private readonly Random _random;
    private readonly Play _play = new();
    private readonly Transform _ball;
    private Vector3? _positionTo, _scaleTo;                 // goals of the tweens so far; null if there is none
    private Quaternion? _rotationTo;
    private Vector3 _localMove, _worldMove;                 // sum of all MoveLocalBy and MoveBy tweens
    private float _turn;                                    // sum of all TurnBy tweens, in degrees

    private RandomTweens(int seed)
    {
        _random = new(seed);
        Dice.Seed(seed);
        _ball = Objects.New("Ball").Transform;
        if (Chance(0.5))
        {
            var parent = Objects.New("Parent").Transform;
            (parent.Position, parent.LocalEuler) = (Vector(3), new(0, Number(0, 360), 0));
            _ball.SetParent(parent);
        }
        (_ball.LocalPosition, _ball.LocalEuler, _ball.LocalScale) = (Vector(5), Vector(180), new(Number(0.5f, 2)));
    }

    private float Number(float from, float to) => from + (to - from) * (float)_random.NextDouble();
    private bool Chance(double probability) => _random.NextDouble() < probability;
    private Vector3 Vector(float max) => new(Number(-max, max), Number(-max, max), Number(-max, max));
    private float Seconds => Number(0.1f, MaxSeconds);
    private T Pick<T>(params T[] options) => options[_random.Next(options.Length)];

    /// <summary>Creates a tween that ends where it started: a punch, a shake or a jump on the spot.</summary>
    private Tween CreateSwing(bool canJump) => _random.Next(canJump ? 7 : 6) switch
    {
        0 => _ball.PunchPosition(Vector(2), Seconds, _random.Next(12), Number(0, 1)),
        1 => _ball.PunchScale(Vector(0.5f), Seconds, _random.Next(12), Number(0, 1)),
        2 => _ball.PunchRotation(Vector(30), Seconds, _random.Next(12), Number(0, 1)),
        3 => _ball.ShakePosition(Seconds, Vector(1), _random.Next(12)),
        4 => _ball.ShakeScale(Seconds, Vector(0.4f), _random.Next(12)),
        5 => _ball.ShakeRotation(Seconds, Vector(25), _random.Next(12)),
        _ => Chance(0.5) ? _ball.JumpTo(_ball.Position, Number(0.2f, 2), _random.Next(1, 4), Seconds)
            : _ball.JumpLocalTo(_ball.LocalPosition, Number(0.2f, 2), _random.Next(1, 4), Seconds)
    };

    /// <summary>Creates a tween that changes the transform for good, and updates the expected result.</summary>
    private Tween CreateMove()
    {
        var to = Vector(8);
        if (_positionTo is null && _localMove == default && _worldMove == default && Chance(0.2))
        {
            _positionTo = to;
            return _random.Next(3) switch
            {
                0 => _ball.MoveTo(to, Seconds),
                1 => _ball.JumpTo(to, 1, 2, Seconds),
                _ => _ball.MoveAlong([Vector(8), to], Seconds)
            };
        }
        if (_rotationTo is null && _turn == 0 && Chance(0.2))
        {
            _rotationTo = Maths.FromEuler(to * 20);
            return _ball.TurnTo(to * 20, Seconds);
        }
        if (_scaleTo is null && Chance(0.2))
        {
            _scaleTo = new(Number(0.3f, 3));
            return _ball.ScaleTo(_scaleTo.Value, Seconds);
        }
        if (_positionTo is null && Chance(0.5))
        {
            if (Chance(0.5))
            {
                _localMove += to;
                return _ball.MoveLocalBy(to, Seconds);
            }
            _worldMove += to;
            return _ball.MoveBy(to, Seconds);
        }
        if (_rotationTo is not null) return CreateSwing(canJump: false);
        _turn += to.X * 20;
        return _ball.TurnBy(new(0, to.X * 20, 0), Seconds);
    }

    /// <summary>
    /// Plays random tweens. Checks that the object ends at the goals of its moves, and that punches, shakes and jumps
    /// on the spot leave no trace.
    /// </summary>
    /// <param name="hasMoves">Also creates tweens that move, rotate or scale the object for good.</param>
    /// <returns>A description of the deviation, or null if there is none.</returns>
    public string? FindDeviation(bool hasMoves, bool killsTweens)
    {
        var (position, rotation, scale) = (_ball.LocalPosition, _ball.LocalRotation, _ball.LocalScale);
        var (worldPosition, all) = (_ball.Position, new List<Tween>());
        for (int i = 0; i < 90; i++)
        {
            if (Chance(0.08))
            {
                // A jump in a sequence ends where the object was when the jump was created. This would undo moves that
                // have been made since then. So sequences contain no jumps if there are also moves.
                bool isInSequence = Chance(0.3), canJump = !hasMoves || !isInSequence;
                var tween = hasMoves && Chance(0.4) ? CreateMove() : CreateSwing(canJump);
                if (Chance(0.3)) tween.Ease(Pick(Ease.Linear, Ease.InOutSine, Ease.OutBack));
                if (Chance(0.3)) tween.Delay(Number(0, 0.3f));
                if (isInSequence)
                {
                    var sequence = new Sequence().Append(tween).Join(CreateSwing(canJump));
                    if (Chance(0.5)) sequence.Append(CreateSwing(canJump));
                    tween = sequence;
                }
                all.Add(tween.KeepWhenDone());
            }
            if (all.Count > 0 && Chance(0.1))
            {
                var tween = Pick([.. all]);
                switch (_random.Next(5))
                {
                    case 0: tween.Pause(); break;
                    case 1: tween.Resume(); break;
                    case 2: tween.Restart(); break;
                    case 3: tween.Complete(); break;
                    default: tween.Rewind(); break;
                }
            }
            if (killsTweens && all.Count > 0 && Chance(0.1)) Pick([.. all]).Kill();
            _play.Step(1, Pick(1 / 60f, 1 / 30f));
        }
        foreach (var tween in all) tween.Resume();
        _play.StepFor(6, 1 / 30f);
        if (killsTweens)
        {
            // New punches must not bring back offsets of the punches that were killed.
            _ball.PunchPosition(Vector3.One, 0.3f);
            _ball.PunchRotation(Vector3.One, 0.3f);
            _ball.PunchScale(Vector3.One, 0.3f);
            _play.StepFor(1);
        }
        var expectedPosition = _positionTo is { } to ? _ball.Parent?.ToLocal(to) ?? to
            : (_ball.Parent?.ToLocal(worldPosition + _worldMove) ?? position + _worldMove) + _localMove;
        var expectedRotation = _rotationTo is { } angle
            ? Quaternion.Inverse(_ball.Parent?.Rotation ?? Quaternion.Identity) * angle
            : rotation * Maths.FromEuler(0, _turn, 0);
        float metres = Vector3.Distance(expectedPosition, _ball.LocalPosition);
        float degrees = Maths.Angle(expectedRotation, _ball.LocalRotation);
        float scaleError = Vector3.Distance(_scaleTo ?? scale, _ball.LocalScale);
        if (hasMoves)
            return metres > 0.01f || degrees > 0.2f || scaleError > 0.01f ? $"Off by {metres:0.000} m, {degrees:0.0} degrees, {scaleError:0.000} in scale"
                : null;
        return (position, rotation, scale) == (_ball.LocalPosition, _ball.LocalRotation, _ball.LocalScale) ? null
            : $"Off by {metres:0.00000000} m, {degrees:0.0000} degrees, {scaleError:0.00000000} in scale";
    }

    public static T Run<T>(int seed, Func<RandomTweens, T> check)
    {
        var tweens = new RandomTweens(seed);
        using (tweens._play) return check(tweens);
    }
}

public sealed class RandomTweenTests
{
    [Theory, InlineData(false, false), InlineData(false, true), InlineData(true, false)]
    public void Random_tweens_end_at_their_goals_and_punches_restore_the_transform(bool hasMoves, bool killsTweens)
    {
        for (int seed = 0; seed < 80; seed++)
            Assert.Null(RandomTweens.Run(seed, tweens => tweens.FindDeviation(hasMoves, killsTweens)));
    }

    [Fact]
    public void Destroying_an_object_during_a_punch_causes_no_error()
    {
        using var play = new Play();
        foreach (var o in (SceneObject[])[Objects.New("Ball"), Objects.New("Page").Add<LayoutRect>().Object])
        {
            o.Transform.PunchPosition(Vector3.One, 1);
            play.StepFor(0.2f);
            Objects.DestroyNow(o);
            play.StepFor(0.2f);
        }
    }
}
