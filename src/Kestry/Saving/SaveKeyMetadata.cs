namespace Kestry.Saving;

/// <summary>What a key of the save data means, for those who look at it.</summary>
[Known]
public sealed class SaveKeyMetadata
{
    [Authored] public string? Description { get; set; }
    [Authored] public string? Key { get; set; }
    [Authored] public string? LastSaveDate { get; set; }
    [Authored] public List<string> Tags { get; private set; } = [];

    public void SetTags(List<string> newTags) => Tags = newTags;
}
