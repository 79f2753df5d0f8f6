namespace Engine.Tests;

/// <summary>Things that are pushed, sent and turned at random.</summary>
internal sealed class Movements
{
    private const float Longest = 1.2f;
    private readonly Random chance;
    private readonly Play play = new();
    private readonly Transform ball;
    private Vector3? placeTo, sizeTo;
    private Quaternion? turnTo;
    private Vector3 placeBy, worldBy;
    private float turnBy;

    private Movements(int seed)
    {
        chance = new(seed);
        Dice.Seed(seed);
        ball = Objects.New("Ball").Transform;
        if (Often(0.5))
        {
            var parent = Objects.New("Parent").Transform;
            (parent.Position, parent.LocalEuler) = (Way(3), new(0, Number(0, 360), 0));
            ball.SetParent(parent);
        }
        (ball.LocalPosition, ball.LocalEuler, ball.LocalScale) = (Way(5), Way(180), new(Number(0.5f, 2)));
    }

    private float Number(float from, float to) => from + (to - from) * (float)chance.NextDouble();
    private bool Often(double share) => chance.NextDouble() < share;
    private Vector3 Way(float far) => new(Number(-far, far), Number(-far, far), Number(-far, far));
    private float Time => Number(0.1f, Longest);
    private T One<T>(params T[] of) => of[chance.Next(of.Length)];

    private Tween Swing(bool mayHop) => chance.Next(mayHop ? 7 : 6) switch
    {
        0 => ball.PunchPosition(Way(2), Time, chance.Next(12), Number(0, 1)),
        1 => ball.PunchScale(Way(0.5f), Time, chance.Next(12), Number(0, 1)),
        2 => ball.PunchRotation(Way(30), Time, chance.Next(12), Number(0, 1)),
        3 => ball.ShakePosition(Time, Way(1), chance.Next(12)),
        4 => ball.ShakeScale(Time, Way(0.4f), chance.Next(12)),
        5 => ball.ShakeRotation(Time, Way(25), chance.Next(12)),
        _ => Often(0.5) ? ball.JumpTo(ball.Position, Number(0.2f, 2), chance.Next(1, 4), Time) : ball.JumpLocalTo(ball.LocalPosition, Number(0.2f, 2), chance.Next(1, 4), Time)
    };

    private Tween Sent()
    {
        var to = Way(8);
        if (placeTo is null && placeBy == default && worldBy == default && Often(0.2))
        {
            placeTo = to;
            return chance.Next(3) switch { 0 => ball.MoveTo(to, Time), 1 => ball.JumpTo(to, 1, 2, Time), _ => ball.MoveAlong([Way(8), to], Time) };
        }
        if (turnTo is null && turnBy == 0 && Often(0.2))
        {
            turnTo = Maths.FromEuler(to * 20);
            return ball.TurnTo(to * 20, Time);
        }
        if (sizeTo is null && Often(0.2))
        {
            sizeTo = new(Number(0.3f, 3));
            return ball.ScaleTo(sizeTo.Value, Time);
        }
        if (placeTo is null && Often(0.5))
        {
            if (Often(0.5))
            {
                placeBy += to;
                return ball.MoveLocalBy(to, Time);
            }
            worldBy += to;
            return ball.MoveBy(to, Time);
        }
        if (turnTo is not null) return Swing(mayHop: false);
        turnBy += to.X * 20;
        return ball.TurnBy(new(0, to.X * 20, 0), Time);
    }

    /// <summary>Many at once: each that was sent arrives, and what only swings leaves no trace.</summary>
    /// <param name="isSent">Or else it only swings.</param>
    /// <returns>What is wrong.</returns>
    public string? Together(bool isSent, bool isKilled)
    {
        var (place, turn, size) = (ball.LocalPosition, ball.LocalRotation, ball.LocalScale);
        var (world, all) = (ball.Position, new List<Tween>());
        for (int i = 0; i < 90; i++)
        {
            if (Often(0.08))
            {
                bool isPart = Often(0.3), mayHop = !isSent || !isPart;      // in a sequence, a jump leads back to where she stood when it was made
                var tween = isSent && Often(0.4) ? Sent() : Swing(mayHop);
                if (Often(0.3)) tween.Ease(One(Ease.Linear, Ease.InOutSine, Ease.OutBack));
                if (Often(0.3)) tween.Delay(Number(0, 0.3f));
                if (isPart)
                {
                    var whole = new Sequence().Append(tween).Join(Swing(mayHop));
                    if (Often(0.5)) whole.Append(Swing(mayHop));
                    tween = whole;
                }
                all.Add(tween.KeepWhenDone());
            }
            if (all.Count > 0 && Often(0.1))
            {
                var tween = One([.. all]);
                switch (chance.Next(5))
                {
                    case 0: tween.Pause(); break;
                    case 1: tween.Resume(); break;
                    case 2: tween.Restart(); break;
                    case 3: tween.Complete(); break;
                    default: tween.Rewind(); break;
                }
            }
            if (isKilled && all.Count > 0 && Often(0.1)) One([.. all]).Kill();
            play.Step(1, One(1 / 60f, 1 / 30f));
        }
        foreach (var tween in all) tween.Resume();
        play.StepFor(6, 1 / 30f);
        if (isKilled)
        {
            // Whoever was left away from its rest comes back with the next push.
            ball.PunchPosition(Vector3.One, 0.3f);
            ball.PunchRotation(Vector3.One, 0.3f);
            ball.PunchScale(Vector3.One, 0.3f);
            play.StepFor(1);
        }
        var wanted = placeTo is { } to ? ball.Parent?.ToLocal(to) ?? to : (ball.Parent?.ToLocal(world + worldBy) ?? place + worldBy) + placeBy;
        var turned = turnTo is { } angle ? Quaternion.Inverse(ball.Parent?.Rotation ?? Quaternion.Identity) * angle : turn * Maths.FromEuler(0, turnBy, 0);
        float far = Vector3.Distance(wanted, ball.LocalPosition), off = Maths.Angle(turned, ball.LocalRotation), much = Vector3.Distance(sizeTo ?? size, ball.LocalScale);
        if (isSent) return far > 0.01f || off > 0.2f || much > 0.01f ? $"{far:0.000} m away, turned by {off:0.0}, {much:0.000} larger" : null;
        return (place, turn, size) == (ball.LocalPosition, ball.LocalRotation, ball.LocalScale) ? null : $"{far:0.00000000} m away, turned by {off:0.0000}, {much:0.00000000} larger";
    }

    public static T Play<T>(int seed, Func<Movements, T> what)
    {
        var trial = new Movements(seed);
        using (trial.play) return what(trial);
    }
}

public sealed class MovementsTests
{
    [Theory, InlineData(false, false), InlineData(false, true), InlineData(true, false)]
    public void Whoever_is_sent_arrives_and_what_only_swings_leaves_no_trace(bool isSent, bool isKilled)
    {
        for (int seed = 0; seed < 80; seed++) Assert.Null(Movements.Play(seed, movements => movements.Together(isSent, isKilled)));
    }

    [Fact]
    public void What_is_destroyed_while_it_swings_is_left_alone()
    {
        using var play = new Play();
        foreach (var thing in (SceneObject[])[Objects.New("Ball"), Objects.New("Page").Add<LayoutRect>().Object])
        {
            thing.Transform.PunchPosition(Vector3.One, 1);
            play.StepFor(0.2f);
            Objects.DestroyNow(thing);
            play.StepFor(0.2f);
        }
    }
}
