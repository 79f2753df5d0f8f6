namespace Engine;

/// <summary>A child's hand that rests on the screen. Like a real one, it is never still.</summary>
/// <param name="fingers">The number of points at which the hand touches the screen, from 0 to 4.</param>
/// <param name="rolls">
/// If false, fingers leave the screen for a moment. If true, each one lands beside its old place before it is lifted
/// there.
/// </param>
/// <param name="interval">Seconds between two such shifts.</param>
public sealed class RestingHand(Play play, Vector2 position, int fingers, bool rolls = false, float interval = 1)
{
    private const float GapSeconds = 0.12f, OverlapSeconds = 0.05f;

    private static readonly Vector2[] s_shape = [new(0, 0), new(60, -40), new(20, -90), new(-40, -60)];

    private readonly Random _random = new(3);
    private readonly int[] _ids = new int[fingers];
    private int _nextId = 100, _nextFinger;
    private float _nextShift;

    /// <summary>Puts the hand down, one finger after the other.</summary>
    public RestingHand PutDown()
    {
        for (int finger = 0; finger < fingers; finger++)
        {
            Land(finger);
            play.Step();
        }
        _nextShift = interval;
        return this;
    }

    /// <summary>Runs the game while the hand rests on the screen.</summary>
    public void StepFor(float seconds)
    {
        for (float time = 0; time < seconds; time += 1 / 60f)
        {
            for (int finger = 0; finger < fingers; finger++)
            {
                int id = _ids[finger];
                if (Input.Devices.Touches.ContainsKey(id)) Input.Devices.Touches[id] = PositionOf(finger);
            }
            _nextShift -= 1 / 60f;
            if (_nextShift < 0 && fingers > 0) Shift();
            play.Step();
        }
    }

    public void Lift()
    {
        foreach (int id in _ids)
        {
            Input.Devices.EndTouch(id);
            play.Step();
        }
    }

    private void Shift()
    {
        int old = _ids[_nextFinger];
        if (rolls) Land(_nextFinger);
        else Input.Devices.EndTouch(old);
        for (float time = 0; time < (rolls ? OverlapSeconds : GapSeconds); time += 1 / 60f) play.Step();
        if (rolls) Input.Devices.EndTouch(old);
        else Land(_nextFinger);
        (_nextFinger, _nextShift) = ((_nextFinger + 1) % fingers, interval);
    }

    private void Land(int finger)
    {
        _ids[finger] = _nextId++;
        Input.Devices.Touches[_ids[finger]] = PositionOf(finger) + new Vector2(rolls ? 25 : 0, _random.Next(10));
    }

    private Vector2 PositionOf(int finger) =>
        position + s_shape[finger] + new Vector2(_random.Next(-2, 3), _random.Next(-2, 3));
}
