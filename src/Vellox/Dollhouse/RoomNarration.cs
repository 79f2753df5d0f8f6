using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Ftux;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Dollhouse;

/// <summary>The narrator in the player's room.</summary>
/// <remarks>Does not welcome the player during the tutorial, which has voiceovers of its own.</remarks>
public sealed class RoomNarration : Narration
{
    protected override IEnumerable<VoiceoverResource?> Welcome =>
        CoreServices.Get<IFtuxDollhouseService>() is null ? base.Welcome : [];
}
