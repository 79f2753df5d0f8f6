using Kestry.Tagging;

namespace Kestry.Vellox.Audio;

public sealed class AudioTags(string value) : Tag(value)
{
    /// <summary>Tag of the object that carries a stage's audio listener.</summary>
    public static readonly AudioTags AudioListener = new("AudioListener");
}
