using Kestry.Voiceovers;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>
/// Loads an item that an NPC can lose in a treasure hunt, and creates it below the ground, out of sight.
/// </summary>
public sealed class TreasureHuntDataLoader(TreasureHuntItemData data, Transform? parent)
    : QuestItemLoader<TreasureItemController>(
        data.ItemReference!.Instantiate(new Vector3(0, -10, 0), Quaternion.Identity, parent),
        data.ItemIconTexture)
{
    /// <summary>Identifies the item in all stages. Saved in the save data.</summary>
    public string ItemID => data.ItemReference!.AssetGUID!;
    /// <summary>The voiceover in which the NPC says what it has lost.</summary>
    /// <remarks>This is always the version that is spoken by a mare.</remarks>
    public AddressableVoiceover? IntroVoiceover => data.ItemIntroVoiceOver;
}
