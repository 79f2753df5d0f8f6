namespace Engine;

/// <summary>All that sounds together as one source: filtered together, and equally loud.</summary>
internal sealed class Voice
{
    // ---- Written by the game at any time, heard from the next block on ----

    public float Left = 1, Right = 1, Pitch = 1;
    public AudioGroup? Group;
    public IAudioFilter[] Filters = [];

    public void Begin(Playback sound) => AudioOutput.Begin(this, sound);

    // ---- The mixer's own ----

    internal Playback? First { get; private set; }
    private float left, right;                              // how loud the last block ended
    private bool wasSilent = true;

    internal void Add(Playback sound)
    {
        sound.Next = First;
        First = sound;
    }

    /// <summary>Adds the next block to what others play. How many sounds go on afterwards.</summary>
    /// <param name="own">Room to work in, as long as a block.</param>
    internal int Mix(float[] own, Span<float> all, long now)
    {
        Array.Clear(own);
        int remaining = 0;
        bool isSilent = true, isHeld = Group is { IsPaused: true };
        Playback? before = null;
        for (var sound = First; sound is not null; sound = sound.Next)
        {
            isSilent &= !sound.Mix(own, now, Pitch, isHeld);
            if (sound.IsOver)
            {
                if (before is null) First = sound.Next;
                else before.Next = sound.Next;
            }
            else
            {
                before = sound;
                remaining++;
            }
        }
        if (!isSilent) AddTo(all, own);
        wasSilent = isSilent;
        return remaining;
    }

    private void AddTo(Span<float> all, float[] own)
    {
        foreach (var filter in Filters) filter.Process(own, 2);
        float goalLeft = Left, goalRight = Right;
        if (wasSilent) (left, right) = (goalLeft, goalRight);
        int moments = own.Length / 2;
        Blend.Add(all, own, left, right, (goalLeft - left) / moments, (goalRight - right) / moments);
        (left, right) = (goalLeft, goalRight);
    }
}
