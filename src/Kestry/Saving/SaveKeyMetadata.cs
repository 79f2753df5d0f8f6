namespace Kestry.Saving;

/// <summary>Describes a key of the save data, for developers who inspect it.</summary>
[Known]
public sealed class SaveKeyMetadata
{
    [Authored] public string? Description { get; set; }
    [Authored] public string? Key { get; set; }
    [Authored] public string? LastSaveDate { get; set; }
    [Authored] public List<string> Tags { get; private set; } = [];

    public void SetTags(List<string> newTags) => Tags = newTags;
}
