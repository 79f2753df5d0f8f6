using Kestry.Tagging;

namespace Kestry.Vellox.Audio;

public sealed class AudioTags(string value) : Tag(value)
{
    /// <summary>What listens at a place.</summary>
    public static readonly AudioTags AudioListener = new("AudioListener");
}
