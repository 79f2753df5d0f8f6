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

/// <summary>How one Trotling looks.</summary>
public sealed class TrotlingBodySettings : CharacterBodySettings
{
    [Authored] public Material? BodyMaterial { get; set; }
    [Authored] public Material? FlankGlyphMaterial { get; set; }
    [Authored] public Material? EyesMaterial { get; set; }
    /// <summary>A stallion's things do not fit a mare.</summary>
    [Authored] public bool IsMale { get; private set; }
    [Authored] public HornBodyPartSettings? Horn { get; set; }
    [Authored] public ManeBodyPartSettings? Mane { get; set; }
    [Authored] public TailBodyPartSettings? Tail { get; set; }
    [Authored] public WingsBodyPartSettings? Wings { get; set; }
}

/// <summary>All looks that one can meet among the people of a place.</summary>
public sealed class NPCBodiesData : SettingsAsset
{
    [Authored] private List<TrotlingBodySettings> _npcBodySettings = [];

    private ShuffleBag<TrotlingBodySettings>? _mareSkins, _stallionSkins;

    public List<TrotlingBodySettings> NPCBodySettings => _npcBodySettings;

    /// <summary>Any of that sex, but nobody twice before all have come: neighbours are no twins. None when there is nobody of that sex.</summary>
    public TrotlingBodySettings? GetNext(bool isMale) => (isMale ? _stallionSkins ??= Gather(true) : _mareSkins ??= Gather(false)).GetNext();

    private ShuffleBag<TrotlingBodySettings> Gather(bool isMale) => new(_npcBodySettings.Where(skin => skin != null && skin.IsMale == isMale).ToArray());
}
