using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.UI;

/// <summary>The default style, for views that have no style of their own.</summary>
[ResourcePath("UI/KUIStyle")]
public sealed class KUIStyle : ScriptableSingleton<KUIStyle>
{
    [Authored] private KUIStyleResource? _styleResource = null;

    public KUIStyleResource? Style => _styleResource;
}
