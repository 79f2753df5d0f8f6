using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>One lost thing. It is there already, out of sight.</summary>
public sealed class TreasureHuntDataLoader(TreasureHuntItemData data, Transform? parent)
    : QuestItemLoader<TreasureItemController>(data.ItemReference!.Instantiate(new Vector3(0, -10, 0), Quaternion.Identity, parent), data.ItemIconTexture)
{
    /// <summary>Names the thing.</summary>
    public AddressableVoiceover? IntroVoiceover => data.ItemIntroVoiceOver;
}
