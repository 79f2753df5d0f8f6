using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.UI;

/// <summary>The style of all screens that are not given another one.</summary>
[ResourcePath("UI/KUIStyle")]
public sealed class KUIStyle : ScriptableSingleton<KUIStyle>
{
    [Authored] private KUIStyleResource? _styleResource = null;

    public KUIStyleResource? Style => _styleResource;
}
