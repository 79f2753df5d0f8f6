namespace Kestry.Sprites;

/// <summary>What happens at the end of a clip. <c>Single</c> only shows the first frame.</summary>
public enum KestrySpriteAnimationWrapMode { Loop, Once, PingPong, PingPongOnce, Single }

/// <remarks>Not used by this app.</remarks>
public sealed class KestrySpriteAnimationFrame
{
    [Authored] private KestrySpriteAtlasData? _spriteAtlas;
    [Authored] private string _spriteName = "";
    [Authored] private bool _triggerEvent;
    [Authored] private string _eventInfo = "";
    [Authored] private int _eventInt;
    [Authored] private float _eventFloat;

    public KestrySpriteAnimationFrame() { }

    public KestrySpriteAnimationFrame(KestrySpriteAtlasData atlas, int spriteId)
    {
        _spriteAtlas = atlas;
        SpriteId = spriteId;
    }

    public KestrySpriteAnimationFrame(KestrySpriteAnimationFrame source) => CopyFrom(source);

    public KestrySpriteAtlasData? SpriteAtlas { get => _spriteAtlas; set => _spriteAtlas = value; }
    public string SpriteName { get => _spriteName; set => _spriteName = value; }
    /// <summary>
    /// Raises <see cref="KestryAnimatedSprite.AnimationEvent"/> when the frame is reached or skipped.
    /// </summary>
    public bool TriggerEvent { get => _triggerEvent; set => _triggerEvent = value; }
    public string EventInfo { get => _eventInfo; set => _eventInfo = value; }
    public int EventInt { get => _eventInt; set => _eventInt = value; }
    public float EventFloat { get => _eventFloat; set => _eventFloat = value; }

    public int SpriteId
    {
        get => _spriteAtlas == null ? 0 : Math.Max(0, _spriteAtlas.Sprites.IndexOf(_spriteName));
        set
        {
            if (_spriteAtlas != null && value >= 0 && value < _spriteAtlas.SpriteCount)
                _spriteName = _spriteAtlas.Sprites[value];
        }
    }

    public void CopyFrom(KestrySpriteAnimationFrame source)
    {
        _spriteAtlas = source._spriteAtlas;
        _spriteName = source._spriteName;
        _triggerEvent = source._triggerEvent;
        _eventInfo = source._eventInfo;
        _eventInt = source._eventInt;
        _eventFloat = source._eventFloat;
    }
}

public sealed class KestrySpriteAnimationClip
{
    public const float DefaultFPS = 24;

    [Authored] private List<KestrySpriteAnimationFrame> _clipFrames = [];
    [Authored] private string _clipName = "";
    [Authored] private float _fps = DefaultFPS;
    [Authored] private int _loopIndexStart;
    [Authored] private int _numberOfFrameToIncrementBy = 1;
    [Authored] private KestrySpriteAnimationWrapMode _wrapMode;

    public List<KestrySpriteAnimationFrame> ClipFrames => _clipFrames;
    public string ClipName { get => _clipName; set => _clipName = value; }
    public float FPS { get => _fps; set => _fps = value; }
    /// <summary>Has no effect, like <see cref="NumberOfFrameToIncrementBy"/>.</summary>
    public int LoopIndexStart { get => _loopIndexStart; set => _loopIndexStart = value; }

    public int NumberOfFrameToIncrementBy
    {
        get => _numberOfFrameToIncrementBy;
        set => _numberOfFrameToIncrementBy = value;
    }

    public KestrySpriteAnimationWrapMode CurrentWrapMode { get => _wrapMode; set => _wrapMode = value; }
    public float ClipLength => _clipFrames.Count / _fps;
}

/// <summary>The clips of an animated sprite.</summary>
public sealed class KestrySpriteAnimationData : Component
{
    [Authored] private List<KestrySpriteAnimationClip> _animationClips = [];

    public List<KestrySpriteAnimationClip> AnimationClips => _animationClips;

    /// <summary>Returns -1 if there is no such clip.</summary>
    public int GetClipIdByName(string name) => _animationClips.FindIndex(clip => clip.ClipName == name);
}
