namespace Engine;

/// <summary>All sounds of one audio source. They share the volume and the filters.</summary>
internal sealed class Voice
{
    // ---- Written by the main thread at any time, and used from the next block on ----

    public float Left = 1, Right = 1, Pitch = 1;
    public AudioGroup? Group;
    public IAudioFilter[] Filters = [];
    private float _left, _right;                            // volume at the end of the last block
    private bool _wasSilent = true;

    public void Begin(Playback sound) => AudioOutput.Begin(this, sound);

    // ---- Only used by the mixer ----

    internal Playback? First { get; private set; }

    internal void Add(Playback sound)
    {
        sound.Next = First;
        First = sound;
    }

    /// <summary>
    /// This voice plays several sounds. Adds the next block of each of them to the mix. Returns how many of the sounds
    /// are not over yet.
    /// </summary>
    /// <param name="buffer">Temporary buffer with the length of a block.</param>
    internal int Mix(float[] buffer, Span<float> mix, long now)
    {
        Array.Clear(buffer);
        int remaining = 0;
        bool isSilent = true, isHeld = Group is { IsPaused: true };
        Playback? previous = null;
        for (var sound = First; sound is not null; sound = sound.Next)
        {
            isSilent &= !sound.Mix(buffer, now, Pitch, isHeld);
            if (sound.IsOver)
            {
                if (previous is null) First = sound.Next;
                else previous.Next = sound.Next;
            }
            else
            {
                previous = sound;
                remaining++;
            }
        }
        if (!isSilent) AddTo(mix, buffer);
        _wasSilent = isSilent;
        return remaining;
    }

    private void AddTo(Span<float> mix, float[] buffer)
    {
        foreach (var filter in Filters) filter.Process(buffer, 2);
        float targetLeft = Left, targetRight = Right;
        if (_wasSilent) (_left, _right) = (targetLeft, targetRight);
        int frames = buffer.Length / 2;
        Blend.Add(mix, buffer, _left, _right, (targetLeft - _left) / frames, (targetRight - _right) / frames);
        (_left, _right) = (targetLeft, targetRight);
    }
}
