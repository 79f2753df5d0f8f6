using Kestry.Characters;

namespace Kestry.Vellox.Trotlings;

// These components mark the parts of a body. Each template of a mane, for example, contains a Mane component.
public sealed class Horn : Component;
public sealed class Mane : Component;
public sealed class Tail : Component;

public sealed class Wings : Component
{
    [Authored] private Renderer? _wingTips = null;

    public Renderer? WingTips => _wingTips.OrNull();
}

/// <summary>
/// A body part whose colours can be changed: a colour ramp maps the light and dark areas of its wool to other colours.
/// </summary>
public abstract class TrotlingBodyPart<T, TSettings> : CharacterBodyPart<T, TSettings>
    where T : Component
    where TSettings : TrotlingBodyPartSettings, new()
{
    private static readonly int s_colorRampId = Material.PropertyId("_ColorRampTex");

    private Texture? _colorRamp;

    protected override void OnPartActivated(CharacterAttachment attachment)
    {
        base.OnPartActivated(attachment);
        if (Part != null) SetColorRamp(Part.Object.InChildren<Renderer>(inactive: true), _colorRamp);
    }

    protected static void SetColorRamp(Renderer? renderer, Texture? colorRamp)
    {
        if (colorRamp != null && renderer != null) renderer.Material?.Set(s_colorRampId, colorRamp);
    }

    /// <summary>
    /// Removes the current body part, and adds the one that the settings name. If they name none, no part is added.
    /// </summary>
    public virtual void Apply(TSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        RemovePart();
        _colorRamp = settings.ColorRamp;
        Attachment = settings.Attachment;
        AddPart();
    }

    public virtual TSettings CreateSettings() => new() { Attachment = Attachment, ColorRamp = _colorRamp };
}

public sealed class HornBodyPart : TrotlingBodyPart<Horn, HornBodyPartSettings>;
public sealed class ManeBodyPart : TrotlingBodyPart<Mane, ManeBodyPartSettings>;
public sealed class TailBodyPart : TrotlingBodyPart<Tail, TailBodyPartSettings>;

public sealed class WingsBodyPart : TrotlingBodyPart<Wings, WingsBodyPartSettings>
{
    private Texture? _wingTipsColorRamp;

    protected override void OnPartActivated(CharacterAttachment attachment)
    {
        base.OnPartActivated(attachment);
        SetColorRamp(Part?.WingTips, _wingTipsColorRamp);
    }

    public override void Apply(WingsBodyPartSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        _wingTipsColorRamp = settings.WingTipsColorRamp;
        base.Apply(settings);
    }

    public override WingsBodyPartSettings CreateSettings()
    {
        var settings = base.CreateSettings();
        settings.WingTipsColorRamp = _wingTipsColorRamp;
        return settings;
    }
}
