using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Characters;

/// <summary>How one kind of ground sounds under hooves.</summary>
[Known]
public sealed class HoofSound
{
    /// <summary>What the ground's name begins with; empty for any.</summary>
    [Authored] public string Ground { get; private set; } = "";
    /// <summary>What it is made of, as models note it down: 0 felt, 1 wood, 2 paper; -1 for anything.</summary>
    [Authored] public int Surface { get; private set; } = -1;
    [Authored] public AudioClip[] Clips { get; private set; } = [];
}

/// <summary>Lets the steps be heard that the clips of walking tell of, each on the ground that it falls on.</summary>
public sealed class HoofSteps : Component
{
    private const float KneeHigh = 0.5f;

    /// <summary>The first one that fits counts.</summary>
    [Authored] private HoofSound[] _sounds = [];
    private AudioClip? _last;

    /// <summary>Called by the clips.</summary>
    public void OnHoofDown()
    {
        var above = Transform.Position + new Vector3(0, KneeHigh, 0);
        if (!Physics.Raycast(new Ray(above, -Vector3.UnitY), out var hit, KneeHigh * 2, Layers.Mask("Terrain"), TriggerMode.Ignore)) return;
        int surface = SurfaceAt(hit);
        foreach (var sound in _sounds)
        {
            if (sound.Clips.Length == 0 || sound.Surface >= 0 && sound.Surface != surface || !hit.Collider.Name.StartsWith(sound.Ground, StringComparison.Ordinal)) continue;
            Play(sound.Clips);
            return;
        }
    }

    /// <summary>Never the same step twice.</summary>
    private void Play(AudioClip[] clips)
    {
        int choice = Dice.Range(0, clips.Length);
        if (ReferenceEquals(clips[choice], _last)) choice = (choice + 1) % clips.Length;
        CoreServices.Get<IAudioService>()?.PlaySFX(_last = clips[choice], isStageSFX: true);
    }

    /// <summary>That of the nearest corner of the ground's mesh.</summary>
    private static int SurfaceAt(Hit hit)
    {
        if (hit.Collider.Object.InChildren<MeshFilter>() is not { SharedMesh: { } mesh } part || mesh.Uv2.Length != mesh.VertexCount) return -1;
        var at = part.Transform.ToLocal(hit.Point);
        var (corners, surfaces) = (mesh.Vertices, mesh.Uv2);
        int nearest = 0;
        for (int i = 1; i < corners.Length; i++)
            if (Vector3.DistanceSquared(corners[i], at) < Vector3.DistanceSquared(corners[nearest], at)) nearest = i;
        return (int)MathF.Round(surfaces[nearest].X);
    }
}
