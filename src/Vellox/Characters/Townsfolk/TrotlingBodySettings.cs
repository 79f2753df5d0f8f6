using Kestry.Characters;
using Kestry.Collections;

namespace Kestry.Vellox.Trotlings;

[Known]
public class TrotlingBodyPartSettings : CharacterBodyPartSettings;

[Known]
public sealed class HornBodyPartSettings : TrotlingBodyPartSettings;

[Known]
public sealed class ManeBodyPartSettings : TrotlingBodyPartSettings;

[Known]
public sealed class TailBodyPartSettings : TrotlingBodyPartSettings;

[Known]
public sealed class WingsBodyPartSettings : TrotlingBodyPartSettings
{
    [Authored] private Texture? _wingTipsColorRamp = null;

    public Texture? WingTipsColorRamp { get => _wingTipsColorRamp; set => _wingTipsColorRamp = value; }
}

/// <summary>The appearance of an NPC. Materials and body parts that are null do not change.</summary>
public sealed class TrotlingBodySettings : CharacterBodySettings
{
    [Authored] public Material? BodyMaterial { get; set; }
    [Authored] public Material? FlankGlyphMaterial { get; set; }
    [Authored] public Material? EyesMaterial { get; set; }
    /// <summary>True for a stallion. Its body parts do not fit a mare.</summary>
    [Authored] public bool IsMale { get; private set; }
    [Authored] public HornBodyPartSettings? Horn { get; set; }
    [Authored] public ManeBodyPartSettings? Mane { get; set; }
    [Authored] public TailBodyPartSettings? Tail { get; set; }
    [Authored] public WingsBodyPartSettings? Wings { get; set; }
}

/// <summary>All appearances that the NPCs of a stage can have.</summary>
public sealed class NPCBodiesData : SettingsAsset
{
    [Authored] private List<TrotlingBodySettings> _npcBodySettings = [];

    private ShuffleBag<TrotlingBodySettings>? _mareSkins, _stallionSkins;

    public List<TrotlingBodySettings> NPCBodySettings => _npcBodySettings;

    /// <summary>
    /// Returns a random appearance for the given sex, or null if there is none. No appearance is repeated before all
    /// others have been used, so that neighbours look different.
    /// </summary>
    public TrotlingBodySettings? GetNext(bool isMale) =>
        (isMale ? _stallionSkins ??= CreateBag(true) : _mareSkins ??= CreateBag(false)).GetNext();

    private ShuffleBag<TrotlingBodySettings> CreateBag(bool isMale) =>
        new(_npcBodySettings.Where(skin => skin != null && skin.IsMale == isMale).ToArray());
}
