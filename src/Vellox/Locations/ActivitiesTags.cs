using Kestry.Tagging;

namespace Kestry.Vellox.Activities;

public sealed class ActivitiesTags(string value) : Tag(value)
{
    /// <summary>Marks an object at which an activity begins.</summary>
    public static readonly ActivitiesTags ActivityHotspot = new("ActivityHotspot");
}
