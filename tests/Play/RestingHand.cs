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

    private static readonly Vector2[] shape = [new(0, 0), new(60, -40), new(20, -90), new(-40, -60)];

    private readonly Random random = new(3);
    private readonly int[] ids = new int[fingers];
    private int nextId = 100, nextFinger;
    private float nextShift;

    /// <summary>Puts the hand down, one finger after the other.</summary>
    public RestingHand PutDown()
    {
        for (int finger = 0; finger < fingers; finger++)
        {
            Land(finger);
            play.Step();
        }
        nextShift = interval;
        return this;
    }

    /// <summary>Runs the game while the hand rests on the screen.</summary>
    public void StepFor(float seconds)
    {
        for (float time = 0; time < seconds; time += 1 / 60f)
        {
            for (int finger = 0; finger < fingers; finger++)
                if (Input.Devices.Touches.ContainsKey(ids[finger])) Input.Devices.Touches[ids[finger]] = PositionOf(finger);
            nextShift -= 1 / 60f;
            if (nextShift < 0 && fingers > 0) Shift();
            play.Step();
        }
    }

    public void Lift()
    {
        foreach (int id in ids)
        {
            Input.Devices.EndTouch(id);
            play.Step();
        }
    }

    private void Shift()
    {
        int old = ids[nextFinger];
        if (rolls) Land(nextFinger);
        else Input.Devices.EndTouch(old);
        for (float time = 0; time < (rolls ? OverlapSeconds : GapSeconds); time += 1 / 60f) play.Step();
        if (rolls) Input.Devices.EndTouch(old);
        else Land(nextFinger);
        (nextFinger, nextShift) = ((nextFinger + 1) % fingers, interval);
    }

    private void Land(int finger) => Input.Devices.Touches[ids[finger] = nextId++] = PositionOf(finger) + new Vector2(rolls ? 25 : 0, random.Next(10));

    private Vector2 PositionOf(int finger) => position + shape[finger] + new Vector2(random.Next(-2, 3), random.Next(-2, 3));
}
