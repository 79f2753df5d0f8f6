using Kestry.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>A body with coat, mane, tail and wings of its own, so that a few models make a whole town.</summary>
public sealed class TrotlingBody : CharacterBody
{
    [Authored] private HornBodyPart? _horn = null;
    [Authored] private ManeBodyPart? _mane = null;
    [Authored] private TailBodyPart? _tail = null;
    [Authored] private WingsBodyPart? _wings = null;
    private readonly List<Animator> _animators = [];

    public bool IsMale { get; set; }

    public override void Apply(CharacterBodySettings settings)
    {
        base.Apply(settings);
        if (settings is not TrotlingBodySettings look) return;
        IsMale = look.IsMale;
        if (Rig is { } rig && rig != null)
        {
            Wear(rig.Body, look.BodyMaterial);
            Wear(rig.FlankGlyph, look.FlankGlyphMaterial);
            Wear(rig.Eyes, look.EyesMaterial);
        }
        Apply(_horn, look.Horn);
        Apply(_mane, look.Mane);
        Apply(_tail, look.Tail);
        Apply(_wings, look.Wings);
    }

    private static void Wear(Renderer? renderer, Material? material)
    {
        if (renderer != null && material != null) renderer.SharedMaterial = material;
    }

    private void Apply<T, TSettings>(TrotlingBodyPart<T, TSettings>? part, TSettings? settings) where T : Component where TSettings : TrotlingBodyPartSettings, new()
    {
        if (part == null || settings is null || settings.Attachment == null) return;
        part.AnimatorAdded -= TryAddAnimator;
        part.AnimatorAdded += TryAddAnimator;
        part.Apply(settings);
    }

    /// <summary>Parts that can move by themselves move with the body.</summary>
    private void TryAddAnimator(CharacterBodyPart part)
    {
        part.AnimatorAdded -= TryAddAnimator;
        _animators.RemoveAll(static gone => gone == null);   // those of an earlier look
        if (part.Animator is not { } animator || _animators.Contains(animator)) return;
        _animators.Add(animator);
        Get<ICharacterAnimator>()?.SetBodyPartsAnimators(_animators);
    }

    /// <summary>How it looks now.</summary>
    public TrotlingBodySettings CreateSettings()
    {
        var rig = Rig == null ? null : Rig;
        return new()
        {
            BodyMaterial = MaterialOf(rig?.Body), FlankGlyphMaterial = MaterialOf(rig?.FlankGlyph), EyesMaterial = MaterialOf(rig?.Eyes),
            Horn = _horn == null ? null : _horn.CreateSettings(), Mane = _mane == null ? null : _mane.CreateSettings(),
            Tail = _tail == null ? null : _tail.CreateSettings(), Wings = _wings == null ? null : _wings.CreateSettings()
        };
    }

    private static Material? MaterialOf(Renderer? renderer) => renderer == null ? null : renderer.SharedMaterial;
}
