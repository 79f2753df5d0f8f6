using Kestry.Vellox.Audio;
using Kestry.Vellox.CrystalLumenhall;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Dollhouse;

/// <summary>The narrator in the child's room. The lesson has words of its own.</summary>
public sealed class RoomNarration : Narration
{
    private bool _isLesson;

    protected override IEnumerable<VoiceoverResource?> Welcome => _isLesson ? [] : base.Welcome;

    protected override void OnWake() => _isLesson = CrystalLumenhallStage.IsFtuxIncomplete;
}
