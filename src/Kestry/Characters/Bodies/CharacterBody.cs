using Kestry.Attachments;

namespace Kestry.Characters;

/// <summary>
/// The renderers of a body that determine its appearance, and the bones to which objects can be attached.
/// </summary>
public sealed class CharacterRig : Component
{
    [Authored] private SkinnedRenderer? _body = null, _flankGlyph = null, _eyes = null;
    [Authored] private List<Transform> _mountBones = [];

    public SkinnedRenderer? Body => _body;
    /// <summary>The emblem on the flank.</summary>
    public SkinnedRenderer? FlankGlyph => _flankGlyph;
    public SkinnedRenderer? Eyes => _eyes;
    public List<Transform> MountBones => _mountBones;
}

/// <summary>Base class for settings that describe the appearance of a body, such as its materials.</summary>
public abstract class CharacterBodySettings : SettingsAsset;

/// <summary>A body whose appearance can be changed.</summary>
public class CharacterBody : Component
{
    [Authored] private AnchorCollection? _anchorCollection = null;
    [Authored] private CharacterRig? _rig = null;
    [Authored] private Transform? _root = null;
    [Authored] private CharacterBodySettings? _settings = null;
    [Authored] private bool _applySettingsOnAwake = false;

    protected AnchorCollection? AnchorCollection => _anchorCollection;
    public CharacterRig? Rig => _rig;
    public Transform? Root => _root;
    public CharacterBodySettings? Settings => _settings;

    protected override void OnWake()
    {
        if (_applySettingsOnAwake && _settings != null) Apply(_settings);
    }

    public virtual void Apply(CharacterBodySettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        _settings = settings;
    }
}
